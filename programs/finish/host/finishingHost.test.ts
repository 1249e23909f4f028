/*
 * Drives a finishing host over recording folders on disk, with a clock and timers that the tests
 * move by hand. A test makes recordings on the bench, says through heldChanged what the capture
 * holds, and then makes calls as the screens would. The outcome is checked in the answers, in the
 * messages told, in the log and in the notes on disk. Joins are waited for with joinsDone. The
 * last two tests also set the host up, and wait with runsDone before they look at what a run did.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { MessageFromTheFinishing } from '../../../protocol/finishMessages.ts';
import type { HeldByTheCapture } from '../../../protocol/finishProtocol.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { createJobBench, HOUR, STARTED } from '../../../testing/benches/jobBench.ts';
import { noteThatThePartWentToWowza } from '../../recordings/noteOperations.ts';
import { NOTES_FILE_NAME, notesToJson } from '../../recordings/recordingNotes.ts';
import { writeFinishingAddresses } from '../../shared/servers/finishingAddresses.ts';
import { itIsHeld, itIsSent } from '../notes/sendingSteps.ts';
import { lastPressedAtClock } from './broadcastPressed.ts';
import { createFinishingHost } from './finishingHost.ts';
import {
  MESSAGE_CAPTURE_NOT_HEARD,
  MESSAGE_HELD_BY_A_CAPTURE_LEFT_RUNNING,
  MESSAGE_NO_SUCH_RECORDING,
  MESSAGE_NOT_WHICH_COUNCIL,
  MESSAGE_NOT_WHICH_MEETING,
  MESSAGE_NOT_WHO_DECIDED,
  MESSAGE_STILL_BEING_BROADCAST,
} from './finishingCalls.ts';

/**
 * The capture has spoken and holds nothing. Until the host has been given a hold with said true,
 * listing and finishing are refused, so a test that needs either passes this in first.
 */
const IDLE: HeldByTheCapture = { said: true, recording: null, pid: null, broadcasting: false };
const BY = { person: 5, name: 'Ada' };
const WHO_IS_SIGNED_IN = 'GET /auth/session';

/** A host that is not set up, so that its runs do nothing, and recordings to ask it about. */
async function aHost() {
  // The clock is read from bench.now at every call, so a test that moves bench.now moves the
  // host's calendar too. The timers are separate and have to be moved along with it where both
  // matter.
  const bench = await createJobBench();
  const { runFolder, joinParts } = bench;
  const timers = createHandTimers();
  const told: MessageFromTheFinishing[] = [];
  const lines: string[] = [];
  const host = createFinishingHost({
    runFolder,
    ffmpegPath: joinParts.ffmpegPath,
    log: (line) => void lines.push(line),
    tell: (message) => void told.push(message),
    clock: () => bench.now,
    timers,
  });
  const { calls } = host;
  // A refusal becomes a thrown error, so that a test which expects a list fails with the refusal's
  // own message.
  const recordings = async () => {
    const answer = await calls.recordings({});
    if (!answer.ok) throw new Error(answer.message);
    return answer.recordings ?? [];
  };
  // Reading the messages also empties them: each call of told gives what has come since the one
  // before. A test calls it without looking at the result to drop what its preparations caused.
  return { bench, host, calls, recordings, timers, lines, told: () => told.splice(0) };
}

const refused = (message: string) => ({ ok: false, message });

test('the recordings are listed oldest first, and never the one that the capture holds', async () => {
  const { bench, host, calls, recordings, lines, told } = await aHost();
  const newer = bench.aRecording({ beganAgo: HOUR });
  const older = bench.aRecording({ beganAgo: 2 * HOUR });
  const held = bench.aRecording({ state: 'live' });
  // A folder with a recording's name but no notes in it. It must be left out of the list without
  // making the whole list fail.
  mkdirSync(join(bench.runFolder, 'recordings', 'abc-0-20200101T000000Z'));
  expect(await calls.recordings({})).toEqual(refused(MESSAGE_CAPTURE_NOT_HEARD));
  // This is the first word from the capture, so the host tells the screens that the recordings can
  // now be read, even though the same word says that it is broadcasting.
  host.heldChanged({ ...IDLE, recording: held.id, broadcasting: true });
  expect(told()).toEqual([{ kind: 'recordingsChanged' }]);
  // Listing twice shows that the unreadable folder is logged once and not at every listing, as the
  // log is compared whole below.
  for (let time = 0; time < 2; time += 1) {
    expect((await recordings()).map(({ id }) => id)).toEqual([older.id, newer.id]);
  }
  expect(lines).toEqual([
    'abc-0-20200101T000000Z is neither listed nor sent, as its notes are missing or cannot be read',
  ]);
});

