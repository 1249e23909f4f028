import { expect, test } from 'vitest';
import { newNotes } from '../../../../testing/newNotes.ts';
import type { NotesOfARecording } from '../../../recordings/recordingNotes.ts';
import { whyAnAnswerIsWanted, type ComputerShows } from './stayedAwake.ts';

const LAST_RAN = 1_000_000;
const STAYED_UP: ComputerShows = {
  nowClock: 2_000_000,
  sinceBootMilliseconds: 1_500_000,
  powerEvents: { first: null, highest: 3 },
  lastWoke: 0,
};
const RAN_ON_THIS_BOOT: Partial<NotesOfARecording> = {
  lastRanAtClock: LAST_RAN,
  lastRanBootedAtClock: 500_000,
};
const sleepNoted = { number: 4, what: 'resume', atClock: 1_200_000 } as const;
const shutdownNoted = { number: 4, what: 'shutdown', atClock: 1_200_000 } as const;

test.each<[string, Partial<NotesOfARecording>, Partial<ComputerShows>, [string, number] | null]>([
  ['it stayed up and awake', {}, {}, null],
  ['it woke before the capture last ran', {}, { lastWoke: LAST_RAN - 1 }, null],
  [
    'it woke as the capture last ran',
    {},
    { lastWoke: LAST_RAN },
    ['wokeWhileNotRunning', LAST_RAN],
  ],
  ['it cannot say when it woke', {}, { lastWoke: 'cannotTell' }, ['couldNotTell', LAST_RAN]],
  ['it has started again', { lastRanBootedAtClock: 379_000 }, {}, ['computerRestarted', LAST_RAN]],
  ['its clock was set by two minutes', { lastRanBootedAtClock: 380_000 }, {}, null],
  [
    'a sleep was noted that the capture missed',
    {},
    { powerEvents: { first: sleepNoted, highest: 4 } },
    ['slept', 1_200_000],
  ],
  [
    'a shut down was noted that the capture missed',
    {},
    { powerEvents: { first: shutdownNoted, highest: 4 } },
    ['computerWentDown', 1_200_000],
  ],
  ['the events cannot be read', {}, { powerEvents: 'cannotTell' }, ['couldNotTell', LAST_RAN]],
  [
    'the capture was told first of all',
    { toldOf: { what: 'computerGoingDown', atClock: 990_000 } },
    { powerEvents: { first: sleepNoted, highest: 4 } },
    ['computerWentDown', 990_000],
  ],
  ['a gap was still in doubt', { gapFoundAtClock: 900_000 }, {}, ['slept', 900_000]],
  [
    'a gap was in doubt before all else',
    { toldOf: { what: 'computerGoingDown', atClock: 990_000 }, gapFoundAtClock: 900_000 },
    {},
    ['computerWentDown', 900_000],
  ],
])('%s', (_what, noted, shown, expected) => {
  const notes = { ...newNotes(), ...RAN_ON_THIS_BOOT, ...noted };
  const reason = whyAnAnswerIsWanted(notes, { ...STAYED_UP, ...shown });
  expect(reason && [reason.because, reason.lostAtClock]).toEqual(expected);
});
