import { get } from 'node:https';
import type { LookupFunction } from 'node:net';
import { createServer, setDefaultCACertificates } from 'node:tls';
import { expect, test } from 'vitest';
import { certificateFor } from '../../../testing/servers/certificate.ts';
import { portOf } from '../../../testing/servers/listening.ts';
import { agentsOfTheirOwn } from './ownAgents.ts';

test('a host is reached at its second address when the first refuses', async () => {
  const { certificate, key } = certificateFor();
  setDefaultCACertificates([certificate]);
  const server = createServer({ cert: certificate, key }, (connection) => {
    connection.once('data', () => connection.end('HTTP/1.1 204 Fine\r\n\r\n'));
  });
  const port = await portOf(server);
  const addresses = ['127.0.0.2', '127.0.0.1'].map((address) => ({ address, family: 4 }));
  const lookup: LookupFunction = (_host, _options, found) => found(null, addresses);
  const status = await new Promise((resolve, reject) => {
    const options = { port, lookup, agent: agentsOfTheirOwn().https };
    get('https://localhost', options, (answer) => resolve(answer.statusCode)).on('error', reject);
  });
  expect(status).toBe(204);
});
