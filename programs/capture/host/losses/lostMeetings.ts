/**
 * Carries a meeting on whose capture was lost: killed, quit, asleep or gone down with the computer.
 * `resume` records the room again at once and sends nothing. The meeting goes live again when
 * vorbels still has it, or, where the computer cannot show that it stayed up and awake, only on the
 * officer's own answer.
 */
import { messageOf } from '../../../shared/errors.ts';
import type { CaptureAnswer, PublishTo } from '../../../../protocol/captureProtocol.ts';
import {
  askForAnAnswer,
  notePowerEventsTakenIn,
  noteTheAnswer,
} from '../../../recordings/noteOperations.ts';
import { countThePart } from '../../../recordings/partContents.ts';
import { isOver } from '../../../recordings/recordingIsOver.ts';
import {
  MADE_WITHOUT_ONDRAVAL,
  readNotes,
  type NotesOfARecording,
} from '../../../recordings/recordingNotes.ts';
import { recordingFolder } from '../../../recordings/recordingsFolder.ts';
import { lastSoundAt, whenThePartsWereWritten } from '../../../recordings/recordingTimes.ts';
import {
  MESSAGE_ANSWER_WANTED,
  MESSAGE_NOT_CARRIED_ON_NOW,
  MESSAGE_NOT_PREPARED,
  MESSAGE_STOPPED_BEFORE_IT_BEGAN,
  MESSAGE_WRITER_STILL_RUNNING,
  refuse,
  TAKEN,
} from '../answers.ts';
import type { StartDecision } from '../broadcast/broadcastInputs.ts';
import { hearUntil } from '../broadcast/connectionAsTold.ts';
import type { HostBroadcast } from '../broadcast/hostBroadcast.ts';
import { fallAsleep, lostRecently } from '../broadcast/lastSleep.ts';
import {
  keepTheRecording,
  recordingWith,
  recordTheRoom,
  writeTheNotes,
  type PartLength,
  type RecordingUnderWay,
} from '../broadcast/recordingUnderWay.ts';
import {
  MESSAGE_NOT_CARRIED_ON,
  readTheConnectRequest,
  readTheResumeRequest,
  type WhereToSend,
} from '../callReaders.ts';
import { endBecause, noteAStopWhileChoosing } from '../course/ending.ts';
import {
  begun,
  chooseTheSourceOrSayWhy,
  inItsTurn,
  newMeetingsBroadcast,
  newRecordingOnly,
  prepareTheCore,
} from '../course/starting.ts';
import { beLive } from '../course/takingLive.ts';
import type { Host } from '../host.ts';
import { timeInWords } from './clocks.ts';
import { lastWokeInWords } from './lastWake.ts';
import { vouchForTheMeeting } from './sleeps.ts';
import { whyAnAnswerIsWanted, type ComputerShows } from './stayedAwake.ts';
import { askVorbelsWhenTheBroadcastStarted } from '../onAir/startAtVorbels.ts';
import { decideAtTheStart } from '../sound/inputs.ts';
import { keepReplacingTheRoom } from '../sound/replacingTheRoom.ts';
import { sendsToWowza } from '../status.ts';

/** What a resume reads before it decides. Nothing is written until all of it is read. */
type Found = {
  readonly recording: RecordingUnderWay;
  /**
   * A part that could not be counted is left out, so this can be shorter than the list in the
   * notes.
   */
  readonly earlierParts: readonly PartLength[];
  readonly shows: ComputerShows;
  /**
   * This may be a refusal. It is carried along and acted on only after the notes in hand have
   * taken in the question and the power events.
   */
  readonly decision: StartDecision;
  readonly stoppedAtClock: number;
  readonly lostAtClock: number;
};

/**
 * The work has two halves. findTheRecording does the reading and waiting and gives back either a
 * refusal or what it found; the rest questions the meeting if need be, prepares the sound and
 * begins recording. Neither half sends anything: that is left to connect and
 * carryOnAfterTheQuestion.
 */
