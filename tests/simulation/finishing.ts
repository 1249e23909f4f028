/**
 * Simulates what becomes of a computer's recordings, which a seed decides: the real finishing host
 * on a disk of its own, with an officer who decides anything at any time, a capture that takes the
 * line, a process that is killed between any two steps, and a vorbels and a ve-zevoda that drop,
 * stall and lie. Whatever happens, a handful of promises hold; and once everything works again,
 * every recording comes to its end.
 */
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { RecordingCallName } from '../../protocol/calls.ts';
import { JOINED_FILE_NAME } from '../../programs/finish/joining/joinedRecording.ts';
import {
  isAtItsEnd,
  isHeld,
  isNotNeeded,
  isRefused,
  isSent,
  isSetAside,
} from '../../programs/finish/notes/sendingNotes.ts';
import {
  NOTES_FILE_NAME,
  notesToJson,
  readNotes,
} from '../../programs/recordings/recordingNotes.ts';
import { recordingFolder } from '../../programs/recordings/recordingsFolder.ts';
import { writeFinishingAddresses } from '../../programs/shared/servers/finishingAddresses.ts';
import { createRandom } from '../../testing/random.ts';
import { CLEAN, writeARecording, writeTheSilentFrame } from '../../testing/recordingOnDisk.ts';
import { joinedFileAndItsFfmpeg } from './finishing/joinedFile.ts';
import {
  asItStands,
  meetingKey,
  newlyKnown,
  type Known,
  type Upload,
} from './finishing/knownRecordings.ts';
import { createPromises } from './finishing/promises.ts';
import { withAQuickDisk } from './finishing/quickDisk.ts';
import type { Fate, SimulatedLine } from './finishing/simulatedLine.ts';
import { createSimulatedProgram } from './finishing/simulatedProgram.ts';
import { createSimulatedVeZevoda, FILES_ADDRESS } from './finishing/simulatedVeZevoda.ts';
import { A_STOP, createSimulatedVorbels } from './finishing/simulatedVorbels.ts';

/** Notes are written to memory, as a life has thousands and each would wait for the disk. */
const IN_MEMORY = existsSync('/dev/shm') ? '/dev/shm' : tmpdir();
const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
/**
 * A fixed beginning, so that a seed gives the same times on each run. Months count from zero here:
 * 9 is October.
 */
const BEGINS_AT_CLOCK = Date.UTC(2026, 9, 14, 14);
/** vorbels's clock is not the computer's. */
const VORBELS_IS_AHEAD_BY = 3 * SECOND;
const A_PRESS_HOLDS_FOR = 2 * MINUTE;

const VORBELS = 'http://127.0.0.1:1';
const COUNCILS = ['northby', 'southby'] as const;
/**
 * The last word decides the council of the session. The first and the third are also picked by
 * their place, as the one who signs in for each council at the end.
 */
const PEOPLE = ['one of northby', 'another of northby', 'one of southby'] as const;
const BY = { person: 5, name: 'Ada' };

const BAD_FATES = [
  'answeredBadly',
  'answeredInVain',
  'lostOnItsWay',
  'answerLost',
  'silence',
] as const;
const REQUESTS_OF_A_RUN_AT_MOST = 1000;
/**
 * Ten rounds of 15 minutes and seventy of six hours come to about seventeen and a half days of
 * simulated time.
 */
const ROUNDS_TO_THE_END_AT_MOST = 80;
const LINES_SHOWN = 400;

/**
 * Rejects with the broken promise and the last lines of the log. The folder is removed either way.
 */
