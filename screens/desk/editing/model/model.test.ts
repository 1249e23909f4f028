import { expect, test } from 'vitest';
import { checkTheSplit } from './checkTheSplit.ts';
import { whatIsWrongWithTheCuts } from './cutRules.ts';
import {
  markAt,
  markTyped,
  millisecondsOf,
  readHoursMinutesSeconds,
  timeShown,
} from '../../../recording/editingTimes.ts';
import {
  isCutOutOfTheVersion,
  keptPiecesBetween,
  toOriginalTime,
  toVersionTime,
  type Stretch,
} from '../../../recording/keptPieces.ts';
import { planTheVersion, type VersionWanted } from './planTheVersion.ts';
import { versionCutOutInWords, versionMadeInWords } from './versionWords.ts';

const MINUTE = 60_000;
/** This version lacks the second minute. */
const KEPT = [
  { from: 0, to: MINUTE, at: 0 },
  { from: 2 * MINUTE, to: 3 * MINUTE, at: MINUTE },
];
const HOUR: VersionWanted = {
  version: { kept: null, sentencePauses: [] },
  startsAt: markAt(0),
  endsAt: markAt(60 * MINUTE),
  playerLength: 60 * MINUTE,
  cuts: [],
  pauses: [],
};

function minutes(from: number, to: number): Stretch {
  return { from: from * MINUTE, to: to * MINUTE };
}

test('a time in the recording and in a version of it', () => {
  expect([90_000, 200_000].map((time) => toVersionTime(time, KEPT))).toEqual([60_000, 120_000]);
  expect([60_000, 119_999].map((time) => toOriginalTime(time, KEPT))).toEqual([120_000, 179_999]);
  expect([59_999, 60_000, 120_000].map((time) => isCutOutOfTheVersion(time, KEPT))).toEqual([
    false,
    true,
    false,
  ]);
  expect(keptPiecesBetween(30_000, 90_000, KEPT)).toEqual([
    { from: 30_000, to: 60_000 },
    { from: 120_000, to: 150_000 },
  ]);
});

test('times are read strictly, and one set from the player keeps its milliseconds', () => {
  const texts = [' 0:07:05 ', '0:7:05', '1:60:00', '1000:00:00'];
  expect(texts.map(readHoursMinutesSeconds)).toEqual([425, null, null, null]);
  expect(timeShown(3_725_900)).toBe('1:02:05');
  expect(millisecondsOf(markAt(3_725_900))).toBe(3_725_900);
  expect(millisecondsOf(markTyped('1:02:05'))).toBe(3_725_000);
});

test.each([
  [[minutes(10, 11), minutes(11, 12)], null],
  [[{ from: MINUTE, to: MINUTE + 999 }], 'Each piece cut out must be at least a second long.'],
  [
    [minutes(0, 2)],
    'The cut from 0:00:00 to 0:02:00 starts at Starts at. Set Starts at to 0:02:00 instead.',
  ],
  [
    [minutes(10, 11), { from: 11 * MINUTE - 1000, to: 12 * MINUTE }],
    'The cuts from 0:10:00 to 0:11:00 and from 0:10:59 to 0:12:00 overlap.',
  ],
  [
    [minutes(10, 11), { from: 11 * MINUTE + 500, to: 12 * MINUTE }],
    'The piece kept from 0:11:00 to 0:11:00 would be under a second long.',
  ],
])('cuts %o in an hour', (cuts, wrong) => {
  expect(whatIsWrongWithTheCuts(0, 60 * MINUTE, cuts, null)).toBe(wrong);
});

test('a cut to the time that Ends at shows is one to the end', () => {
  expect(whatIsWrongWithTheCuts(0, 60 * MINUTE + 400, [minutes(50, 60)], null)).toBe(
    'The cut from 0:50:00 to 1:00:00 ends at Ends at. Set Ends at to 0:50:00 instead.',
  );
});

test('what a version plays before the recording begins can only be cut as a whole', () => {
  const kept = [{ from: 0, to: 10 * MINUTE, at: 5000 }];
  const refused = 'The start of this version, before the recording begins, cannot be cut.';
  expect(whatIsWrongWithTheCuts(0, 10 * MINUTE, [], kept)).toBeNull();
  expect(whatIsWrongWithTheCuts(1000, 10 * MINUTE, [], kept)).toMatch(refused);
});