test('the screens are told of each recording what its folder says', async () => {
  const { bench, host, calls, recordings } = await aHost();
  host.heldChanged(IDLE);
  const question = { because: 'slept', lostAtClock: 1, backAtClock: 2 } as const;
  const lost = bench.aRecording({
    beganAgo: 4 * HOUR,
    state: 'live',
    partsRecorded: 2,
    answerWanted: question,
    evidence: null,
  });
  // The notes still speak of two parts while the folder has lost the second. The recording must be
  // listed all the same, with its times taken from what is left: both are expected two seconds
  // after it began.
  rmSync(join(lost.folder, 'part-2.aac'));
  // It carries the same open question as the lost one, yet null is expected for it below: a
  // question is shown only while the recording is not over.
  const sent = bench.aRecording({ beganAgo: 3 * HOUR, answerWanted: question });
  await itIsSent(sent.folder, bench.now - HOUR);
  // An import has no parts to take a beginning from, so beganAt is expected to be its
  // stopPressedAtClock. Without evidence or a join its length is null, not 0.
  const imported = bench.aRecording({
    beganAgo: 2 * HOUR,
    meetingId: 0,
    made: 'imported',
    parts: [],
    sampleRate: 0,
    evidence: null,
  });
  const old = bench.aRecording({ beganAgo: HOUR });
  const journal = join(old.folder, 'journal.json');
  const {
    made: _made,
    evidence: _evidence,
    ...version1
  } = JSON.parse(readFileSync(journal, 'utf8'));
  // The journal is put back as version 1, without the two fields taken out above. It must still be
  // listed, and although it was noted as sent a millisecond ago it is expected as undecided, with
  // no sent line.
  writeFileSync(journal, JSON.stringify({ ...version1, version: 1 }));
  await itIsSent(old.folder, bench.now - 1);

  const began = bench.now - 4 * HOUR;
  const shown = { sending: 'sent', sentAt: bench.now - HOUR, lengthSeconds: 2, answerWanted: null };
  const listed = await recordings();
  expect(listed).toMatchObject([
    {
      over: false,
      sending: 'undecided',
      beganAt: began,
      lastSoundAt: began + 2000,
      lastRecordedAt: began + 2000,
      lengthSeconds: null,
      answerWanted: question,
    },
    { ...shown, sentLineShown: true },
    {
      sending: 'noMeeting',
      beganAt: imported.notes.stopPressedAtClock,
      lastRecordedAt: 0,
      lengthSeconds: null,
    },
    { sending: 'undecided', sentLineShown: false },
  ]);

  // The send was an hour ago and the press a millisecond ago. The sent line needs a send later
  // than the last press, so it goes, while the recording itself stays sent.
  await calls.broadcastPressed({ atClock: bench.now - 1 });
  expect((await recordings())[1]).toMatchObject({ ...shown, sentLineShown: false });
});

