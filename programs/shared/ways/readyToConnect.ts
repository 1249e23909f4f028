/** What each process and thread does once, before anything in it connects. */
import { setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net';
import { trustedInWords, trustWhatTheComputerTrusts } from './trustedAuthorities.ts';

/**
 * The runtime itself would give up each address of a host after 250 ms, which is too short for a
 * slow line.
 */
const EACH_ADDRESS_GETS_MILLISECONDS = 3000;

/** Gives the authorities that the process or thread trusts, in words for the log. */
export function getReadyToConnect(): string {
  setDefaultAutoSelectFamilyAttemptTimeout(EACH_ADDRESS_GETS_MILLISECONDS);
  return trustedInWords(trustWhatTheComputerTrusts());
}