export async function resume(
  host: Host,
  givenId: string,
  vorbelsAddress: string,
): Promise<CaptureAnswer> {
  const request = readTheResumeRequest(givenId, vorbelsAddress);
  if ('refusal' in request) return refused(host, request.why, request.refusal);
  const id = request.recording;
  let found: Found | CaptureAnswer;
  try {
    found = await inItsTurn(host, () => findTheRecording(host, id));
  } catch (error) {
    return refused(host, `${id} could not be read: ${messageOf(error)}`, MESSAGE_NOT_CARRIED_ON);
  }
  // Only an answer has an ok field, which tells a refusal from a recording that was found.
  if ('ok' in found) return found;

  // From here to the end nothing is awaited, so no other call can come between the checks below
  // and the start of the recording. An await added here would let a Stop slip in after the test
  // for it.
  const { recording, shows, decision } = found;
  const { notes } = recording;
  const isTheRoomOnly = notes.made === MADE_WITHOUT_ONDRAVAL;
  if (!isTheRoomOnly) askIfTheMeetingMayHaveEnded(host, found);
  // Any power event that was new has led to a question by now, so all of them are taken in.
  if (shows.powerEvents !== 'cannotTell') {
    notePowerEventsTakenIn(notes, shows.powerEvents.highest);
  }
  if ('refusal' in decision) return refused(host, decision.why, decision.refusal);
  // This has to come before the core is prepared, so that a meeting stopped in the meantime starts
  // no new part.
  if (host.stopWhileChoosing !== null) {
    return refused(host, 'it was stopped before it began', MESSAGE_STOPPED_BEFORE_IT_BEGAN);
  }
  // The publish address starts as null, because a resumed meeting gets one only when connect or
  // the officer's answer brings it.
  const broadcast = isTheRoomOnly
    ? newRecordingOnly(notes.council, decision.inputs)
    : newMeetingsBroadcast(
        host,
        'resuming',
        { ...notes, vorbelsAddress, publishAddressGiven: null },
        decision.inputs,
      );
  // Numbering goes on after the parts in the notes: with one part there the next is part 2, so no
  // earlier sound is written over.
  const settings = {
    source: decision.source,
    recordingFolder: recording.folder,
    firstPartNumber: notes.parts.length + 1,
  };
  if (!prepareTheCore(host, broadcast, settings)) {
    return refused(host, 'the sound could not be got ready', MESSAGE_NOT_PREPARED);
  }
  // The recording is tied to the broadcast before either branch below runs, as both write the
  // notes by way of the broadcast.
  keepTheRecording(host.parts, broadcast, recording, {
    earlierParts: found.earlierParts,
    stoppedAtClock: found.stoppedAtClock,
  });
  if (isTheRoomOnly) goOnRecordingTheRoomOnly(host, broadcast);
  else recordTheMeetingAgain(host, broadcast, found);
  return begun(host, broadcast);
}

/**
 * The checks that can refuse come first, before the slower counting of parts and choosing of a
 * source.
 */
async function findTheRecording(host: Host, id: string): Promise<Found | CaptureAnswer> {
  const folder = recordingFolder(host.parts.runFolder, id);
  const notes = await readNotes(folder);
  if (notes === null) {
    return refused(host, `${id} has no notes that can be read`, MESSAGE_NOT_CARRIED_ON);
  }
  if (await isOver(folder, notes)) {
    const why = `${id} is over: Stop was pressed, or the app has decided its meeting will not be carried on`;
    return refused(host, why, MESSAGE_NOT_CARRIED_ON);
  }
  // The processes behind all the parts are checked and not just the last one, since a meeting may
  // have been carried on several times. Two writers in one folder would clash.
  const writers = notes.parts.map((part) => part.beganBy.process);
  if (host.parts.writerMayStillBeRunning(writers, id)) {
    const why = `a capture process that wrote ${id} may still be running`;
    return refused(host, why, MESSAGE_WRITER_STILL_RUNNING);
  }
  const recording = recordingWith(host.parts, id, notes);
  // This is set only once the refusals above are past, so a recording turned down there is not
  // left on the host.
  host.takenUp = recording;
  const earlierParts = await lengthsOfTheParts(host, folder, notes);
  // The two do not depend on each other, and reading the last wake may take seconds, so they run
  // together.
  const [shows, choice] = await Promise.all([
    whatTheComputerShows(host, notes.powerEventsTakenIn),
    chooseTheSourceOrSayWhy(host),
  ]);
  const decision = await decideAtTheStart(host, choice, true);
  const stoppedAtClock = lastSoundAt(notes, await whenThePartsWereWritten(folder, notes));
  // This comes after the source is chosen, so that a Stop pressed during the choice is noted. The
  // resume then refuses to begin.
  await noteAStopWhileChoosing(host);
  // The time of the loss is worked out before the resume puts any new question in the notes, and
  // before a write renews the time the capture last ran. Later, both of its sources could have
  // changed.
  const lostAtClock = lostSince(notes);
  return { recording, earlierParts, shows, decision, stoppedAtClock, lostAtClock };
}

