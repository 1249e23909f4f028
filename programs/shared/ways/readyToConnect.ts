/** What each process and thread does once, before anything in it connects. */
import { setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net';
import { trustedInWords, trustWhatTheComputerTrusts } from './trustedAuthorities.ts';

/** Left to itself, the runtime gives up each address of a host after 250 ms, which a slow line needs. */
const EACH_ADDRESS_GETS_MILLISECONDS = 3000;

/** Gives whom the process or thread trusts, in words for the log. */
export function getReadyToConnect(): string {
  setDefaultAutoSelectFamilyAttemptTimeout(EACH_ADDRESS_GETS_MILLISECONDS);
  return trustedInWords(trustWhatTheComputerTrusts());
}
