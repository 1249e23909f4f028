/** A certificate for a test's own servers. */
import { type OwnCertificate, makeCertificate } from '../../practice/http/certificate.ts';
import { temporaryFolder } from '../temporaryFolder.ts';

export function certificateFor(names?: string): OwnCertificate {
  return makeCertificate(temporaryFolder(), names);
}
