/*
 * Checks the address rules by changing a sound address one row at a time and comparing the exact
 * words of the fault, or null.
 */
import { expect, test } from 'vitest';
import { whatIsWrongWith } from './publishAddressRules.ts';

const SOUND = {
  host: 'wowza.example',
  port: 443,
  insideTls: true,
  application: 'live',
  streamName: 'abc',
};
const THE_PORT = 'the port must be from 1 to 65535';
const IN_THE_CLEAR =
  'without TLS the credential would cross the network in the clear: plain RTMP is only for this computer';

// The row with a blank host and port 0 shows that the host is judged first. LOCALHOST fails
// because plain RTMP's hosts are compared letter for letter.
test.each([
  [{}, null],
  [{ port: 1 }, null],
  [{ port: 65_535, application: ' live ' }, null],
  [{ insideTls: false, host: 'localhost' }, null],
  [{ insideTls: false, host: '::1' }, null],
  [{ host: ' \t', port: 0 }, 'no host is given'],
  [{ host: ' wowza.example' }, 'the host has spaces before or after it'],
  [{ port: 0 }, THE_PORT],
  [{ port: 65_536 }, THE_PORT],
  [{ port: 1.5 }, THE_PORT],
  [{ application: ' ' }, 'no application is given'],
  [{ streamName: '' }, 'no stream is given'],
  [{ insideTls: false, host: '192.168.1.10' }, IN_THE_CLEAR],
  [{ insideTls: false, host: 'LOCALHOST' }, IN_THE_CLEAR],
])('%o: %s', (change, fault) => {
  expect(whatIsWrongWith({ ...SOUND, ...change })).toBe(fault);
});
