import { setImmediate as settled } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import type { TranscriptionJob } from '../client/records.ts';
import { TranscriptionError } from '../client/transcriptionError.ts';
import { createTranscribing } from './transcribing.ts';

const RUNNING: TranscriptionJob = { state: 'running', failure: null, lines: null, heldBack: null };
const DONE = { ...RUNNING, state: 'done', lines: 485 } as const;
const FAILED = { ...RUNNING, state: 'failed', failure: 'The recording is silent.' } as const;

function open(transcribable: boolean, job: TranscriptionJob | null) {
  const timers = createHandTimers();
  const answers = { transcribable, job };
  const transcripts = {
    readTranscribable: vi.fn(async () => ({ transcribable: answers.transcribable, reason: null })),
    readTranscriptionJob: vi.fn(async () => answers.job),
    startTranscribing: vi.fn(async () => {}),
  };
  const [notAccepted, transcribed] = [vi.fn(), vi.fn()];
  const transcribing = createTranscribing({
    meetingId: 7,
    transcripts,
    notAccepted,
    timers,
    readsTheJobEveryMilliseconds: 5000,
    transcribed,
  });
  onTestFinished(transcribing.end);
  const settle = async () => {
    await settled();
    return transcribing.state().job;
  };
  const fiveSecondsLater = () => {
    timers.pass(5000);
    return settle();
  };
  return { transcribing, answers, transcripts, notAccepted, transcribed, settle, fiveSecondsLater };
}

test.each([
  [true, RUNNING, { is: 'running' }],
  [false, DONE, { is: 'done', lines: 485, heldBack: null }],
  [true, FAILED, { is: 'jobFailed', failure: 'The recording is silent.' }],
  [false, FAILED, { is: 'absent' }],
  [true, null, { is: 'offer', refusal: null }],
  [false, null, { is: 'absent' }],
])('transcribable: %s, with the job %o', async (transcribable, job, shown) => {
  expect(await open(transcribable, job).settle()).toEqual(shown);
});

test('a job is followed until it ends, whether or not each read of it succeeds', async () => {
  const { transcribing, answers, transcripts, transcribed, settle, fiveSecondsLater } = open(
    true,
    null,
  );
  await settle();
  transcripts.startTranscribing.mockImplementation(async () => {
    answers.job = RUNNING;
    throw new TranscriptionError(null, 'The answer was lost.');
  });
  transcribing.start();
  transcribing.start();
  expect(await settle()).toEqual({ is: 'running' });
  expect(transcripts.startTranscribing).toHaveBeenCalledTimes(1);
  transcripts.readTranscriptionJob.mockRejectedValueOnce(new TranscriptionError(500, 'Trouble.'));
  expect(await fiveSecondsLater()).toEqual({ is: 'running' });
  expect(await fiveSecondsLater()).toEqual({ is: 'running' });
  answers.job = DONE;
  expect([await fiveSecondsLater(), transcribed.mock.calls.length]).toEqual([
    { is: 'done', lines: 485, heldBack: null },
    1,
  ]);
});

test('transcribing is offered again when the service has lost the job, and a refusal is shown', async () => {
  const { transcribing, answers, transcripts, notAccepted, settle, fiveSecondsLater } = open(
    true,
    RUNNING,
  );
  await settle();
  answers.job = null;
  expect(await fiveSecondsLater()).toEqual({ is: 'offer', refusal: null });
  transcripts.startTranscribing.mockRejectedValueOnce(new TranscriptionError(409, 'Not now.'));
  transcribing.start();
  expect(await settle()).toEqual({ is: 'offer', refusal: 'Not now.' });
  transcripts.readTranscribable.mockRejectedValueOnce(new VorbelsError(401, 'Signed out'));
  transcribing.readAgain();
  expect(await settle()).toEqual({
    is: 'failed',
    message: 'Ondraval did not accept that, so it was not done. Try again.',
  });
  expect(notAccepted).toHaveBeenCalledTimes(1);
});