test('a meeting that the screens finish is joined at once, and listed so meanwhile', async () => {
  const { bench, host, calls, recordings, told } = await aHost();
  host.heldChanged(IDLE);
  const { id, folder } = bench.aRecording({ state: 'live' });
  // A reason that is not one of the known words is refused before anything is noted: the recording
  // can still be finished with a proper one below.
  expect(await calls.finish({ recording: id, because: '2 reasons' })).toEqual(
    refused('The recording could not be finished: no reason given for ending the recording'),
  );
  told();
  const finish = { recording: id, because: 'stopPressed' };
  expect(await calls.finish(finish)).toEqual({ ok: true });
  expect(await recordings()).toMatchObject([{ over: true, joining: true, joined: false }]);
  // By now the recording is over. Finishing it again without a reason is accepted, but it neither
  // replaces the reason first noted nor begins a second join, as the checks of why and of the
  // messages show.
  expect(await calls.finish({ recording: id, because: null })).toEqual({ ok: true });
  await host.joinsDone();
  expect(await recordings()).toMatchObject([{ joining: false, joined: true, joinFailed: false }]);
  expect(JSON.parse(readFileSync(join(folder, 'finishing.json'), 'utf8')).why).toBe('stopPressed');
  expect(told()).toEqual([
    { kind: 'recordingsChanged' },
    { kind: 'joinBegun', recording: id },
    { kind: 'joinEnded', recording: id, failed: false },
    { kind: 'recordingsChanged' },
  ]);
});

test('a join that fails is not tried again while the application runs', async () => {
  const { bench, host, calls, recordings, told } = await aHost();
  host.heldChanged(IDLE);
  const { id, folder } = bench.aRecording();
  // An empty part leaves nothing to join, which makes the join fail.
  writeFileSync(join(folder, 'part-1.aac'), '');
  await calls.finish({ recording: id });
  await host.joinsDone();
  expect(told()).toContainEqual({ kind: 'joinEnded', recording: id, failed: true });
  expect(await recordings()).toMatchObject([{ joined: false, joinFailed: true }]);
  // The call is made again after the failure. That no message follows shows that no join was
  // begun, since a join would tell joinBegun and joinEnded.
  await calls.finish({ recording: id });
  await host.joinsDone();
  expect(told()).toEqual([]);
});

test('what a capture holds is neither finished nor changed', async () => {
  const { bench, host, calls } = await aHost();
  const own = bench.aRecording({ state: 'live' });
  const others = bench.aRecording({ state: 'live', beganAgo: HOUR });
  // This process stands for a capture that the main process does not follow.
  const self = {
    pid: process.pid,
    path: process.execPath,
    startedAtClock: Math.round(performance.timeOrigin),
  };
  const capture = { ...self, id: 'a', recording: others.id };
  const running = { version: 2, captures: [capture], programs: [] };
  writeFileSync(join(bench.runFolder, 'running.json'), JSON.stringify(running));

  const finish = (recording: string) => calls.finish({ recording, because: 'stopPressed' });
  // Nothing has been heard from the capture yet, so the host can't know whether the recording is
  // held, and refuses rather than finish it.
  expect(await finish(own.id)).toEqual(refused(MESSAGE_CAPTURE_NOT_HEARD));
  host.heldChanged({ said: true, recording: own.id, pid: 1, broadcasting: true });
  expect(await finish(own.id)).toEqual(refused(MESSAGE_STILL_BEING_BROADCAST));
  // The capture that the host follows holds the other recording. This one is refused because of
  // running.json alone, and with a message of its own.
  expect(await finish(others.id)).toEqual(refused(MESSAGE_HELD_BY_A_CAPTURE_LEFT_RUNNING));
  // Setting aside doesn't tell the two kinds of hold apart: both get the same refusal.
  for (const { id } of [own, others]) {
    const setAside = calls.setAside({ recording: id, by: BY });
    expect(await setAside).toEqual(refused(MESSAGE_STILL_BEING_BROADCAST));
  }
});

