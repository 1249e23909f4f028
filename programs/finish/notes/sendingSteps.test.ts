/*
 * Takes recordings through the steps of their sending, each test in a folder of its own with a
 * real finishing.json. Steps are called one after another with small made-up clock times, so that
 * a kept time tells which call wrote it. Results are checked in two ways: the raw JSON shows which
 * keys were set or dropped, and the notes read back show what is derived from those keys. A step
 * that answers true or false is also checked for whether it was taken.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { NOTHING_CHOSEN } from '../../../testing/newNotes.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { readSendingNotes } from './sendingNotes.ts';
import {
  itIsDue,
  itIsHeld,
  itIsHeldAgain,
  itIsNotNeeded,
  itIsRefused,
  itIsReleased,
  itIsSent,
  itIsSetAside,
  itWaitsFor,
  itsCouncilIs,
  itsMeetingIs,
  sha256DidNotMatch,
  theJoinedFileIs,
  uploadBegunIfStillOf,
  uploadHasGone,
  uploadHasReached,
  vorbelsHasTheStop,
} from './sendingSteps.ts';

const ANN = { person: 7, name: 'Ann' };
const MEETING = { meetingId: 77, meetingTitle: 'Planning' };
const BROADCAST = { made: 'broadcast', council: 'former' } as const;
const WITHOUT_ONDRAVAL = { made: 'recordedWithoutOndraval', council: 'former' } as const;
const SHA256 = 'ab'.repeat(32);

function folderWith(finishing: object): string {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'finishing.json'), JSON.stringify(finishing));
  return folder;
}

/**
 * Reads the raw JSON, as a dropped key and an odd value can both read as null through
 * `readSendingNotes`.
 */
const keptIn = (folder: string): unknown =>
  JSON.parse(readFileSync(join(folder, 'finishing.json'), 'utf8'));

test('odd values read as nothing said, and notes that are not whole as none', async () => {
  // Of the four uploads only the last is whole, and its -4 is raised to 0. The release names its
  // person as text, so it counts as none, and `holdsAnswered` stays empty although a reason stands
  // beside it. An empty name is still text, so `setAsideBy` is kept, with 0 for the time that is
  // no number. A count of 1.5 reads as null, but a count of 0 is a real value and stays.
  const folder = folderWith({
    vorbelsHadTheStopAtClock: '12.9',
    bytes: 'many',
    dueBecause: ['abandoned', null, 5],
    waitingFor: 'lunch',
    uploads: [
      { person: 0, address: 'a' },
      { person: 7 },
      { person: 7, address: null },
      { person: 7, address: 'https://files/1', sentBytes: -4 },
    ],
    releasedBy: { person: '7', name: 'Ann' },
    releasedHeldBecause: 'copyShort',
    setAsideBy: { person: 7, name: '', atClock: 'noon' },
    joinedMilliseconds: 1.5,
    joinedSilentFrames: 0,
  });
  expect(await readSendingNotes(folder)).toEqual({
    vorbelsHadTheStopAtClock: 12,
    sha256: null,
    bytes: 0,
    decided: null,
    decidedAtClock: 0,
    dueBecause: ['abandoned', '', '5'],
    heldBecause: null,
    uploads: [{ person: 7, address: 'https://files/1', sentBytes: 0 }],
    hasArrivedWhole: false,
    wrongSha256Answers: 0,
    sentAtClock: 0,
    refusedBecause: null,
    keptWaitingFor: null,
    releasedBy: null,
    releasedHeldBecause: 'copyShort',
    holdsAnswered: {},
    setAsideBy: { person: 7, name: '', atClock: 0 },
    meetingChosen: null,
    councilChosen: null,
    joinedMilliseconds: null,
    joinedSilentFrames: 0,
  });
});

test('what is first said of the stop and first decided stays', async () => {
  const folder = temporaryFolder();
  await vorbelsHasTheStop(folder, 10);
  await vorbelsHasTheStop(folder, 20);
  await itIsDue(folder, ['abandoned'], 30);
  // The recording is already due since 30, so neither this step nor the next changes the decision,
  // its time or its reasons.
  await itIsNotNeeded(folder, 40);
  await itIsDue(folder, ['notOnePart'], 50);
  expect(keptIn(folder)).toEqual({
    version: 1,
    vorbelsHadTheStopAtClock: 10,
    sendingDecided: 'due',
    sendingDecidedAtClock: 30,
    dueBecause: ['abandoned'],
  });
});

