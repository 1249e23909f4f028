/*
 * Checks which lines a stop gives and in which order, by laying a few changed facts over one
 * finished broadcast. Only the words are compared, not the witnesses.
 */
import { expect, test } from 'vitest';
import type { StoppedSummaryFacts } from '../controller/controllerState.ts';
import { summaryLines } from './summaryLines.ts';

/**
 * The three answers about the stream all differ, so a mix-up between them would change the
 * expected words.
 */
const STOPPED: StoppedSummaryFacts = {
  meetingId: 7,
  meetingTitle: 'Cabinet',
  recording: 'r1',
  recordedSeconds: 3900,
  stopTaken: 'confirmed',
  nothingArriving: 'waiting',
  playerFinished: 'notConfirmed',
  recordingSaved: 'confirmed',
  recordedOnly: false,
  startedAtVorbelsMs: null,
  stoppedAtClock: 0,
};
const AT_VORBELS = [
  'Ondraval has the stop',
  'Asking the streaming server…',
  "Ondraval did not say what your council's player shows.",
];
/**
 * 3900 seconds are 65 minutes, so 1 h 05 min.
 */
const SAVED = 'The recording on this device is saved, 1 h 05 min';

test.each<[string, Partial<StoppedSummaryFacts>, boolean, string[]]>([
  ['a broadcast', {}, false, [...AT_VORBELS, SAVED]],
  ['a recording alone', { recordedOnly: true }, false, [SAVED]],
  ['another system', { fromAnotherSystem: true }, false, AT_VORBELS],
  [
    'a browser',
    { relayCopy: 'confirmed' },
    true,
    [...AT_VORBELS, 'Ondraval has the sound this browser sent, up to the stop.'],
  ],
  [
    'a browser that was cut off',
    { relayCopy: 'notConfirmed', lostSeconds: 2460 },
    true,
    [
      ...AT_VORBELS,
      "41 min of this browser's sound did not reach Ondraval. It is missing from the recording.",
    ],
  ],
  [
    'nothing recorded',
    { recording: null, recordedOnly: true },
    false,
    ['This device has no recording of this meeting.'],
  ],
])('the lines after a stop of %s', (_, facts, holdsNoRecording, says) => {
  // No listed recording is passed, so the length can only come from recordedSeconds. In the same
  // way, 2460 lost seconds give the 41 min of the browser that was cut off.
  const lines = summaryLines({ ...STOPPED, ...facts }, null, holdsNoRecording);
  expect(lines.map((line) => line.says)).toEqual(says);
});
