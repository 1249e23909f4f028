/** A certificate for this computer's own addresses, made anew so that none ever expires. */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';

/**
 * Both in PEM. The certificate signs itself, so a client that is to trust it takes it as an
 * authority.
 */
export type OwnCertificate = { certificate: string; key: string };

/**
 * Also writes the certificate to cert.pem in the folder, for programs that read authorities from a
 * file.
 */
export function makeCertificate(
  folder: string,
  names = 'DNS:localhost,IP:127.0.0.1',
): OwnCertificate {
  const cert = join(folder, 'cert.pem');
  const key = join(folder, 'key.pem');
  const kind = ['-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:prime256v1', '-nodes'];
  const subject = ['-subj', '/CN=practice', '-addext', `subjectAltName=${names}`, '-days', '2'];
  execFileSync('openssl', ['req', '-x509', ...kind, ...subject, '-keyout', key, '-out', cert], {
    stdio: 'pipe',
  });
  return { certificate: readFileSync(cert, 'utf8'), key: readFileSync(key, 'utf8') };
}
