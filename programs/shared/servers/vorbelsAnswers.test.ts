import { expect, test } from 'vitest';
import { NO_ANSWER, parseControlRow } from './vorbelsAnswers.ts';

const answer = (success: unknown) => ({
  status: 200,
  body: JSON.stringify({ success, ctrl: { action: 'streaming' } }),
});

test.each([
  ...[1, 1.9, '1', ' 1.0 ', '1e0', '+1', '1.'].map((success) => [success, true] as const),
  ...[2, true, 'true', 'one', '0x1', '1,0', '', null].map((no) => [no, false] as const),
])('success given as %o counts: %o', (success, counts) => {
  expect(parseControlRow(answer(success)) !== null).toBe(counts);
});

test('an answer that is not JSON, or of another status, is read as none', () => {
  expect(parseControlRow({ ...answer(1), status: 204 })).toBeNull();
  expect(parseControlRow(NO_ANSWER)).toBeNull();
  for (const body of ['[]', 'null', '5', '<html>', '{"success":1', '{"success":1,}', '{} x']) {
    expect(parseControlRow({ status: 200, body })).toBeNull();
  }
});
