/**
 * Which certificate authorities this process trusts: the runtime's own and the computer's. So a
 * council's firewall that reads TLS is trusted here as it is in the window.
 */
import { isIP } from 'node:net';
import { getCACertificates, setDefaultCACertificates } from 'node:tls';
import { messageOf } from '../errors.ts';

export type TrustedAuthorities = {
  builtInCount: number;
  /** Null when they could not be read, and then `why` says why. */
  computers: number | null;
  why: string | null;
};

/** Called once in each process or thread, before anything connects: each has a list of its own. */
export function trustWhatTheComputerTrusts(): TrustedAuthorities {
  const builtIn = getCACertificates('bundled');
  try {
    const computers = getCACertificates('system');
    // Without these, the certificates of NODE_EXTRA_CA_CERTS would be forgotten, which practice
    // servers need on Windows and Macs.
    const extra = getCACertificates('extra');
    setDefaultCACertificates(withoutRepeats([...builtIn, ...computers, ...extra]));
    return { builtInCount: builtIn.length, computers: computers.length, why: null };
  } catch (error) {
    return { builtInCount: builtIn.length, computers: null, why: messageOf(error) };
  }
}

/** The lists hold some certificates twice, with their lines broken differently. */
function withoutRepeats(certificates: string[]): string[] {
  return [...new Map(certificates.map((text) => [text.replace(/\s/g, ''), text])).values()];
}

/** A phrase that can also follow "is": each thread says it of itself. */
export function trustedInWords({ builtInCount, computers, why }: TrustedAuthorities): string {
  const builtIn = `the TLS library's own ${builtInCount} certificate authorities`;
  return computers === null
    ? `trusting only ${builtIn}, as the system's could not be read (${why ?? 'no reason given'})`
    : `trusting ${builtIn} and the system's ${computers}`;
}

/**
 * What every TLS connection to a host is made with. The environment can turn verification off for
 * a whole process, and must not; and a server name that is an IP address may not be sent.
 */
export function alwaysVerified(host: string) {
  return { host, servername: isIP(host) ? '' : host, rejectUnauthorized: true };
}