test.each([
  [{ endsAt: markTyped('') }, 'Give the end as hours, minutes and seconds, such as 1:02:05.'],
  [{ endsAt: markTyped('1:00:01') }, 'That is after the recording ends.'],
  [{ startsAt: markTyped('1:00:00') }, 'The start must be before the end.'],
  [
    { startsAt: markTyped('0:10:30'), pauses: [minutes(10, 11)] },
    'Starts at falls in the pause from 0:10:00 to 0:11:00. Untick it, or move Starts at, before saving.',
  ],
  [{ version: null }, 'This meeting has no recording to play yet.'],
])('a new version refused for %o', (change, refusal) => {
  expect(planTheVersion({ ...HOUR, ...change }, null)).toEqual({ refusal });
});

test('the sentence plays where a pause was cut, and not where a piece was', () => {
  const planned = planTheVersion(
    { ...HOUR, cuts: [minutes(5, 6)], pauses: [minutes(10, 20)] },
    null,
  );
  expect(planned).toMatchObject({
    plan: {
      pieces: [minutes(0, 5), minutes(6, 10), minutes(20, 60)],
      sentenceAfter: [false, true],
    },
    moved: { marks: null, cuts: [], pauses: [] },
  });
});

test('a version cut again keeps its sentence', () => {
  const version = { kept: KEPT, sentencePauses: [minutes(1, 2)] };
  const wanted = { ...HOUR, version, endsAt: markAt(2 * MINUTE + 1500), playerLength: 122_000 };
  expect(planTheVersion(wanted, null)).toMatchObject({
    plan: { ranges: [minutes(0, 2)], sentenceAfter: [true] },
  });
});

test('with a picture, pieces begin at key frames, and the plan says what moved', () => {
  const everyTenSeconds = Array.from({ length: 360 }, (_, index) => index * 10_000);
  const cut = { from: 5 * MINUTE, to: 5 * MINUTE + 12_000 };
  const wanted = { ...HOUR, startsAt: markAt(12_000), cuts: [cut] };
  expect(planTheVersion(wanted, everyTenSeconds)).toMatchObject({
    plan: {
      ranges: [
        { from: 10_000, to: 5 * MINUTE },
        { from: 310_000, to: 60 * MINUTE },
      ],
    },
    moved: { marks: { startMs: 10_000 }, cuts: [{ to: 310_000 }] },
  });
  const short = { from: 5 * MINUTE + 1000, to: 5 * MINUTE + 9000 };
  expect(planTheVersion({ ...HOUR, cuts: [short] }, everyTenSeconds)).toEqual({
    refusal:
      'The cut from 0:05:01 to 0:05:09 cannot be made: the picture can only be cut at 0:05:00, which is not after where the cut starts. Make the cut longer.',
  });
});

test('a split leaves at least a second of the recording on either side', () => {
  const split = { version: { kept: KEPT }, playerLength: null, cuts: [], pauses: [] };
  const at = (milliseconds: number, keyFrames: number[] | null = null) =>
    checkTheSplit({ ...split, splitAt: markAt(milliseconds) }, keyFrames);
  expect(at(900)).toEqual({ refusal: 'Each part must be at least a second long.' });
  expect(at(MINUTE)).toEqual({ atMs: MINUTE, endMs: 2 * MINUTE, moved: false });
  expect(at(70_000, [0, 125_000])).toEqual({ atMs: 65_000, endMs: 2 * MINUTE, moved: true });
});

test('a version in words', () => {
  const version = {
    kept: [...KEPT, { from: 4 * MINUTE, to: 5 * MINUTE, at: 2 * MINUTE }],
    pauses: 1,
    sentencePauses: [minutes(1, 2)],
    joined: false,
    split: true,
    secondMeeting: { title: 'Planning' },
  };
  expect(versionMadeInWords(version)).toBe(
    '. 1 piece cut out. 1 pause cut. The first part of a split. The second part is in Planning.',
  );
  expect(versionCutOutInWords(version)).toBe(
    'Cut out: 0:01:00 to 0:02:00, a pause; 0:03:00 to 0:04:00; anything after 0:05:00.',
  );
});
