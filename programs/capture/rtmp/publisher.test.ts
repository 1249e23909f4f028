/*
 * Checks which of a name's addresses a publisher connects to first, using real sockets and a
 * practice server. The lookup is replaced by a list that the test can change between publishes,
 * while a diagnostics channel records the addresses tried, in order. The steps build on one
 * another, as the outcome of one publish decides the order for the next.
 */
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

/** Each publish is told of by its acceptance, or by how it ended before that. */
async function aHostWithAddresses() {
  const server = await startStreamingServer({ credential: CREDENTIAL });
  onTestFinished(() => server.close());
  const host = { addresses: [LEADS_NOWHERE, ANSWERS] };
  // Reads the list at each lookup, so a change to `host.addresses` counts from the next connection
  // on.
  const lookUp: LookupFunction = (_host, _options, found) =>
    found(
      null,
      host.addresses.map((address) => ({ address, family: 4 })),
    );
  const publish = () => {
    // Only the first outcome settles the promise, so the ending that the later stop brings changes
    // nothing.
    const { promise, resolve } = Promise.withResolvers<string>();
    const publisher = createPublisher(
      {
        host: 'wowza.example',
        port: server.port,
        insideTls: false,
        application: 'live',
        streamName: 'council',
      },
      CREDENTIAL,
      {
        accepted: () => resolve('accepted'),
        acknowledged() {},
        ended: ({ how }) => resolve(how),
        log() {},
      },
      { lookUp },
    );
    publisher.begin();
    onTestFinished(() => publisher.stop());
    return promise;
  };
  return { server, host, publish };
}

test('the address that last answered is tried first, while the name gives it and it answers', async () => {
  const { server, host, publish } = await aHostWithAddresses();
  const tried = addressesTried();
  expect(await publish()).toBe('accepted');
  expect(server.connections()).toBe(3);
  expect(await publish()).toBe('accepted');
  // The credential exchange takes three connections per publish. Only the very first tries both
  // addresses, which gives 1 + 2 × 3 = 7 tries.
  expect(tried.splice(0)).toEqual([LEADS_NOWHERE, ...Array(6).fill(ANSWERS)]);

  host.addresses = [LEADS_NOWHERE];
  expect(await publish()).toBe('notReached');
  expect(tried.splice(0)).toEqual([LEADS_NOWHERE]);

  host.addresses = [LEADS_NOWHERE, ANSWERS];
  expect(await publish()).toBe('accepted');
  // The answering address now leads the list, so only the refusal can account for its coming
  // second below.
  host.addresses = [ANSWERS, LEADS_NOWHERE];
  server.behave('refuse');
  expect(await publish()).toBe('refused');
  server.behave('serve');
  tried.splice(0);
  expect(await publish()).toBe('accepted');
  expect(tried.splice(0, 2)).toEqual([LEADS_NOWHERE, ANSWERS]);
  expect(new Set(tried)).toEqual(new Set([ANSWERS]));
  await server.close();
  expect(await publish()).toBe('notReached');
  expect(await publish()).toBe('notReached');
  // The first failure still began with the remembered address; having failed, it is tried last by
  // the second.
  expect(tried.slice(-4)).toEqual([ANSWERS, LEADS_NOWHERE, LEADS_NOWHERE, ANSWERS]);
});
