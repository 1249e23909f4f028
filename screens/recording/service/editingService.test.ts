import { expect, test } from 'vitest';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import { createEditingService } from './editingService.ts';
import { retryWhileTheServerIsInTrouble } from './retrying.ts';

const ORIGINAL = { assetId: 1, file: 'a.mp4', keyframes: { state: 'none' } };
const VERSIONS = {
  recordingAvailable: true,
  original: ORIGINAL,
  current: {
    assetId: 2,
    file: 'b.mp4',
    kept: [
      [0, 60_000],
      [120_000, 180_000],
    ],
  },
  versions: [ORIGINAL],
};

const SESSION = { council: 'north wick', token: async () => 'token' };

function serviceThatGets(answer: Record<string, unknown> | VorbelsError) {
  const asked: unknown[] = [];
  const service = createEditingService(
    (request) => {
      asked.push(request);
      return answer instanceof VorbelsError ? Promise.reject(answer) : Promise.resolve(answer);
    },
    SESSION,
    7,
  );
  return { asked, service };
}

test('the versions are read, and each kept piece knows where it begins', async () => {
  const { asked, service } = serviceThatGets({ ...VERSIONS, busy: { editId: -1 }, lastFailure: 3 });
  expect(await service.readTheVersions()).toMatchObject({
    available: true,
    current: { kept: [{ at: 0 }, { from: 120_000, to: 180_000, at: 60_000 }], sentencePauses: [] },
    versions: [{ kept: null, pauses: 0, madeAtMs: null }],
    busy: null,
    lastFailure: null,
  });
  expect(asked).toEqual([
    { method: 'GET', path: '/editing/versions/north%20wick/7', session: SESSION },
  ]);
  const none = serviceThatGets({ recordingAvailable: false, versions: 'nonsense' });
  expect(await none.service.readTheVersions()).toEqual({ available: false });
});

test.each([
  { recordingAvailable: 1 },
  { current: { assetId: 2, file: 'b.mp4', kept: [[0, 1, 2, 3]] } },
  { current: { assetId: 2, file: 'b.mp4', kept: [[0, 1.5]] } },
  { current: { assetId: 2, file: 'b.mp4', sentencePauses: [[5, 5]] } },
  { original: { ...ORIGINAL, keyframes: { state: 'done', keyframesMs: [-1] } } },
  { versions: [{ assetId: 1 }] },
])('versions that cannot be read: %o', async (fault) => {
  const { service } = serviceThatGets({ ...VERSIONS, ...fault });
  await expect(service.readTheVersions()).rejects.toMatchObject({
    status: 200,
    message: 'Ondraval gave an answer the app does not understand. Try again.',
  });
});

test.each([
  [200, 'Account Not Found', 401, 'Signed out'],
  [404, 'Edit Not Found', 404, 'Ondraval has no record of that edit. Read the versions again.'],
  [200, 'That is too short.', 200, 'That is too short.'],
  [503, 'Busy', 503, 'as the client said it'],
])('a refusal of %i with "%s"', async (status, word, statusThen, message) => {
  const refused = new VorbelsError(status, 'as the client said it', { message: word });
  const { service } = serviceThatGets(refused);
  await expect(service.readTheEdit(3)).rejects.toMatchObject({
    status: statusThen,
    message,
  });
});

test('pauses go along only when there are some', async () => {
  const { asked, service } = serviceThatGets({ edit: { id: 3, state: 'waiting' } });
  const keep = [{ from: 0, to: 5000 }];
  await service.keepThePieces(2, keep, []);
  await service.keepThePieces(2, keep, [{ from: 1, to: 2 }]);
  expect(asked).toMatchObject([
    { method: 'POST', path: '/editing/trim/north%20wick/7' },
    { body: { fromAssetId: 2, keep: [[0, 5000]], pauses: [[1, 2]] } },
  ]);
  expect(asked[0]).toHaveProperty('body', { fromAssetId: 2, keep: [[0, 5000]] });
});

test.each([
  [503, 15],
  [null, 15],
  [409, 1],
])('a read that always fails with %o is sent %i times', async (status, times) => {
  let [sent, waits] = [0, 0];
  const failing = retryWhileTheServerIsInTrouble(
    () => Promise.reject(new VorbelsError(status, `failure ${(sent += 1)}`)),
    () => Promise.resolve(void (waits += 1)),
  );
  await expect(failing).rejects.toThrow(`failure ${times}`);
  expect([sent, waits]).toEqual([times, times - 1]);
});