test('a recording that is due is held, and Send it anyway makes it due for the same reasons', async () => {
  const folder = temporaryFolder();
  await itIsDue(folder, ['abandoned'], 10);
  await itWaitsFor(folder, 'signIn');
  // It is due and not held, so there is nothing to release. The wait for `signIn` stays in the
  // file until the hold drops it.
  expect(await itIsReleased(folder, ANN, 15)).toBe(false);
  await itIsHeld(folder, 'laterBroadcast', 20);
  expect(keptIn(folder)).toEqual({
    version: 1,
    dueBecause: ['abandoned'],
    sendingDecided: 'held',
    sendingDecidedAtClock: 20,
    heldBecause: 'laterBroadcast',
  });
  expect(await itIsReleased(folder, ANN, 30)).toBe(true);
  // `releasedBy` is set by now, so a plain hold does nothing. Only `itIsHeldAgain` can hold a
  // released recording.
  await itIsHeld(folder, 'copyShort', 40);
  expect(keptIn(folder)).toEqual({
    version: 1,
    dueBecause: ['abandoned'],
    sendingDecided: 'due',
    sendingDecidedAtClock: 30,
    releasedBy: { ...ANN, atClock: 30 },
    releasedHeldBecause: 'laterBroadcast',
  });
});

test('every hold that was answered is kept through the next, also from notes that knew only one', async () => {
  // There is no `holdsAnsweredBefore` here: the answer at 10 is put together from `releasedBy` and
  // `releasedHeldBecause`.
  const folder = folderWith({
    sendingDecided: 'due',
    releasedBy: { ...ANN, atClock: 10 },
    releasedHeldBecause: 'laterBroadcast',
  });
  const answered = async () => (await readSendingNotes(folder)).holdsAnswered;
  expect(await answered()).toEqual({ laterBroadcast: 10 });

  // The new hold clears the release, so the answer at 10 survives only because it is copied into
  // `holdsAnsweredBefore` in the same change.
  await itIsHeldAgain(folder, 'recordingAtVorbelsNotDated', 20);
  expect(await readSendingNotes(folder)).toMatchObject({
    decided: 'held',
    heldBecause: 'recordingAtVorbelsNotDated',
    releasedBy: null,
    holdsAnswered: { laterBroadcast: 10 },
  });
  await itIsReleased(folder, ANN, 30);
  expect(await answered()).toEqual({ laterBroadcast: 10, recordingAtVorbelsNotDated: 30 });

  // A reason answered before can hold again. The latest release is laid over the earlier answers,
  // so 50 takes the place of 10 while the other reason keeps its 30.
  await itIsHeldAgain(folder, 'laterBroadcast', 40);
  await itIsReleased(folder, ANN, 50);
  expect(await answered()).toEqual({ laterBroadcast: 50, recordingAtVorbelsNotDated: 30 });

  await itsMeetingIs(folder, 'imported', MEETING, ANN, false, 60);
  expect(await answered()).toEqual({});
});

test.each([
  ['sent', (folder: string) => itIsSent(folder, 5)],
  ['refused', (folder: string) => itIsRefused(folder, 'tooBig')],
])('nothing more is decided about a recording that is %s', async (_, end) => {
  const folder = folderWith({ sendingDecided: 'due', waitingFor: 'ondraval' });
  await end(folder);
  const atItsEnd = keptIn(folder);
  expect(atItsEnd).not.toHaveProperty('waitingFor');
  await itIsHeld(folder, 'copyShort', 10);
  await itIsHeldAgain(folder, 'copyShort', 10);
  expect(await itsMeetingIs(folder, 'imported', MEETING, ANN, true, 10)).toBe(false);
  expect(keptIn(folder)).toEqual(atItsEnd);
});

test('one that is sent stays on the list, and any other is taken off it', async () => {
  const folder = folderWith({ refusedBecause: 'tooBig' });
  expect(await itIsSetAside(folder, ANN, 10)).toBe(true);
  // No `version` appears, as it is put in only when a record is begun anew, and this file was
  // there already.
  expect(keptIn(folder)).toEqual({ refusedBecause: 'tooBig', setAsideBy: { ...ANN, atClock: 10 } });
  expect(await itIsSetAside(folderWith({ sentAtClock: 5 }), ANN, 10)).toBe(false);
});

