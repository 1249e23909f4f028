import { subscribe, unsubscribe } from 'node:diagnostics_channel';
import type { LookupFunction, Socket } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { startStreamingServer } from '../../../practice/streaming/streamingServer.ts';
import { createPublisher } from './publisher.ts';

const CREDENTIAL = { user: 'council', password: 'pä@ss/+1' };
const LEADS_NOWHERE = '127.0.0.2';
const ANSWERS = '127.0.0.1';

/** Every address that a connection of this process tries, from now on. */
function addressesTried(): string[] {
  const tried: string[] = [];
  const follow = (message: unknown) => {
    const { socket } = message as { socket: Socket };
    socket.on('connectionAttempt', (address) => tried.push(address));
  };
  subscribe('net.client.socket', follow);
  onTestFinished(() => void unsubscribe('net.client.socket', follow));
  return tried;
}

test('an address that leads nowhere is tried by the first connection alone', async () => {
  const server = await startStreamingServer({ credential: CREDENTIAL });
  onTestFinished(() => server.close());
  const lookUp: LookupFunction = (_host, _options, found) =>
    found(
      null,
      [LEADS_NOWHERE, ANSWERS].map((address) => ({ address, family: 4 })),
    );
  const tried = addressesTried();
  const publish = () => {
    const { promise: accepted, resolve } = Promise.withResolvers<void>();
    const publisher = createPublisher(
      {
        host: 'wowza.example',
        port: server.port,
        insideTls: false,
        application: 'live',
        streamName: 'council',
      },
      CREDENTIAL,
      { accepted: resolve, acknowledged() {}, ended() {}, log() {} },
      { lookUp },
    );
    publisher.begin();
    onTestFinished(() => publisher.stop());
    return accepted;
  };
  await publish();
  expect(server.connections()).toBe(3);
  await publish();
  expect(tried).toEqual([LEADS_NOWHERE, ...Array(6).fill(ANSWERS)]);
});
