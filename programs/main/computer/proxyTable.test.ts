/*
 * Drives the proxy table with made-up system answers and timers moved by hand, so that neither a
 * real proxy setting nor real waiting plays a part. The table tests fill `answers` by address,
 * call know or askAgain, and compare the tables told and the lines logged. The other tests need no
 * table: they check how an address becomes a host and a port, and which addresses are picked out
 * of a call.
 */
import { expect, test, vi } from 'vitest';
import type { WaysTable } from '../../../protocol/waysTable.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { addressesTheCallNames, createProxyTable, hostOf } from './proxyTable.ts';

function startTable() {
  const answers: Record<string, string | Error | Promise<string>> = {};
  const told: WaysTable[] = [];
  const lines: string[] = [];
  const timers = createHandTimers();
  const table = createProxyTable({
    async resolveProxy(address) {
      // The await takes a text, an error or a promise alike. An address without an entry answers
      // with an empty text, which the table logs as DIRECT.
      const answer = await answers[address];
      if (answer instanceof Error) throw answer;
      return answer ?? '';
    },
    changed: (ways) => void told.push(ways),
    log: (line) => void lines.push(line),
    timers,
  });
  return { table, answers, told, lines, timers };
}

test('a change is told once for each asking, and no change not at all', async () => {
  const { table, answers, told, lines } = startTable();
  answers['https://wowza.example:443/'] = ' PROXY p:8080 ';
  await table.know([
    'https://vorbels.example/x',
    'rtmps://Wowza.example/live/x',
    'http://no',
    null,
  ]);
  const first = { 'vorbels.example:443': '', 'wowza.example:443': 'PROXY p:8080' };
  expect(told).toEqual([first]);
  expect(lines).toEqual([
    'the way to vorbels.example:443: DIRECT',
    'the way to wowza.example:443: PROXY p:8080',
  ]);
  // The trimmed answer equals the one kept, so nothing is told or logged. The failure after it
  // keeps the old answer and only adds lines[2].
  await table.askAgain();
  answers['https://wowza.example:443/'] = new Error('no PAC file');
  await table.askAgain();
  expect(told).toEqual([first]);
  expect(lines[2]).toBe("the system's proxy for wowza.example:443 could not be read: no PAC file");
  answers['https://wowza.example:443/'] = 'DIRECT';
  await table.askAgain();
  expect(told.slice(1)).toEqual([{ ...first, 'wowza.example:443': 'DIRECT' }]);
});

test('a slow answer holds nobody up for long, and is told when it comes', async () => {
  const { table, answers, told, lines, timers } = startTable();
  const slow = Promise.withResolvers<string>();
  answers['https://slow.example:444/'] = slow.promise;
  const address = ['rtmps://slow.example:444/live/x'];
  expect(table.knows(address)).toBe(false);
  const asked = table.know(address);
  // The host is marked as known before its answer is waited for, so the second know below finds
  // nothing new and returns at once.
  expect(table.knows(address)).toBe(true);
  await table.know(address);
  timers.pass(2999);
  expect(lines).toEqual([]);
  timers.pass(1);
  await asked;
  expect(lines).toEqual([
    "the system's proxy did not answer within 3000 ms: going on, and the ways follow when it does",
  ]);
  expect(told).toEqual([]);
  // Only the waiting ended at 3000 ms. The asking itself still runs, so the late answer reaches
  // `changed`.
  slow.resolve('PROXY p:1');
  await vi.waitFor(() => expect(told).toEqual([{ 'slow.example:444': 'PROXY p:1' }]));
});

test('only hosts reached inside TLS are asked about', () => {
  expect(hostOf('rtmps://Live.Example/app/x')).toEqual({ host: 'live.example', port: 443 });
  expect(hostOf('https://[2001:db8::1]:8443/')).toEqual({ host: '2001:db8::1', port: 8443 });
  // Only rtmps: is rewritten to https:, so the first two fail the protocol check, and the last two
  // do not parse.
  for (const address of ['rtmp://a/b/c', 'http://a', 'a', 'https://']) {
    expect(hostOf(address)).toBeNull();
  }
});

test.each([
  { call: 'prepare', broadcast: { vorbelsAddress: 'v', publishAddress: 'p' }, names: ['v', 'p'] },
  { call: 'connect', to: { publishAddress: 'p' }, names: ['p'] },
  { call: 'checkTheNetwork', what: { uploadAddress: 'u', publishAddress: 3 }, names: ['u'] },
  { call: 'resume', vorbelsAddress: 'v', names: ['v'] },
  { call: 'prepare', broadcast: 'nothing', names: [] },
  { call: 'stop', vorbelsAddress: 'v', names: [] },
])('the addresses that a call names: %o', ({ names, ...call }) => {
  expect(addressesTheCallNames(call)).toEqual(names);
});
