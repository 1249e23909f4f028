/*
 * Starts a TLS server with a self-signed certificate and lets a child process connect to it before
 * and after `getReadyToConnect`. The child's three printed lines are the result: an error code,
 * the words for the log, and success.
 */
import { execFile } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createServer } from 'node:tls';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { certificateFor } from '../../../testing/servers/certificate.ts';
import { portOf } from '../../../testing/servers/listening.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';

/**
 * The script runs in a process of its own, as each process has its own authorities. It connects
 * before and after trusting the computer's.
 */
const PROGRAM = `
  import { connect } from 'node:tls';
  import { getReadyToConnect } from ${JSON.stringify(new URL('readyToConnect.ts', import.meta.url))};
  const said = () => new Promise((resolve) => {
    const connection = connect({ host: 'localhost', port: Number(process.argv[1]) }, () => {
      connection.end();
      resolve('believed');
    }).on('error', (error) => resolve(error.code));
  });
  console.log(await said());
  console.log(getReadyToConnect());
  console.log(await said());
`;

// On Linux the runtime finds the system's authorities through `SSL_CERT_FILE` and `SSL_CERT_DIR`,
// so the test can supply them without changing the computer.
test.skipIf(process.platform !== 'linux')(
  'an authority that was added to the computer is trusted beside the built-in ones',
  async () => {
    const { certificate, key } = certificateFor();
    const server = createServer({ cert: certificate, key }, (connection) => connection.end());
    server.on('tlsClientError', () => {});
    const systemsAuthorities = join(temporaryFolder(), 'authorities.pem');
    writeFileSync(systemsAuthorities, certificate);
    const port = await portOf(server);
    // The child's environment holds these two variables alone. The separate folder keeps the
    // computer's own authorities out, so that exactly one is counted as the system's.
    const run = await promisify(execFile)(
      process.execPath,
      ['--input-type=module', '-e', PROGRAM, String(port)],
      { env: { SSL_CERT_FILE: systemsAuthorities, SSL_CERT_DIR: temporaryFolder() } },
    );
    // The number of built-in authorities depends on the runtime, so the pattern asks only for two
    // digits or more.
    expect(run.stdout.trim().split('\n')).toEqual([
      'DEPTH_ZERO_SELF_SIGNED_CERT',
      expect.stringMatching(/^trusting the TLS library's own \d\d+ .* and the system's 1$/),
      'believed',
    ]);
  },
);