test('a meeting chosen has everything decided afresh', async () => {
  // Two values let the choice through: the refusal is `noSuchMeeting`, which another meeting can
  // cure, and `uploads` is empty, as an upload already begun would block it.
  const folder = folderWith({
    sha256: SHA256,
    sendingDecided: 'due',
    sendingDecidedAtClock: 5,
    dueBecause: ['sentByHand'],
    waitingFor: 'ondraval',
    refusedBecause: 'noSuchMeeting',
    wrongSha256Answers: 2,
    uploads: [],
  });
  const meetingChosen = { ...MEETING, ...ANN, atClock: 10 };
  expect(await itsMeetingIs(folder, 'imported', MEETING, ANN, false, 10)).toBe(true);
  expect(keptIn(folder)).toEqual({ sha256: SHA256, uploads: [], meetingChosen });
  // With `release` true, the hold for a meeting that has a recording counts as answered in
  // advance, though the recording was never held for it.
  await itsMeetingIs(folder, 'imported', MEETING, ANN, true, 10);
  expect(keptIn(folder)).toEqual({
    sha256: SHA256,
    uploads: [],
    meetingChosen,
    releasedBy: { ...ANN, atClock: 10 },
    releasedHeldBecause: 'meetingHasARecording',
  });
});

test('what a broadcast made keeps its meeting and council, and a council is chosen once', async () => {
  const folder = temporaryFolder();
  expect(await itsMeetingIs(folder, 'broadcast', MEETING, ANN, true, 10)).toBe(false);
  expect(await itsCouncilIs(folder, BROADCAST, 'abc', ANN, 10)).toBe(false);
  // For a broadcast both steps answer before they open a change, so not even an empty record is
  // written.
  expect(existsSync(join(folder, 'finishing.json'))).toBe(false);
  expect(await itsCouncilIs(folder, WITHOUT_ONDRAVAL, 'abc', ANN, 10)).toBe(true);
  expect(await itsCouncilIs(folder, WITHOUT_ONDRAVAL, 'xyz', ANN, 20)).toBe(false);
  expect(keptIn(folder)).toMatchObject({ councilChosen: { council: 'abc', ...ANN, atClock: 10 } });
});

test('each person has one upload, the one last worked on last', async () => {
  const folder = temporaryFolder();
  const uploads = async () =>
    (await readSendingNotes(folder)).uploads.map(({ address, sentBytes }) => [address, sentBytes]);
  await theJoinedFileIs(folder, SHA256, 100);
  await uploadBegunIfStillOf(folder, 7, 'a', NOTHING_CHOSEN);
  await uploadBegunIfStillOf(folder, 8, 'b', NOTHING_CHOSEN);
  // Progress moves an upload to the end, so person 7 now comes after person 8. Person 9 has no
  // upload, so the next call writes nothing.
  await uploadHasReached(folder, 7, 100);
  await uploadHasReached(folder, 9, 50);
  expect(await uploads()).toEqual([
    ['b', 0],
    ['a', 100],
  ]);
  // Replaces `b`, as a person has one upload. Until now the whole arrival was only derived from
  // 100 of 100 bytes. This change is the first to write `hasArrivedWhole`, so it outlasts the
  // removal of `a` on the next line.
  await uploadBegunIfStillOf(folder, 8, 'c', NOTHING_CHOSEN);
  await uploadHasGone(folder, 7);
  // The same SHA-256 again keeps the uploads. The different one further down drops them, but not
  // the whole arrival or the count of wrong answers.
  await theJoinedFileIs(folder, SHA256, 100);
  expect(await uploads()).toEqual([['c', 0]]);
  expect(await sha256DidNotMatch(folder)).toBe(1);
  expect(await sha256DidNotMatch(folder)).toBe(2);
  await theJoinedFileIs(folder, 'cd'.repeat(32), 100);
  expect(await readSendingNotes(folder)).toMatchObject({
    uploads: [],
    hasArrivedWhole: true,
    wrongSha256Answers: 2,
  });
});

test('no upload begins once another meeting or council was chosen', async () => {
  const folder = temporaryFolder();
  expect(await uploadBegunIfStillOf(folder, 7, 'a', NOTHING_CHOSEN)).toBe(true);
  await uploadHasGone(folder, 7);
  await itsCouncilIs(folder, WITHOUT_ONDRAVAL, 'abc', ANN, 10);
  expect(await uploadBegunIfStillOf(folder, 7, 'a', NOTHING_CHOSEN)).toBe(false);
  await itsMeetingIs(folder, 'imported', MEETING, ANN, false, 10);
  // The council agrees with the file but the meeting does not, 0 against 77, and both have to
  // match.
  const sinceTheCouncil = { meetingChosenId: 0, councilChosen: 'abc' };
  expect(await uploadBegunIfStillOf(folder, 7, 'a', sinceTheCouncil)).toBe(false);
  const now = { meetingChosenId: 77, councilChosen: 'abc' };
  expect(await uploadBegunIfStillOf(folder, 7, 'a', now)).toBe(true);
  // The upload begun just above now stands in the notes, so the meeting can no longer be changed.
  expect(await itsMeetingIs(folder, 'imported', MEETING, ANN, false, 20)).toBe(false);
});