test('a decision needs a call that says who decided, and what', async () => {
  const { bench, host, calls, recordings, told } = await aHost();
  host.heldChanged(IDLE);
  const held = bench.aRecording({ beganAgo: HOUR });
  await itIsHeld(held.folder, 'laterBroadcast', bench.now);
  const withoutOndraval = bench.aRecording({ meetingId: 0, made: 'recordedWithoutOndraval' });
  const release = { recording: held.id, by: BY };
  const choose = { recording: withoutOndraval.id, by: BY };
  const meeting = { meetingId: 8, meetingTitle: null };

  // All these calls begin as the array is built, and their answers are awaited one by one below.
  // They can overlap without harm, as each is to be refused and so changes nothing.
  const refusals: [Promise<unknown>, string][] = [
    [calls.release({ ...release, recording: '../journal' }), MESSAGE_NO_SUCH_RECORDING],
    [calls.release({ ...release, recording: 'abc-1-20200101T000000Z' }), MESSAGE_NO_SUCH_RECORDING],
    [calls.release({ ...release, by: { person: 5, name: '' } }), MESSAGE_NOT_WHO_DECIDED],
    [calls.release({ ...release, by: { person: 0.5, name: 'Ada' } }), MESSAGE_NOT_WHO_DECIDED],
    [calls.release(choose), 'That recording is not held.'],
    [calls.chooseMeeting({ ...choose, meeting: { meetingId: 8 } }), MESSAGE_NOT_WHICH_MEETING],
    [
      calls.chooseMeeting({ ...release, meeting }),
      "That recording's meeting cannot be changed now.",
    ],
    [calls.chooseCouncil({ ...choose, council: 'A' }), MESSAGE_NOT_WHICH_COUNCIL],
    [calls.importRecording({ council: '', file: '/a.mp4' }), MESSAGE_NOT_WHICH_COUNCIL],
  ];
  // Drops the message that heldChanged caused, so that the empty list below speaks for the refused
  // calls.
  told();
  for (const [answer, message] of refusals) expect(await answer).toEqual(refused(message));
  expect(told()).toEqual([]);

  const done = { ok: true };
  expect(await calls.release(release)).toEqual(done);
  // One call both chooses the meeting and releases the recording, which is why the second
  // recording is expected as released below without a release call of its own.
  expect(await calls.chooseMeeting({ ...choose, meeting, release: true })).toEqual(done);
  expect(await calls.chooseCouncil({ ...choose, council: 'southby' })).toEqual(done);
  expect(await calls.setAside(choose)).toEqual(done);
  // Four accepted decisions give four messages, one for each, where the refusals gave none.
  expect(told()).toEqual(Array.from({ length: 4 }, () => ({ kind: 'recordingsChanged' })));
  expect(await recordings()).toMatchObject([
    { released: true, heldBecause: null, setAside: false },
    { released: true, meetingId: 8, council: 'southby', setAside: true },
  ]);
});

test("vorbels' first time for the stop is the one kept", async () => {
  const { bench, calls } = await aHost();
  const recording = bench.aRecording();
  const has = (atClock: number) => calls.vorbelsHasTheStop({ recording: recording.id, atClock });
  // A time of 0 counts as no time given, since the notes use 0 for something that has not
  // happened.
  expect(await has(0)).toEqual(
    refused('That vorbels has the stop could not be noted: no time was given'),
  );
  // Both calls are begun before either is awaited, so this also checks that they are handled in
  // order: 5 comes first and stays, and 6 is accepted but not written.
  expect([await has(5), await has(6)]).toEqual([{ ok: true }, { ok: true }]);
  expect(await bench.notesOf(recording)).toMatchObject({ vorbelsHadTheStopAtClock: 5 });
});

test('a press holds the line for two minutes from the last one, even when it cannot be noted', async () => {
  const { bench, host, calls, timers, lines } = await aHost();
  host.heldChanged(IDLE);
  host.setUp('http://127.0.0.1:1', true);
  // The set-up begins a run by itself. It has to end here, or its log lines would mix with those
  // that runNow looks at.
  await host.runsDone();
  const broadcasts =
    'finishing: this computer is broadcasting, so nothing is done until it has stopped';
  // Asks for a run and tells whether it held back because the line is the meeting's. The log is
  // emptied first, so that the line of an earlier run can't count.
  const runNow = async () => {
    lines.length = 0;
    host.run('byItself');
    await host.runsDone();
    return lines.includes(broadcasts);
  };
  const noted = 'That Broadcast this meeting was pressed could not be noted: ';
  // A press without a time is refused before the line is let go of, so the run that follows is not
  // held back.
  expect(await calls.broadcastPressed({})).toEqual(refused(`${noted}no time was given`));
  expect(await runNow()).toBe(false);

  expect(await calls.broadcastPressed({ atClock: 7 })).toEqual({ ok: true });
  expect(await lastPressedAtClock(bench.runFolder)).toBe(7);
  timers.pass(60_000);
  // A folder stands where the file is first written, so the noting fails with EISDIR. The press
  // must hold the line even so.
  mkdirSync(join(bench.runFolder, 'broadcast-pressed.json.writing'));
  expect(await calls.broadcastPressed({ atClock: 8 })).toMatchObject({
    message: expect.stringMatching(`^${noted}EISDIR`),
  });
  // The first press was 179,999 ms ago and would have lapsed after 120,000. That the line is still
  // held shows that the second press began the two minutes anew. One more millisecond ends them.
  timers.pass(119_999);
  expect(await runNow()).toBe(true);
  timers.pass(1);
  expect(await runNow()).toBe(false);
});

