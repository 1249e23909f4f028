import { expect, test } from 'vitest';
import { newNotes } from '../../testing/newNotes.ts';
import {
  addPart,
  askForAnAnswer,
  copyOf,
  dropLastPart,
  nextPartName,
  noteAGapInTheTicks,
  notePowerEventsTakenIn,
  noteThatStopWasPressed,
  noteThatThePartWentToWowza,
  noteTheComputerIsBack,
  noteWhatTheCaptureWasToldOf,
  noteWhenVorbelsStartedTheBroadcast,
  noteTheAnswer,
  unconfirmedPartsAtTheEnd,
  unconfirmedPartsAtTheEndSentToWowza,
  withoutUnconfirmedEnd,
} from './noteOperations.ts';
import type { NotesClocks } from './recordingNotes.ts';

/** Notes with a part for each word, begun a second apart from 1000 on: confirmed or not. */
function notesWith(...confirmed: boolean[]) {
  let clock = 0;
  const clocks: NotesClocks = {
    clockMilliseconds: () => clock,
    sinceBootMilliseconds: () => clock,
    processId: 'a',
    processMilliseconds: () => clock + 0.5,
  };
  const notes = newNotes(clocks);
  for (const isConfirmed of confirmed) {
    clock += 1000;
    addPart(notes, nextPartName(notes), clocks, isConfirmed);
  }
  return { notes, clocks };
}

test('a part is noted only under the next number, and a dropped one frees its number', () => {
  const { notes, clocks } = notesWith();
  expect(addPart(notes, 'part-2.aac', clocks, true)).toBeNull();
  expect(notes.parts).toEqual([]);
  dropLastPart(notes);
  expect(addPart(notes, 'part-1.aac', clocks, true)).toBe(notes.parts[0]);
  addPart(notes, 'part-2.aac', clocks, false);
  dropLastPart(notes);
  expect(nextPartName(notes)).toBe('part-2.aac');
  expect(noteThatThePartWentToWowza(notes, 'part-1.aac')).toBe(true);
  expect(noteThatThePartWentToWowza(notes, 'part-1.aac')).toBe(false);
  expect(noteThatThePartWentToWowza(notes, 'part-2.aac')).toBe(false);
});

test.each([
  [[], 0],
  [[true, false, true], 0],
  [[true, false, true, false, false], 2],
  [[false, false], 2],
])('of the parts %o, %d at the end are unconfirmed', (confirmed, count) => {
  const { notes } = notesWith(...confirmed);
  noteThatThePartWentToWowza(notes, `part-${confirmed.length}.aac`);
  expect(unconfirmedPartsAtTheEnd(notes)).toBe(count);
  expect(unconfirmedPartsAtTheEndSentToWowza(notes)).toBe(count > 0 ? 1 : 0);
  const joined = withoutUnconfirmedEnd(notes);
  expect(joined.parts).toEqual(notes.parts.slice(0, confirmed.length - count));
  expect(notes.parts).toHaveLength(confirmed.length);
});

test('Stop confirms every part only when it says so, and a copy is a copy throughout', () => {
  const { notes } = notesWith(true, false);
  const leavingOut = copyOf(notes);
  noteThatStopWasPressed(leavingOut, 9, false);
  expect(leavingOut).toMatchObject({ state: 'stopped', stopPressedAtClock: 9 });
  expect(unconfirmedPartsAtTheEnd(leavingOut)).toBe(1);
  const confirmed = copyOf(notes);
  noteThatStopWasPressed(confirmed, 9, true);
  expect(unconfirmedPartsAtTheEnd(confirmed)).toBe(0);
  expect(notes).toMatchObject({ state: 'live', parts: [{}, { confirmed: false }] });
});

test('a question waits as it was first asked, and one answer settles every loss', () => {
  const { notes } = notesWith();
  noteAGapInTheTicks(notes, 2000);
  noteAGapInTheTicks(notes, 1000);
  noteAGapInTheTicks(notes, 3000);
  noteWhatTheCaptureWasToldOf(notes, 'sleep', 1500);
  const question = { because: 'slept', lostAtClock: 1000, backAtClock: 5000 };
  expect(askForAnAnswer(notes, 'slept', 1500, 5000)).toEqual(question);
  expect(askForAnAnswer(notes, 'computerRestarted', 500, 9000)).toEqual(question);
  noteTheComputerIsBack(notes, 4000);
  expect(notes.answerWanted).toEqual(question);
  noteTheComputerIsBack(notes, 6000);
  expect(notes.answerWanted).toEqual({ ...question, backAtClock: 6000 });
  noteTheAnswer(notes);
  expect(notes).toMatchObject({ answerWanted: null, toldOf: null, gapFoundAtClock: null });

  askForAnAnswer(notes, 'computerRestarted', 7000, 8000);
  noteTheComputerIsBack(notes, 9000);
  expect(notes.answerWanted).toMatchObject({ lostAtClock: 7000, backAtClock: 8000 });
});

test('the first start that vorbels gives stays beside the last, and power events are never taken in twice', () => {
  const { notes } = notesWith();
  const starts = [0, 1.5, -3, 1_766_300_000_000, 1_766_300_000_001];
  expect(starts.map((start) => noteWhenVorbelsStartedTheBroadcast(notes, start))).toEqual([
    false,
    false,
    false,
    true,
    true,
  ]);
  const started = { startedAtMs: 1_766_300_000_000, lastStartedAtMs: 1_766_300_000_001 };
  expect(notes).toMatchObject(started);
  notePowerEventsTakenIn(notes, 7);
  notePowerEventsTakenIn(notes, 5);
  expect(notes.powerEventsTakenIn).toBe(7);
});
