/*
 * Runs the transcript requests against a test service, started afresh for each test, so that the
 * request, the reading of its answer and the wording of failures are checked together. Some tests
 * use what the service already holds, through `transcript`; others first fix the answer of one
 * route with service.script. Failures are compared by status and message, which the screens depend
 * on.
 */
import { expect, test } from 'vitest';
import {
  MEETING,
  startScreensTranscription,
} from '../../../testing/servers/screensTranscription.ts';
import { SESSION } from '../../../testing/servers/screensVorbels.ts';
import { ARCHIVE_ORIGIN } from '../../vorbels/addresses.ts';
import * as transcripts from './transcripts.ts';

/**
 * `as const` makes this a tuple, so it can be spread into the first two parameters; a plain array
 * would not pass the type checker.
 */
const about = [SESSION, MEETING] as const;
const ROUTE = 'GET /api/councils/:council/meetings/:meeting/transcript';

test('lines and speakers of a transcript that cannot be shown are left out', async () => {
  const { service, transcript } = await startScreensTranscription();
  expect(await transcripts.readTheTranscript(...about)).toMatchObject({
    live: false,
    startedAt: transcript.startedAt,
    speakerNames: new Map([[0, 'Amara Osei']]),
    lines: { length: 5, 1: { seq: 1, start: 12, speaker: 0, corrected: false } },
  });
  // The first segment has no text and the last is no record, so only seq 2 is left, with its
  // missing start read as 0. The name 5 is not a text, so the map is empty, and without an endedAt
  // the meeting counts as live.
  const segments = [{ seq: 1, speaker: 0 }, { seq: 2, speaker: 0, text: 'Aye.' }, null];
  const canonical = { meta: { startedAt: 'now' }, segments, speakerNames: { 0: 5 } };
  service.script(ROUTE, { answer: { body: { canonical } } });
  expect(await transcripts.readTheTranscript(...about)).toEqual({
    live: true,
    startedAt: 'now',
    speakerNames: new Map(),
    lines: [{ seq: 2, start: 0, speaker: 0, text: 'Aye.', corrected: false }],
  });
});

// The first row fails in the reader, as canonical has no meta, yet it keeps status 200. The rows
// for 400 and 409 differ on purpose: both carry an `error`, but only that of the 409 is shown.
test.each([
  [200, { canonical: { segments: [] } }, 'Something unexpected happened. Try again.'],
  [200, '<html>', 'Something unexpected happened. Try again.'],
  [204, null, 'Something unexpected happened. Try again.'],
  [400, { error: 'a word of its own' }, 'Something unexpected happened. Try again.'],
  [403, {}, "This transcript is another council's."],
  [404, {}, "That meeting's transcript is not there any more."],
  [409, { error: 'Not while it is on air.' }, 'Not while it is on air.'],
  [409, {}, 'Something unexpected happened. Try again.'],
  [500, {}, 'Ondraval is having trouble just now. Try again in a moment.'],
  [503, {}, 'Ondraval cannot check your sign-in just now. Try again in a moment.'],
])('an answer of status %i with %o', async (status, body, message) => {
  const { service } = await startScreensTranscription();
  service.script(ROUTE, { answer: { status, body } });
  await expect(transcripts.readTheTranscript(...about)).rejects.toMatchObject({ status, message });
});

test('no answer has no status, and a line that was taken out has words of its own', async () => {
  const { service, transcript } = await startScreensTranscription();
  const line = { seq: 99, text: 'Aye.', run: transcript.startedAt };
  await expect(transcripts.correctALine(...about, line)).rejects.toMatchObject({
    status: 409,
    message: 'This line was taken out, so it cannot be corrected.',
  });
  // With the service closed the next request gets no answer at all, hence the null status.
  await service.close();
  await expect(transcripts.readTheTranscript(...about)).rejects.toMatchObject({
    status: null,
    message: 'Ondraval cannot be reached. Check the connection and try again.',
  });
});

test("a councillor's photo is shown from the archive alone", async () => {
  const { service } = await startScreensTranscription();
  // The second address begins with the same characters as the archive's origin but has another
  // host, so comparing only the beginning of the text would wrongly let it through.
  const members = [`${ARCHIVE_ORIGIN}/a.jpg`, `${ARCHIVE_ORIGIN}.elsewhere/a.jpg`, null].map(
    (photo, at) => ({ id: String(at), name: 'Amara Osei', photo }),
  );
  // Four members are sent and three come back: the one whose id is a number is dropped, while
  // those with a refused or missing photo stay.
  const answer = { body: { members: [...members, { id: 4, name: 'A number for an id' }] } };
  service.script('GET /api/councils/:council/roster', { answer });
  const read = await transcripts.readTranscriptionRoster(SESSION);
  expect(read.map(({ photo }) => photo)).toEqual([`${ARCHIVE_ORIGIN}/a.jpg`, null, null]);
});

test('a meeting without a summary has none, and that is no failure', async () => {
  const { transcript } = await startScreensTranscription();
  expect(await transcripts.readTheSummary(...about)).toEqual({
    text: 'They chose a drawing.',
    councilSaved: false,
    held: false,
  });
  // The service answers from this same object, so clearing the summary here changes the next
  // answer.
  transcript.summary = null;
  expect(await transcripts.readTheSummary(...about)).toBe(null);
});