// Times are in seconds from the set-up. Come-backs follow after 30, 60 and 90 s, so runs fall at
// 0, 30, 90 and 180: a recording that comes at 130 is met by the run at 180. A failure from 90 to
// 91 covers just the run at 90. In the last case the run at 600 is followed by others at 630 and
// 690, and as the next would be 90 s away, no run is owed from then on.
test.each([
  ["Wowza's comes after 130 s", { comesAt: 130, failsFor: [], owedFor: 180, isSent: true }],
  ['vorbels fails once', { comesAt: 130, failsFor: [90, 91], owedFor: 180, isSent: true }],
  ["Wowza's never comes", { comesAt: null, failsFor: [], owedFor: 600, isSent: true }],
  // The run that comes by itself after ten minutes begins the come-backs anew, so two more follow.
  ['vorbels fails for good', { comesAt: null, failsFor: [90], owedFor: 690, isSent: false }],
])("a run is owed while last bytes wait for Wowza's recording: %s", async (_case, evening) => {
  const { bench, host, timers, told } = await aHost();
  const { runFolder, vorbels, uploads, council } = bench;
  const recording = bench.aRecording({ evidence: null });
  // The part is noted as having gone to Wowza, and the changed notes have to be written back to
  // the folder, since the host reads them from there.
  noteThatThePartWentToWowza(recording.notes, 'part-1.aac');
  writeFileSync(join(recording.folder, NOTES_FILE_NAME), notesToJson(recording.notes));
  const addresses = { vorbelsAddress: vorbels.address, uploadAddress: uploads.address };
  await writeFinishingAddresses(runFolder, addresses);
  host.heldChanged(IDLE);
  host.tokenChanged(bench.token);
  host.setUp(vorbels.address, true);
  await host.runsDone();

  // An empty list leaves both undefined, which no second equals, so vorbels then never fails. A
  // list of one gives a failure without an end.
  const [failsFrom, failsUntil] = evening.failsFor;
  // Each look empties the messages, so one message that no run is owed must be caught by the look
  // that reads it. That look ends the loop.
  const isGivenUp = () => told().some((said) => said.kind === 'runToComeBackFor' && !said.owed);
  let seconds = 0;
  // The limit of an hour keeps a run that stays owed from looping for ever. The check of owedFor
  // then fails with 3600.
  while (!isGivenUp() && seconds < 3600) {
    seconds += 1;
    if (seconds === evening.comesAt) {
      council.recordings.set(7, { path: 'northby_7.mp4', recordedAtMs: STARTED });
    }
    if (seconds === failsFrom) vorbels.script(WHO_IS_SIGNED_IN, { answer: { status: 503 } });
    if (seconds === failsUntil) vorbels.script(WHO_IS_SIGNED_IN, null);
    // Clock and timers move together by one second, and the run that this may begin is awaited
    // before the next second. Otherwise a run could read a later time than the one at which it was
    // due.
    bench.now += 1000;
    timers.pass(1000);
    await host.runsDone();
  }
  const isSent = (await bench.notesOf(recording)).sentAtClock > 0;
  expect({ owedFor: seconds, isSent }).toEqual({
    owedFor: evening.owedFor,
    isSent: evening.isSent,
  });
});