export async function simulate(seed: number): Promise<void> {
  const folder = mkdtempSync(join(IN_MEMORY, 'ondraval-simulation-'));
  try {
    await withAQuickDisk(() => leadALife(seed, folder));
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

/**
 * Some random steps, then everything works again, every recording is driven to its end, and what
 * was said is compared with what the servers have. All steps share the state declared here.
 */
async function leadALife(seed: number, folder: string): Promise<void> {
  const random = createRandom(seed);
  const runFolder = join(folder, 'run');
  const { joinedFile, ffmpegPath } = joinedFileAndItsFfmpeg();
  // Moved by pass, and by a request that meets silence. Nothing here reads the real clock.
  let now = BEGINS_AT_CLOCK;
  const lines: string[] = [];
  const log = (line: string) =>
    void lines.push(`${new Date(now).toISOString().slice(0, 19)} ${line}`);
  // Throws, so nothing after a call to it runs. The type never lets the compiler rely on that.
  const broken = (promise: string): never => {
    throw new Error([`BROKEN: ${promise}`, ...lines.slice(-LINES_SHOWN)].join('\n'));
  };

  const known: Known[] = [];
  const uploads = new Map<string, Upload>();
  const recordedByWowza = new Set<number>();
  // The highest meeting number given out so far. Numbers from 1 up to it may be picked again.
  let meetings = 0;
  let beingBroadcast: Known | null = null;
  /** When Broadcast this meeting was pressed. The process that heard it knows of it. */
  let pressed: { readonly at: number; readonly on: SimulatedLine } | null = null;
  /** A meeting for which every question fails, always in the same way. */
  let curse: { readonly key: string; readonly fate: Fate } | null = null;

  // vorbels and promises need each other. This callback may name promises before its declaration
  // because it runs only once a life is under way.
  const vorbels = createSimulatedVorbels(random, (council, onAir) => {
    promises.stopOf(onAir);
    wowzaHas(council, onAir.eventId, onAir.startedAtMs);
  });
  const promises = createPromises({
    now: () => now,
    known,
    uploads,
    toldOf: vorbels.toldOf,
    recordedByWowza,
  });
  const veZevoda = createSimulatedVeZevoda(random, vorbels, uploads, promises);

  for (const [index, who] of PEOPLE.entries()) {
    const council = who.endsWith('northby') ? 'northby' : 'southby';
    vorbels.sessions.set(who, { person: index + 1, council });
  }
  mkdirSync(runFolder);
  writeTheSilentFrame(runFolder);
  writeFileSync(join(runFolder, 'capture.log'), 'a line\n');
  const addresses = { vorbelsAddress: VORBELS, uploadAddress: FILES_ADDRESS };
  await writeFinishingAddresses(runFolder, addresses);
  const program = createSimulatedProgram({
    runFolder,
    folderOfTheKilled: join(folder, 'killed'),
    ffmpegPath,
    vorbelsAddress: VORBELS,
    now: () => now,
    log,
    asks(what) {
      log(`  ${what}`);
      // A press counts for less than two minutes, and only for the process that heard it: after
      // 119 seconds it still does, after 120 no longer, and a process on another line knows
      // nothing of it.
      const isPressed = pressed?.on === program.line && now - pressed.at < A_PRESS_HOLDS_FOR;
      promises.asksWhile(beingBroadcast !== null || isPressed);
    },
    serversOver: (line) => ({
      vorbelsAt: () => vorbels.clientOf(line),
      newWire: () => veZevoda.newWire(line),
    }),
  });

  // Called after nearly each step, so that a broken promise comes to light close to the step that
  // broke it, with the log still ending there.
  async function settle(): Promise<void> {
    await program.settle();
    const promise = promises.broken();
    if (promise !== null) broken(promise);
  }

  async function pass(milliseconds: number): Promise<void> {
    // The clock moves before the program is told of the time, as the program reads it through now.
    now += milliseconds;
    // Half the time, what waits at ve-zevoda is passed on before the program wakes, so the program
    // meets both orders.
    if (random.chance(0.5)) veZevoda.passOnWhatWaits();
    program.timePassed(milliseconds);
    await settle();
  }

  // The capture.

  function wowzaHas(council: string, meeting: number | null, lastStartedAtMs: number): void {
    // One broadcast in five leaves no recording at Wowza, and one without a meeting or a start
    // never does.
    if (meeting === null || lastStartedAtMs === 0 || random.chance(0.2)) return;
    // The row knows only the last start, but after a pause the recording reaches back to the
    // first. So ours is found by its last start and entered by its first; for a broadcast from
    // elsewhere the row's start has to do.
    const ours = known.find(({ notes }) => notes.lastStartedAtMs === lastStartedAtMs);
    const startedAtMs = ours?.notes.startedAtMs ?? lastStartedAtMs;
    recordedByWowza.add(startedAtMs);
    vorbels.recordings.set(meetingKey(council, meeting), { beganAtMs: startedAtMs + 1000 });
  }

  // Tells the program which recording the capture holds, and with one also puts the meeting on the
  // air at vorbels.
  function hold(recording: Known | null): void {
    beingBroadcast = recording;
    program.hold({
      said: true,
      recording: recording?.id ?? null,
      pid: recording && 1,
      broadcasting: recording !== null,
    });
    // Letting go does not touch the row: a capture that is lost cannot take its meeting off the
    // air.
    if (recording === null) return;
    const { council, meetingId: eventId, lastStartedAtMs: startedAtMs } = recording.notes;
    const row = { action: 'streaming', eventId, lastBroadcastEventId: eventId, startedAtMs };
    Object.assign(vorbels.onAir(council), row);
  }

  async function goLive(): Promise<void> {
    const council = random.oneOf(COUNCILS);
    if (vorbels.onAir(council).action !== 'offline') return;
    if (random.chance(0.8)) {
      // Set before the call is made, since the program may ask something while it handles the
      // press, and asks looks at this.
      pressed = { at: now, on: program.line };
      await ask('broadcastPressed', {});
    }
    // Within five seconds, a broadcast of the meeting elsewhere would count as this one.
    await pass(10 * SECOND);
    // A number used before gives the meeting a second recording, if the council is the same too.
    const isAgain = meetings > 0 && random.chance(0.3);
    if (!isAgain) meetings += 1;
    const made = writeARecording(runFolder, now, {
      council,
      meetingId: isAgain ? random.between(1, meetings) : meetings,
      startedAtMs: now + VORBELS_IS_AHEAD_BY,
      lastStartedAtMs: now + VORBELS_IS_AHEAD_BY,
      state: 'live',
      stopPressedAtClock: 0,
      evidence: null,
    });
    const recording = newlyKnown(made, now);
    known.push(recording);
    log(`${recording.id} goes live`);
    hold(recording);
  }

  function carryOn(): void {
    // Takes the oldest recording whose broadcast is not over by its notes. Had its Stop been
    // answered ok, finding it here would itself be a broken promise.
    const lost = known.find((one) => !one.isRemoved && !asItStands(one).isOver);
    if (lost === undefined) return;
    if (lost.isEnded) broken(`a Stop answered ok is never carried on (${lost.id})`);
    log(`${lost.id} is carried on`);
    hold(lost);
  }

  // Ends it in one of several ways: stopped or lost, with or without a pause before, joined
  // already or not, and with the row at vorbels cleared or left standing.
  async function endTheBroadcast(recording: Known): Promise<void> {
    await pass(random.oneOf([5 * SECOND, MINUTE, HOUR]));
    const { id, notes, beganAt } = recording;
    recording.endedAt = now;
    if (random.chance(0.2)) {
      log(`${id} was paused meanwhile`);
      // The last start moves to a second before the end, by vorbels's clock, and the first stays.
      // Notes and row must get the same value, because recording and broadcast are matched by
      // equal starts.
      notes.lastStartedAtMs = now - SECOND + VORBELS_IS_AHEAD_BY;
      vorbels.onAir(notes.council).startedAtMs = notes.lastStartedAtMs;
      writeFileSync(join(recording.folder, NOTES_FILE_NAME), notesToJson(notes));
    }
    for (const part of notes.parts) part.sentToWowza = random.chance(0.5);
    const isStopped = random.chance(0.7);
    log(`${id} is ${isStopped ? 'stopped' : 'lost'}`);
    for (const { file } of notes.parts) {
      // The files were written at the real time, which has nothing to do with the simulated one.
      // utimes takes seconds, so the milliseconds are divided.
      utimesSync(join(recording.folder, file), now / SECOND, now / SECOND);
    }
    // Most recordings are joined before a run comes to them, as each join starts a program.
    if (random.chance(0.8)) copyFileSync(joinedFile, join(recording.folder, JOINED_FILE_NAME));
    if (isStopped) {
      const liveMilliseconds = now - beganAt;
      // A minute live gives 60,000 * 48 / 1024 = 2812.5, rounded to 2813 frames.
      const framesRecorded = Math.round((liveMilliseconds * 48) / 1024);
      const seen = { ...CLEAN, liveMilliseconds, framesRecorded };
      const evidence = random.chance(0.5) ? seen : null;
      Object.assign(notes, { state: 'stopped', stopPressedAtClock: now, evidence });
      writeFileSync(join(recording.folder, NOTES_FILE_NAME), notesToJson(notes));
      recording.isEnded = true;
    }
    // In the other cases the row goes on saying that the meeting is on the air, which the program
    // has to cope with.
    if (random.chance(isStopped ? 0.8 : 0.3)) {
      Object.assign(vorbels.onAir(notes.council), { action: 'offline', eventId: null });
      wowzaHas(notes.council, notes.meetingId, notes.lastStartedAtMs);
    }
    // Let go before the run is started, or the run would still find a broadcast going on.
    hold(null);
    program.host.run('broadcastingEnded');
  }

  function someoneCuts(): void {
    const [first, ...others] = vorbels.recordings;
    if (first === undefined) return;
    const [key, recording] = random.oneOf([first, ...others]);
    log(`someone cuts the recording of ${key}`);
    // Times that vorbels gives are by its own clock, three seconds ahead.
    recording.cutAtMs = now + VORBELS_IS_AHEAD_BY;
  }

  /** Somebody else of the council ends a broadcast, or begins one, or both. */
  function broadcastElsewhere(): void {
    const council = random.oneOf(COUNCILS);
    const onAir = vorbels.onAir(council);
    // The row is left alone while a Stop for vorbels is waiting, whichever council it is for, and
    // while this computer broadcasts for the council.
    const isBeingStopped = program.line.waiting?.what.includes(A_STOP) === true;
    if (isBeingStopped || beingBroadcast?.notes.council === council) return;
    const wasOnAir = onAir.action !== 'offline';
    if (wasOnAir) {
      log(`the broadcast at ${council} is ended elsewhere`);
      // Comes before the row is cleared, which would take away the meeting's number.
      wowzaHas(council, onAir.eventId, onAir.startedAtMs);
      Object.assign(onAir, { action: 'offline', eventId: null });
    }
    // A broadcast that was just ended is followed by another in two cases of five. If none was on
    // the air, one begins in any case.
    if (wasOnAir && random.chance(0.6)) return;
    const eventId = random.between(1, meetings + 1);
    meetings = Math.max(meetings, eventId);
    log(`${meetingKey(council, eventId)} is broadcast elsewhere`);
    // The one millisecond more keeps this start from equalling that of a recording made here at
    // the same moment, which would be taken for the same broadcast.
    const startedAtMs = now + VORBELS_IS_AHEAD_BY + 1;
    const row = { action: 'streaming', eventId, lastBroadcastEventId: eventId, startedAtMs };
    Object.assign(onAir, row);
  }

  // The officer.

  /** Gives whether the answer was yes, and came. */
  async function ask(call: RecordingCallName, asked: Record<string, unknown>): Promise<boolean> {
    log(`the officer: ${call} ${JSON.stringify(asked)}`);
    // The answer is null when none came. That counts as no, although the program may have done
    // what was asked.
    const answer = await program.ask(call, asked);
    if (answer !== null) log(`  is answered: ${answer.ok ? 'ok' : answer.message}`);
    await settle();
    return answer?.ok === true;
  }

  async function signIn(who: string | null): Promise<void> {
    log(`signed in: ${who}`);
    program.signIn(who);
    await settle();
  }

  async function finish(recording: Known): Promise<void> {
    const { action, startedAtMs } = vorbels.onAir(recording.notes.council);
    const isOnAir = startedAtMs === recording.notes.lastStartedAtMs && action !== 'offline';
    // The reason given fits what vorbels shows: a meeting still on the air is said to have ended,
    // and for any other one of the two remaining reasons is drawn.
    const because = isOnAir ? 'meetingEnded' : random.oneOf(['stopPressed', 'noLongerBroadcast']);
    if (await ask('finish', { recording: recording.id, because })) recording.isEnded = true;
  }

  async function chooseMeeting({ id: recording }: Known): Promise<void> {
    meetings += 1;
    const meeting = { meetingId: meetings, meetingTitle: null };
    await ask('chooseMeeting', { recording, by: BY, meeting, release: random.chance(0.5) });
  }

  async function setAside(recording: Known): Promise<void> {
    // Marked for as long as the question is open, so that the promises can tell this stretch from
    // the time before and after.
    recording.isBeingSetAside = true;
    const isHeard = await ask('setAside', { recording: recording.id, by: BY });
    recording.isBeingSetAside = false;
    // A process killed before it answered may already have written the notes, so they count as
    // well as the answer. Once true, it stays true.
    recording.isSetAside ||= isHeard || isSetAside(asItStands(recording).kept);
  }

  const release = ({ id: recording }: Known) => ask('release', { recording, by: BY });

  async function importAFile(): Promise<void> {
    const asked = { council: random.oneOf(COUNCILS), file: joinedFile };
    // Asks the program directly, as ask gives only yes or no and the new recording's id is needed
    // here.
    const answer = await program.ask('importRecording', asked);
    const id = answer?.ok === true ? (answer.imported?.recording ?? null) : null;
    if (id === null) return;
    const itsFolder = recordingFolder(runFolder, id);
    const notes = await readNotes(itsFolder);
    // From here on the import is held to the same promises as the recordings made here.
    if (notes !== null) known.push(newlyKnown({ id, folder: itsFolder, notes }, now));
  }

  /** Picks a recording: half the time the one that the program asks about at this moment. */
  function oneOfThem(): Known | null {
    const there = known.filter(({ isRemoved }) => !isRemoved);
    const about = program.line.waiting?.about ?? null;
    // Presses that meet a request about the same recording are where orders matter most, so these
    // are sought out. The other half of the picks may still land on it by chance.
    const inHand = there.find((recording) => asItStands(recording).key === about);
    if (inHand !== undefined && random.chance(0.5)) return inHand;
    // With no recording left the index finds nothing, and the result is null.
    return there[random.between(0, there.length)] ?? null;
  }

  // Setting aside is drawn less often than the rest, as it brings a recording to its end and
  // leaves less to happen to it.
  async function pressSomething(recording: Known): Promise<void> {
    await random.oneOf<() => Promise<unknown>>([
      () => finish(recording),
      () => chooseMeeting(recording),
      () => {
        const council = random.oneOf(COUNCILS);
        return ask('chooseCouncil', { recording: recording.id, by: BY, council });
      },
      () => release(recording),
      async () => random.chance(0.3) && setAside(recording),
    ])();
  }

  async function somethingHappens(): Promise<void> {
    const recording = oneOfThem();
    // Entries that stand here more than once are picked more often. Without a recording the
    // presses do nothing, and the step is only a settle.
    await random.oneOf<() => unknown>([
      () => (beingBroadcast === null ? goLive() : endTheBroadcast(beingBroadcast)),
      () => (beingBroadcast === null ? goLive() : endTheBroadcast(beingBroadcast)),
      () => (beingBroadcast === null ? carryOn() : endTheBroadcast(beingBroadcast)),
      broadcastElsewhere,
      someoneCuts,
      () => signIn(random.oneOf([null, ...PEOPLE])),
      () => signIn(random.oneOf(PEOPLE)),
      () => recording && pressSomething(recording),
      () => recording && pressSomething(recording),
      () => recording && pressSomething(recording),
      () => recording && pressSomething(recording),
      importAFile,
      () => ask('recordings', {}),
      () => ask('sendTheLog', {}),
      () => program.killAfter(random.between(1, 30)),
      () => {
        log('the process is killed, and started again');
        program.startAgain();
      },
      quitTheApp,
      () => {
        log('the computer wakes');
        program.host.cut(false);
        program.host.run('theComputerWoke');
      },
    ])();
    await settle();
  }

  async function quitTheApp(): Promise<void> {
    log('the app quits');
    program.host.cut(true);
    await settle();
    // What is still waiting when the app quits gets its fate first, good or bad, until nothing
    // waits any more.
    while (program.line.waiting !== null) await theRequestFares(false);
    if (random.chance(0.5)) await program.host.quitGivenUp();
    else program.startTheAppAgain();
  }

  // The whole of it.

  async function theRequestFares(isWell: boolean): Promise<void> {
    const { waiting } = program.line;
    if (waiting === null) return;
    // A request is answered if it is to go well, and otherwise in three cases of four. A curse on
    // its recording overrides both, so that even the good times at the end keep failing for that
    // one.
    const byChance = isWell || random.chance(0.75) ? 'answered' : random.oneOf(BAD_FATES);
    const fate = curse !== null && waiting.about === curse.key ? curse.fate : byChance;
    if (fate !== 'answered') log(`    ${fate}`);
    // A silent server costs a minute of the clock before the request is over.
    if (fate === 'silence') now += MINUTE;
    waiting.fares(fate);
    await settle();
  }

  /** Lets the program run until it has nothing more to ask. */
  async function letItRun(): Promise<void> {
    for (let requests = 0; program.line.waiting !== null; requests += 1) {
      // A program that asks again at once after each answer would otherwise keep this loop going
      // for ever.
      if (requests > REQUESTS_OF_A_RUN_AT_MOST) broken('no run goes on for ever');
      await theRequestFares(true);
    }
  }

  async function everythingWorksAgain(): Promise<void> {
    log('everything works again');
    // Comes first, so that a kill ordered earlier cannot strike while the life is brought to its
    // end.
    program.killAfter(Infinity);
    if (beingBroadcast !== null) await endTheBroadcast(beingBroadcast);
    await settle();
    // Four minutes, twice what a press holds for, so that no earlier press still holds the program
    // back.
    await pass(2 * A_PRESS_HOLDS_FOR);
    const [first, ...others] = known;
    if (first === undefined || random.chance(0.7)) return;
    const { key } = asItStands(random.oneOf([first, ...others]));
    // In three lives of ten, one meeting goes on failing. The others must come to their end in
    // spite of it.
    curse = { key, fate: random.oneOf(BAD_FATES) };
    log(`but for ${key}: ${curse.fate}`);
  }

  // Signs in for one council after the other and lets the program finish its asking each time, so
  // both get their turn in a round.
  async function someoneOfEachCouncilSignsIn(): Promise<void> {
    for (const [council, who] of [
      ['northby', PEOPLE[0]],
      ['southby', PEOPLE[2]],
    ] as const) {
      const onAir = vorbels.onAir(council);
      const isOurs = known.some(({ notes }) => notes.lastStartedAtMs === onAir.startedAtMs);
      // Nobody here would ever end a broadcast from elsewhere, so it is taken off the air. One of
      // ours is left as it is, for the program to end.
      if (!isOurs) Object.assign(onAir, { action: 'offline', eventId: null });
      await signIn(who);
      await letItRun();
    }
  }

  // Also checks a promise on the way: a recording whose setting aside was heard must still be set
  // aside whenever this looks.
  function isAtAnEnd(recording: Known): boolean {
    if (recording.isRemoved) return true;
    const { kept } = asItStands(recording);
    if (recording.isSetAside && !isSetAside(kept)) broken(`${recording.id} stays off the list`);
    return isAtItsEnd(kept) || isNotNeeded(kept) || isSetAside(kept);
  }

  async function everyRecordingComesToItsEnd(): Promise<void> {
    for (let round = 0; round < ROUNDS_TO_THE_END_AT_MOST; round += 1) {
      await someoneOfEachCouncilSignsIn();
      const left = known.filter((recording) => !isAtAnEnd(recording));
      // True as well when nothing is left. Otherwise only recordings of the cursed meeting may
      // remain.
      if (left.every((recording) => asItStands(recording).key === curse?.key)) return;
      for (const recording of left) {
        const { kept, meeting } = asItStands(recording);
        // Does what only an officer can: gives a meeting to a recording without one, where the
        // number is 0, and decides about one that is held, mostly by releasing it.
        if (meeting === 0) await chooseMeeting(recording);
        else if (isHeld(kept)) await (random.chance(0.8) ? release : setAside)(recording);
        await letItRun();
      }
      // Short waits first, for what is tried again soon, then long ones, so that eighty rounds
      // reach over many days.
      await pass(round < 10 ? 15 * MINUTE : 6 * HOUR);
      await letItRun();
    }
    broken('every recording comes to its end');
  }

  // Takes the program at its word: what it calls sent must have arrived, and what was ended here
  // must be off the air. Then a month passes, to see what is cleared away.
  async function allIsAsItWasSaid(): Promise<void> {
    for (const recording of known) {
      if (recording.isRemoved || !isSent(asItStands(recording).kept)) continue;
      const { id } = recording;
      if (!promises.hasArrived(recording)) broken(`what is said to be sent has arrived (${id})`);
    }
    for (const { id, notes, isEnded, isRemoved } of known) {
      const { action, startedAtMs } = vorbels.onAir(notes.council);
      // Equal starts are needed, as the council may by now be on the air with another broadcast.
      const isOnAir = action !== 'offline' && startedAtMs === notes.lastStartedAtMs;
      if (isEnded && isOnAir && !isRemoved)
        broken(`no meeting that was ended here stays on the air (${id})`);
    }
    // One day more than the thirty for which a sent recording is kept.
    await pass(31 * DAY);
    await letItRun();
    await someoneOfEachCouncilSignsIn();
    for (const recording of known) {
      if (recording.isRemoved || !isAtAnEnd(recording)) continue;
      const { kept } = asItStands(recording);
      // Still there by right are those sent less than thirty days ago, such as one sent only
      // during this month, and those refused and not set aside. Any other that is at an end should
      // be gone.
      const isSentSince = isSent(kept) && now - kept.sentAtClock < 30 * DAY;
      const isKept = isSentSince || (isRefused(kept) && !isSetAside(kept));
      if (!isKept) broken(`what the archive has goes after thirty days (${recording.id})`);
    }
  }

  await settle();
  for (let steps = random.between(20, 160); steps > 0; steps -= 1) {
    const isWaiting = program.line.waiting !== null;
    // While a request waits, something else happens in 15 steps of 100, which puts it in the
    // middle of that request. With nothing waiting it is 60 of 100, and in the rest time passes,
    // now and then a whole month.
    if (random.chance(isWaiting ? 0.15 : 0.6)) await somethingHappens();
    else if (isWaiting) await theRequestFares(false);
    else if (random.chance(0.02)) await pass(31 * DAY);
    else await pass(random.oneOf([30 * SECOND, MINUTE, 10 * MINUTE, 10 * MINUTE, HOUR, DAY]));
  }
  // The order matters: recordings can be asked to reach their end only once the troubles are over,
  // and the last check relies on their having got there.
  await everythingWorksAgain();
  await everyRecordingComesToItsEnd();
  await allIsAsItWasSaid();
}
