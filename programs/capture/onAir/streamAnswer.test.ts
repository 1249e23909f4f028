/*
 * Checks how parseStreamAnswer turns a raw answer into figures or null. The cases are laid over a
 * successful live answer, so what a case changes decides its outcome.
 */
import { expect, test } from 'vitest';
import { parseStreamAnswer } from './streamAnswer.ts';

const stream = (answer: object) =>
  parseStreamAnswer({
    status: 200,
    body: JSON.stringify({ success: 1, state: 'live', ...answer }),
  });

// An ingest or push that is no record only loses its figure, but a wrong value inside a real one
// voids everything: ingest 7 gives null bytesInRate, push.connected 1 gives no answer.
test.each([
  [{}, { state: 'live', checkedAt: null, bytesInRate: null, pushConnected: null }],
  [
    { ingest: { bytesInRate: '12.9' }, push: { connected: 'TRUE' } },
    { bytesInRate: 12, pushConnected: true },
  ],
  [
    { ingest: 7, push: [], checkedAt: 12 },
    { bytesInRate: null, pushConnected: null, checkedAt: '12' },
  ],
  [{ ingest: { bytesInRate: true } }, null],
  [{ push: { connected: 'yes' } }, null],
  [{ push: { connected: 1 } }, null],
  [{ push: { connected: ' true' } }, null],
  [{ state: null }, null],
  [{ success: 0 }, null],
])('reads of the stream %o: %o', (answer, expected) => {
  if (expected) expect(stream(answer)).toMatchObject(expected);
  else expect(stream(answer)).toBeNull();
});

test('an answer nested too deep to read is no answer', () => {
  const deep = '['.repeat(30_000) + ']'.repeat(30_000);
  const body = `{"success":1,"state":${deep}}`;
  expect(parseStreamAnswer({ status: 200, body })).toBeNull();
});
