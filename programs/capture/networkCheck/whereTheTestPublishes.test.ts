/*
 * Checks which publish addresses give the test a stream of its own, and what host, port and
 * address come out. One table holds addresses that are taken, another those that must give null.
 * The remaining tests cover the council's name, the two stream endings and the time that a bad
 * address takes.
 */
import { expect, test } from 'vitest';
import {
  TEST_BROADCAST_STREAM_ENDING,
  NETWORK_CHECK_STREAM_ENDING,
  whereTheTestPublishes,
} from './whereTheTestPublishes.ts';

test.each([
  ['host.example/live/abc-live', 'host.example', 443, 'host.example/live/abc-networktest'],
  ['Host:1936/a/b/c', 'Host', 1936, 'Host:1936/a/b/abc-networktest'],
  ['host:/a/é', 'host', 443, 'host:/a/abc-networktest'],
  ['host:0/a/b', 'host', 0, 'host:0/a/abc-networktest'],
  ['host:2147483647/a/b', 'host', 2147483647, 'host:2147483647/a/abc-networktest'],
  ['1.2.3.004:5/a/b', '1.2.3.004', 5, '1.2.3.004:5/a/abc-networktest'],
  ['1.2.3.4a.b./a/b', '1.2.3.4a.b.', 443, '1.2.3.4a.b./a/abc-networktest'],
  ['7/a/\u{1F3DB}', '7', 443, '7/a/abc-networktest'],
])('a meeting at rtmps://%s has its test beside it', (given, host, port, address) => {
  expect(whereTheTestPublishes(`rtmps://${given}`, 'abc', NETWORK_CHECK_STREAM_ENDING)).toEqual({
    host,
    port,
    address: `rtmps://${address}`,
  });
});

test.each([
  'rtmp://h/a/b',
  'RTMPS://h/a/b',
  ' rtmps://h/a/b',
  'rtmps://h/a/b ',
  'rtmps:///a/b',
  'rtmps://u@h/a/b',
  'rtmps://h/a/b?',
  'rtmps://h/a/b#',
  'rtmps://h?/a/b',
  'rtmps://h/a/b%20c',
  'rtmps://h/b',
  'rtmps://h/a/',
  'rtmps://h//b',
  'rtmps://h/a//b',
  'rtmps://h',
  'rtmps://h/a/b\\',
  'rtmps://h:2147483648/a/b',
  'rtmps://h:+1/a/b',
  'rtmps://[::1]/a/b',
  'rtmps://h-/a/b',
  'rtmps://256.1.1.1/a/b',
  'rtmps://1.2.3/a/b',
  'rtmps://1.2.3.4./a/b',
  'rtmps://.h/a/b',
  'rtmps://h..i/a/b',
  'rtmps://h/a\u2003/b',
  'rtmps://h/a/b\u0085',
  'rtmps://h/a/abc-networktest',
])('a meeting at "%s" has no test', (given) => {
  expect(whereTheTestPublishes(given, 'abc', NETWORK_CHECK_STREAM_ENDING)).toBeNull();
});

test('a test is only for a council by its short name, and each kind has a stream of its own', () => {
  const address = 'rtmps://h/a/abc-networktest';
  expect(whereTheTestPublishes(address, 'ABC', TEST_BROADCAST_STREAM_ENDING)).toBeNull();
  expect(whereTheTestPublishes(address, null, TEST_BROADCAST_STREAM_ENDING)).toBeNull();
  expect(whereTheTestPublishes(null, 'abc', TEST_BROADCAST_STREAM_ENDING)).toBeNull();
  expect(whereTheTestPublishes(address, 'abc', TEST_BROADCAST_STREAM_ENDING)?.address).toBe(
    'rtmps://h/a/abc-test',
  );
});

// Guards the pattern against heavy backtracking, which shows only when a long match fails at its
// very end. Only the time is measured.
test('a long address with its fault at the end is refused fast', () => {
  const began = performance.now();
  whereTheTestPublishes(`rtmps://${'a'.repeat(50_000)}-/a/b`, 'abc', NETWORK_CHECK_STREAM_ENDING);
  whereTheTestPublishes(`rtmps://h${'/a'.repeat(50_000)}%`, 'abc', NETWORK_CHECK_STREAM_ENDING);
  expect(performance.now() - began).toBeLessThan(1000);
});