/** After a long sleep the capture runs on, but records nothing until its question is answered. */
function lostSince({ answerWanted, lastRanAtClock, parts }: NotesOfARecording): number {
  if (answerWanted?.because !== 'slept') return lastRanAtClock;
  const { lostAtClock, backAtClock } = answerWanted;
  // With no parts the time falls back to 0, which counts as not recorded since the return.
  const recordedSince = (parts.at(-1)?.beganAtClock ?? 0) >= backAtClock;
  // Say a sleep ran from minute 0 to minute 15 and the capture ran on to minute 20 without
  // recording: the loss began at minute 0. If a part began at or after minute 15, or the sleep was
  // a short one, it began at minute 20, when the capture last ran.
  return recordedSince || lostRecently(lostAtClock, backAtClock) ? lastRanAtClock : lostAtClock;
}

async function whatTheComputerShows(host: Host, takenIn: number): Promise<ComputerShows> {
  const { parts } = host;
  const [powerEvents, lastWoke] = await Promise.all([
    parts.powerEventsAfter(takenIn),
    parts.lastWokeAtClock(),
  ]);
  // The clocks are read once both answers are in, so the time spent waiting for them counts as
  // part of the gap.
  return {
    nowClock: parts.notesClocks.clockMilliseconds(),
    sinceBootMilliseconds: parts.notesClocks.sinceBootMilliseconds(),
    powerEvents,
    lastWoke,
  };
}

/** A part that cannot be counted holds no meeting up. */
async function lengthsOfTheParts(
  host: Host,
  folder: string,
  notes: NotesOfARecording,
): Promise<PartLength[]> {
  const lengths: PartLength[] = [];
  let failureSaid = false;
  for (const { file: fileName } of notes.parts) {
    try {
      lengths.push({ fileName, frames: (await countThePart(folder, fileName)).frames });
    } catch (error) {
      // Only the first failure is logged, so a folder full of unreadable parts gives one line. The
      // loop goes on, and the parts that can be counted still add to the length.
      if (!failureSaid) {
        host.parts.log(
          `${fileName} could not be counted for the recording's length, and counts as none: ${messageOf(error)}`,
        );
      }
      failureSaid = true;
    }
  }
  return lengths;
}

/**
 * Called before the notes are written: each write renews the time when the capture last ran, and
 * with it a restart of the computer could no longer be seen.
 */
function askIfTheMeetingMayHaveEnded(host: Host, { recording, shows }: Found): void {
  const { notes } = recording;
  const { log } = host.parts;
  const reason = whyAnAnswerIsWanted(notes, shows);
  log(
    `the capture last ran at ${timeInWords(notes.lastRanAtClock)}; the system says ${lastWokeInWords(shows.lastWoke)}`,
  );
  // A reason found now comes before a question already in the notes. An older question with no new
  // reason is left as it stands, and the meeting goes unasked only when there is neither.
  if (reason !== null) {
    const asked = askForAnAnswer(notes, reason.because, reason.lostAtClock, shows.nowClock);
    log(`${reason.inWords}: nothing is sent until someone answers (${asked.because})`);
  } else if (notes.answerWanted !== null) {
    log(
      `the question asked before is still waiting (${notes.answerWanted.because}): nothing is sent until someone answers`,
    );
  } else {
    log(
      'the computer stayed up and awake since the capture last ran: the meeting may be carried on without asking',
    );
  }
}

