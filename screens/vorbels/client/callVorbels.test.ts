/*
 * Checks how callVorbels and postToVorbels turn answers, silence and refused requests into a
 * VorbelsError with a sentence that the officer can read. Each test scripts a fresh practice
 * server, or puts itself between the caller and `fetch`, and then looks at the status, message and
 * answer of the error.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startScreensVorbels } from '../../../testing/servers/screensVorbels.ts';
import type { Vorbels } from '../../../practice/vorbels/vorbels.ts';
import { VorbelsError } from './vorbelsError.ts';
import { callVorbels, postToVorbels } from './callVorbels.ts';

let vorbels: Vorbels;
beforeEach(async () => void (vorbels = await startScreensVorbels()));
// Puts the real `fetch` back, or the refused PUT would leak into later tests.
afterEach(() => vi.restoreAllMocks());

const ASKED = { method: 'GET', path: '/info/anything' } as const;
const PUT = { ...ASKED, method: 'PUT' } as const;
const UNEXPECTED = 'Something unexpected happened. Try again.';

// Only the number 1 means success: "1" and true both fail. The server's own words are shown for
// 403 and 429 unless they are blank, but not for a 503 or for a refusal inside a 200.
test.each([
  [200, { success: 0, message: 'Broadcast Not Running' }, UNEXPECTED],
  [200, { success: '1' }, UNEXPECTED],
  [200, { success: true }, UNEXPECTED],
  [403, {}, UNEXPECTED],
  [403, { message: 'Only an Admin can do that.' }, 'Only an Admin can do that.'],
  [429, { message: 'Slowly.' }, 'Slowly.'],
  [403, { message: '' }, UNEXPECTED],
  [429, { message: ' ' }, 'Too many attempts from this connection. Wait a minute and try again.'],
  [503, { message: 'ENOMEM' }, 'Ondraval is having trouble just now. Try again in a moment.'],
])(
  'an answer of %i with %o fails with a sentence for the officer',
  async (status, body, message) => {
    vorbels.script('GET /info/anything', { answer: { status, body } });
    const failure = await callVorbels(ASKED).catch((error: unknown) => error);
    expect(failure).toMatchObject({ name: 'VorbelsError', status, message, answer: body });
  },
);

test('only JSON that is served as such is read', async () => {
  const headers = { 'content-type': 'text/html' };
  // The body would be a valid success, so the content type alone makes it fail.
  vorbels.script('GET /info/anything', { answer: { headers, body: '{"success":1}' } });
  await expect(callVorbels(ASKED)).rejects.toMatchObject({ status: 200, answer: null });
});

test('an answer that does not come in time, or stops on its way, counts as none', async () => {
  // This promise never settles, so only the 50 millisecond limit can end the call.
  vorbels.script('GET /info/anything', { answer: () => new Promise(() => {}) });
  const waited = callVorbels({ ...ASKED, timeoutMilliseconds: 50 });
  await expect(waited).rejects.toMatchObject({
    status: null,
    message: 'Ondraval cannot be reached. Check the connection and try again.',
  });
});

test('a PUT that a network stops, where everything else passes, is told for what it is', async () => {
  // Taken before the spy is set, as the mock would otherwise call itself for requests other than a
  // PUT.
  const send = fetch;
  vi.spyOn(globalThis, 'fetch').mockImplementation((address, request) =>
    request?.method === 'PUT' ? Promise.reject(new TypeError('refused')) : send(address, request),
  );
  await expect(callVorbels(PUT)).rejects.toThrow(
    /^Ondraval is answering, but it would not take this/,
  );
  // With the server closed the other requests fail too, so the same PUT now gets the sentence
  // about the connection.
  await vorbels.close();
  await expect(callVorbels(PUT)).rejects.toThrow(/^Ondraval cannot be reached/);
});

const SESSION = { council: 'ferncombe', token: async () => 'token' };

// The two scripted answers differ only in their message, so the 401 comes from the words "Account
// Not Found" and not from the server's status.
test.each([
  ['Account Not Found', 401, 'Signed out'],
  ['Event Not Found', 200, 'Ondraval does not know this meeting. Choose it again.'],
])('a control route that answers %j', async (message, status, said) => {
  vorbels.script('POST /ctrl/stop', { answer: { body: { success: 0, message } } });
  const failure = await postToVorbels(SESSION, '/ctrl/stop', {}).catch((error: unknown) => error);
  expect(failure).toBeInstanceOf(VorbelsError);
  expect(failure).toMatchObject({ status, message: said });
});

test('nothing is sent for a session that is over', async () => {
  const over = new VorbelsError(401, 'Signed out');
  const session = { ...SESSION, token: () => Promise.reject(over) };
  // toBe asks for the very same error, not a copy or a new one wrapped around it.
  await expect(callVorbels({ method: 'GET', path: '/auth/session', session })).rejects.toBe(over);
  // An empty list shows that the token is asked for before anything is sent.
  expect(vorbels.asked).toEqual([]);
});
