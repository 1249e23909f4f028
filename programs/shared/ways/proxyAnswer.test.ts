/*
 * Gives proxy answers as text to `waysFrom` and compares both of its lists, then judges such
 * results with `goesStraight`. Nothing connects, so the hosts named here need not exist.
 */
import { expect, test } from 'vitest';
import { goesStraight, waysFrom } from './proxyAnswer.ts';

const direct = { kind: 'direct' };
const proxy = (host: string, port: number) => ({ kind: 'proxy', host, port });

// A row without `leftOut` expects an empty list. Pieces left out come back trimmed: `PROXY
// a:70000` fits the pattern but is above 65,535, while an IPv6 address without brackets does not
// fit it at all.
test.each([
  { answer: '', ways: [direct], leftOut: [] },
  { answer: ' ; ;', ways: [direct], leftOut: [] },
  { answer: 'PROXY cache.town:8080; DIRECT', ways: [proxy('cache.town', 8080), direct] },
  { answer: 'proxy cache', ways: [proxy('cache', 80)] },
  { answer: 'PROXY [2001:db8::1]:3128', ways: [proxy('2001:db8::1', 3128)] },
  { answer: 'SOCKS5 s:1080; DIRECT', ways: [direct], leftOut: ['SOCKS5 s:1080'] },
  ...[
    'HTTPS secure:443',
    'PROXY',
    'PROXY a:80 b',
    'PROXY a:0',
    'PROXY a:70000',
    'PROXY 2001:db8::1',
    'DIRECT now',
  ].map((piece) => ({ answer: ` ${piece} `, ways: [], leftOut: [piece] })),
])('the answer "$answer" is read', ({ answer, ways, leftOut = [] }) => {
  expect(waysFrom(answer)).toEqual({ ways, leftOut });
});

test('a host is reached straight only when its ways name no proxy, usable or not', () => {
  const straight = ['DIRECT', 'DIRECT; SOCKS s:1', 'PROXY p; DIRECT', 'SOCKS s:1'].map((answer) =>
    goesStraight(waysFrom(answer)),
  );
  expect(straight).toEqual([true, false, false, false]);
});