function recordTheMeetingAgain(host: Host, broadcast: HostBroadcast, found: Found): void {
  const { recording, shows, lostAtClock } = found;
  const { notes } = recording;
  const { log } = host.parts;
  if (notes.pausedAtClock !== null) {
    log(
      `the notes say this device's pause began at ${timeInWords(notes.pausedAtClock)}: the meeting is carried on paused, with silence in place of the room`,
    );
  }
  if (notes.adjournmentSound) {
    log('the notes say the adjournment sound was on: it goes on in place of the room');
  }
  // The replacement is set up before recordTheRoom below, so that a paused or adjourned room is
  // not heard even in the first frame.
  keepReplacingTheRoom(host, broadcast, notes);
  const backAtClock = shows.nowClock;
  // The whole gap is entered as a sleep that is already over, whatever the cause of the loss, so
  // the rest of the code meets one kind of gap.
  fallAsleep(broadcast.sleep, { state: 'back', lostAtClock, backAtClock, wakingOwed: false });
  // Listeners count as having heard the meeting up to the loss and not up to this resume, so the
  // silence told later includes the time the capture was gone.
  hearUntil(broadcast.connection, lostAtClock);
  void writeTheNotes(broadcast);
  const carryingOn = `carrying on ${notes.council} meeting ${notes.meetingId}`;
  // Without a question the room is recorded however long the loss was. With one it depends on the
  // gap: 599999 ms is recorded at once, and 600000 ms waits for the answer.
  if (notes.answerWanted === null || lostRecently(lostAtClock, backAtClock)) {
    recordTheRoom(host.core, broadcast, backAtClock);
    log(`${carryingOn}: recording the room, not yet sending it`);
  } else {
    log(
      `${carryingOn}: lost ten minutes or more ago, so nothing is recorded until someone answers`,
    );
  }
  // The window is brought up because a waiting question needs a person, and nobody may be looking
  // at the app.
  if (notes.answerWanted !== null) host.parts.showTheWindow();
}

function goOnRecordingTheRoomOnly(host: Host, broadcast: HostBroadcast): void {
  void writeTheNotes(broadcast);
  recordTheRoom(host.core, broadcast, host.parts.wallClockMilliseconds());
  host.parts.log(
    `carrying on recording the room only for ${broadcast.meeting.council}: recorded with Ondraval not answering, so nothing is asked and nothing is sent`,
  );
}

/** Called when vorbels still has the meeting. */
export async function connect(
  host: Host,
  broadcast: HostBroadcast,
  to: PublishTo,
): Promise<CaptureAnswer> {
  // The question is checked before the address is read, so the word of the screens cannot take the
  // place of the officer's answer, however good the address.
  const question = broadcast.recording?.notes.answerWanted ?? null;
  if (question !== null) {
    const why = `asked to connect while a question waits (${question.because}): refused, as only the officer's answer may carry this meeting on`;
    return refuse(host.parts.log, why, MESSAGE_ANSWER_WANTED);
  }
  const whereToSend = readTheConnectRequest(to);
  if ('refusal' in whereToSend) {
    const why = `asked to connect, and refused: ${whereToSend.why}`;
    return refuse(host.parts.log, why, whereToSend.refusal);
  }
  return carryOn(host, broadcast, whereToSend, 'vorbels still has the meeting');
}

export async function carryOnAfterTheQuestion(
  host: Host,
  broadcast: HostBroadcast,
  to: PublishTo,
): Promise<CaptureAnswer> {
  const { log } = host.parts;
  const notes = broadcast.recording?.notes;
  // A second press, or one that comes late, lands here. It counts as taken, so the officer sees no
  // error for a meeting that needs no answer.
  if (!notes?.answerWanted) {
    log("the officer's Carry on broadcasting came with no question waiting: nothing done");
    return TAKEN;
  }
  // The address is read first: an answer that leads nowhere must leave the question as it is.
  const whereToSend = readTheConnectRequest(to);
  if ('refusal' in whereToSend) {
    const why = `the officer's Carry on broadcasting could not be acted on: ${whereToSend.why}; the question still waits`;
    return refuse(log, why, whereToSend.refusal);
  }
  log(`the officer answers Carry on broadcasting to the question (${notes.answerWanted.because})`);
  // The answer is noted before carryOn, which writes the notes, so the written notes no longer
  // hold the question.
  noteTheAnswer(notes);
  return carryOn(host, broadcast, whereToSend, 'the officer says the meeting is still going on');
}

/** The question stays, as the meeting must not go on air by itself. */
export function stillGoingOn(
  host: Host,
  broadcast: HostBroadcast,
  isEnding: boolean,
): CaptureAnswer {
  host.parts.log(
    "the officer says the meeting is still going on, and it can't go on air now: everything recorded is the meeting's",
  );
  vouchForTheMeeting(broadcast);
  // When a Stop is to follow, no new recording is begun: the officer's word then covers only what
  // is already there.
  if (!isEnding) recordTheRoom(host.core, broadcast, host.parts.wallClockMilliseconds());
  void writeTheNotes(broadcast);
  return TAKEN;
}

/**
 * Both ways back on air end here. Everything up to connectTo runs without a wait, so the meeting
 * is recorded, confirmed and live before any other call can be handled.
 */
async function carryOn(
  host: Host,
  broadcast: HostBroadcast,
  { address, credential }: WhereToSend,
  reason: string,
): Promise<CaptureAnswer> {
  const { log } = host.parts;
  // A meeting lost for ten minutes or more has recorded nothing yet, so its recording begins here.
  // Whether that worked is read from the broadcast, and a failure stops the meeting before
  // anything is confirmed or sent.
  recordTheRoom(host.core, broadcast, host.parts.wallClockMilliseconds());
  if (!broadcast.recordingTheRoom) {
    const why = 'the room could not be recorded, so the meeting is not carried on from here';
    return refuse(log, why, MESSAGE_NOT_CARRIED_ON_NOW);
  }
  log(`${reason}: everything recorded is the meeting's, and connecting`);
  vouchForTheMeeting(broadcast);
  void writeTheNotes(broadcast);
  beLive(host, broadcast);
  // An earlier capture may have been lost before it learnt of the start.
  askVorbelsWhenTheBroadcastStarted(broadcast);

  const connected = await host.core.connectTo(address, credential);
  // While the connection was being made, the meeting may have ended or another may have taken its
  // place. Neither message below would then fit, so the call simply counts as taken.
  const isStillUnderWay = host.broadcast === broadcast && broadcast.ending.because === null;
  // beLive had moved the phase on, so finding it at resuming again means that it was put back
  // during the wait. This is tested before the failed connection, so that the officer hears of the
  // question and not of the link.
  if (isStillUnderWay && broadcast.phase === 'resuming') {
    log('a sleep was found while connecting: nothing is sent until someone answers');
    await host.core.stopSending();
    return { ok: false, message: MESSAGE_ANSWER_WANTED };
  }
  if (isStillUnderWay && !connected) {
    const why = 'the connection could not be begun, for the reason in the lines above';
    return refuse(log, why, MESSAGE_NOT_CARRIED_ON_NOW);
  }
  return TAKEN;
}

/**
 * The notes stay live, with any question in them: until the screens have finished the recording, a
 * reloaded page leads back to the question and not to a meeting carried on without asking.
 */
export function giveUp(host: Host, broadcast: HostBroadcast): CaptureAnswer {
  host.parts.log(
    'the meeting is over, the screens say: what was recorded since the loss is dropped',
  );
  endBecause(host, broadcast, 'notCarriedOn');
  return TAKEN;
}

/** Why a recording cannot be let go, as the end of a log line; empty when it can. */
export function whyItIsNotLetGo(host: Host): string {
  // A host with no broadcast, or a broadcast with no recording, gets this same answer, so the call
  // may come at any time.
  if (!host.broadcast?.recording?.notes.answerWanted) return ', with no question waiting';
  return sendsToWowza(host.core.status().link) ? ', sending to Wowza' : '';
}

/** Every part is kept: one may hold the only recording of that stretch of the meeting. */
export function letTheRecordingGo(host: Host, broadcast: HostBroadcast): CaptureAnswer {
  // The caller gets the same answer whether or not the recording is let go, and only the log tells
  // the two apart.
  const why = whyItIsNotLetGo(host);
  if (why !== '') {
    host.parts.log(`asked to let the recording go while ${broadcast.phase}${why}: nothing done`);
    return TAKEN;
  }
  host.parts.log(
    "the question has waited twelve hours with nothing recorded, the main process says: the recording is let go as a lost capture's is, every part kept and none confirmed, the notes left live with the question in them",
  );
  endBecause(host, broadcast, 'questionLeftTwelveHours');
  return TAKEN;
}

/**
 * Used by resume and findTheRecording, so that their refusals open with the same words in the log,
 * while the caller gets only the message.
 */
function refused(host: Host, why: string, message: string): CaptureAnswer {
  return refuse(host.parts.log, `asked to carry a meeting on, and refused: ${why}`, message);
}
