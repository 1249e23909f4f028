/** The two starts from nothing: a meeting's broadcast made ready, and the room recorded alone. */
import type { VorbelsWatch } from '../../onAir/vorbelsWatch.ts';
import { messageOf } from '../../../shared/errors.ts';
import {
  isACouncilName,
  type BroadcastToPrepare,
  type CaptureAnswer,
} from '../../../../protocol/captureProtocol.ts';
import { SAMPLE_RATE } from '../../../shared/sound/soundFormat.ts';
import type { BroadcastCoreSettings } from '../../core/broadcastCoreParts.ts';
import { newRecordingNotes } from '../../../recordings/noteOperations.ts';
import { MADE_WITHOUT_ONDRAVAL, NO_MEETING } from '../../../recordings/recordingNotes.ts';
import {
  STAMPS_TRIED_AT_MOST,
  makeAFolderWithoutAMeeting,
  recordingFolder,
} from '../../../recordings/recordingsFolder.ts';
import { DEFAULT_ACKNOWLEDGEMENT_WINDOW_BYTES } from '../../rtmp/publisherOptions.ts';
import {
  MESSAGE_NOT_A_COUNCIL,
  MESSAGE_NOT_PREPARED,
  MESSAGE_STOPPED_BEFORE_IT_BEGAN,
  refuse,
  TAKEN,
} from '../answers.ts';
import type { BroadcastInputs } from '../broadcast/broadcastInputs.ts';
import {
  newBroadcast,
  type HostBroadcast,
  type MeetingUnderWay,
} from '../broadcast/hostBroadcast.ts';
import {
  keepTheRecording,
  recordingWith,
  recordTheRoom,
  writeTheNotes,
} from '../broadcast/recordingUnderWay.ts';
import { readTheRequest } from '../callReaders.ts';
import type { SourceChoice } from '../captureHostParts.ts';
import type { Host } from '../host.ts';
import { power } from '../losses/sleeps.ts';
import { vorbelsListenerOf } from '../onAir/vorbelsListener.ts';
import { decideAtTheStart } from '../sound/inputs.ts';
import { readTheFreeBytes, workOutTheWarnings } from '../sound/soundAndWarnings.ts';
import { tellTheScreens } from '../status.ts';

/** For a recording of the room alone, which no server knows of. */
const A_WATCH_THAT_ASKS_NOTHING: VorbelsWatch = {
  // Every broadcast carries a watch, so shared steps such as prepareTheCore can call it without
  // asking which kind of broadcast they have.
  watchTheControlRow() {},
  watchTheStream() {},
  askForTheControlRowOnce() {},
  askWhenTheBroadcastStarted() {},
  stopWatching() {},
  shutDown() {},
  rowQuestionsAsked: () => 0,
};

/**
 * A request that cannot be read is refused before any source is chosen. The answer comes as soon
 * as the core is prepared and does not wait for Wowza to accept; going live is a separate, later
 * call that checks for that.
 */
export async function prepare(host: Host, asked: BroadcastToPrepare): Promise<CaptureAnswer> {
  const { log } = host.parts;
  const request = readTheRequest(asked);
  if ('refusal' in request) {
    return refuse(
      log,
      `asked to prepare a broadcast, and refused: ${request.why}`,
      request.refusal,
    );
  }
  const decision = await inItsTurn(host, async () =>
    decideAtTheStart(host, await chooseTheSourceOrSayWhy(host), false),
  );
  if ('refusal' in decision) {
    const why = `nothing to read, so the broadcast is refused: ${decision.why}`;
    return refuse(log, why, decision.refusal);
  }
  // inItsTurn clears this when a choice begins and leaves it alone when the choice ends, so a Stop
  // that came during the wait can still be read here. From this check until prepareTheCore has set
  // host.broadcast nothing is awaited, so no other call can come in between.
  if (host.stopWhileChoosing !== null) {
    const why = 'the broadcast was stopped before it began: nothing was started';
    return refuse(log, why, MESSAGE_STOPPED_BEFORE_IT_BEGAN);
  }
  const { meeting, address, credential } = request;
  // The publish address is kept with the meeting as it was given, while the core gets the address
  // that readTheRequest returned.
  const given = { ...meeting, publishAddressGiven: asked.publishAddress };
  const broadcast = newMeetingsBroadcast(host, 'prepared', given, decision.inputs);
  const settings = { source: decision.source, address, credential };
  if (!prepareTheCore(host, broadcast, settings))
    return { ok: false, message: MESSAGE_NOT_PREPARED };
  log(`prepared ${meeting.council} meeting ${meeting.meetingId}, connecting and sending silence`);
  return begun(host, broadcast);
}

/**
 * Unlike a meeting, this has no later step of going live: the folder is made first, the core is
 * told of it while preparing, and recording begins before the answer is given.
 */
export async function recordOnly(host: Host, council: string): Promise<CaptureAnswer> {
  const { log } = host.parts;
  if (!isACouncilName(council)) {
    const why = "asked to record the room only, for no council's name: refused";
    return refuse(log, why, MESSAGE_NOT_A_COUNCIL);
  }
  // The folder is made within the turn because that waits too: a Stop that comes meanwhile is
  // still remembered, and other starts are still refused. When there is nothing to read, no folder
  // is made.
  const { decision, id } = await inItsTurn(host, async () => {
    const decision = await decideAtTheStart(host, await chooseTheSourceOrSayWhy(host), false);
    const id = 'refusal' in decision ? null : await aFolderOfItsOwn(host, council);
    return { decision, id };
  });
  if ('refusal' in decision) {
    const why = `nothing to read, so recording the room only is refused: ${decision.why}`;
    return refuse(log, why, decision.refusal);
  }
  if (host.stopWhileChoosing !== null) {
    const why = 'recording the room only was stopped before it began: nothing was started';
    return refuse(log, why, MESSAGE_STOPPED_BEFORE_IT_BEGAN);
  }
  // aFolderOfItsOwn has already logged the reason, so this refusal adds no line of its own.
  if (id === null) return { ok: false, message: MESSAGE_NOT_PREPARED };

  const folder = recordingFolder(host.parts.runFolder, id);
  const broadcast = newRecordingOnly(council, decision.inputs);
  const settings = { source: decision.source, recordingFolder: folder, firstPartNumber: 1 };
  if (!prepareTheCore(host, broadcast, settings))
    return { ok: false, message: MESSAGE_NOT_PREPARED };
  // No silence is sent ahead of this recording, so the silence before it is 0; a meeting's notes
  // take that figure from what goLiveBecause was given.
  const notes = newRecordingNotes(
    {
      council,
      meetingId: NO_MEETING,
      meetingTitle: null,
      sampleRate: SAMPLE_RATE,
      silenceBeforeMilliseconds: 0,
      made: MADE_WITHOUT_ONDRAVAL,
    },
    host.parts.notesClocks,
    host.powerEventsKnown,
  );
  // The recording has to be attached first, as the two calls below are handed the broadcast and
  // not the recording.
  keepTheRecording(host.parts, broadcast, recordingWith(host.parts, id, notes));
  // The notes are on their way to the disk before the first part begins.
  void writeTheNotes(broadcast);
  recordTheRoom(host.core, broadcast, 0);
  log(
    `recording the room only, for ${council}: Ondraval is not answering, and nothing is sent anywhere`,
  );
  return begun(host, broadcast);
}

/**
 * While one start chooses what to read, every other start is refused, a Stop is remembered for it,
 * and power events wait for the broadcast that it makes.
 */
export async function inItsTurn<Chosen>(
  host: Host,
  choose: () => Promise<Chosen>,
): Promise<Chosen> {
  // Both are set before choose is called, so nothing it waits for can let a second start in.
  // Clearing the Stop here keeps one that was meant for an earlier start from ending this one.
  host.choosingTheSource = true;
  host.stopWhileChoosing = null;
  try {
    // The await holds back the finally block until choose has settled. With a bare return the flag
    // would drop at the first wait inside choose.
    return await choose();
  } finally {
    // This runs when choose throws as well; otherwise the host would go on looking as if a start
    // were choosing.
    host.choosingTheSource = false;
    host.takenUp = null;
  }
}

/** Hands on the power events that came while the start chose what to read. */
export async function start(
  host: Host,
  begin: () => Promise<CaptureAnswer>,
): Promise<CaptureAnswer> {
  try {
    return await begin();
  } finally {
    // By now begin has settled, so host.broadcast is whatever the start left: a new broadcast, or
    // none after a refusal. The list is replaced before the loop, so each event in it is handed on
    // once, even when the start threw.
    const told = host.powerWhileStarting;
    host.powerWhileStarting = [];
    for (const { event, atClock, number } of told) power(host, event, atClock, number);
  }
}

export async function chooseTheSourceOrSayWhy(host: Host): Promise<SourceChoice> {
  try {
    // The await is needed for the catch: returned bare, a rejected promise would go past it to the
    // caller. Callers therefore get a failure as a refusal, which they handle like any other
    // choice.
    return await host.parts.chooseTheSource();
  } catch (error) {
    host.parts.log(`what to read could not be chosen: ${messageOf(error)}`);
    return { refusal: MESSAGE_NOT_PREPARED };
  }
}

export function newMeetingsBroadcast(
  host: Host,
  phase: 'prepared' | 'resuming',
  { vorbelsAddress, council, meetingId, meetingTitle, publishAddressGiven }: MeetingUnderWay,
  inputs: BroadcastInputs,
): HostBroadcast {
  // The watch exists from here on, before the core has prepared, so a failed start must shut it
  // down; prepareTheCore does that.
  const watch = host.parts.watchVorbels(vorbelsAddress, council, vorbelsListenerOf(host));
  const meeting = { vorbelsAddress, council, meetingId, meetingTitle, publishAddressGiven };
  return newBroadcast(meeting, phase, inputs, watch);
}

/**
 * Begins in its own phase instead of passing through 'prepared'.
 */
export function newRecordingOnly(council: string, inputs: BroadcastInputs): HostBroadcast {
  const meeting = {
    vorbelsAddress: '',
    council,
    meetingId: NO_MEETING,
    meetingTitle: '',
    publishAddressGiven: null,
  };
  return newBroadcast(meeting, 'recordingOnly', inputs, A_WATCH_THAT_ASKS_NOTHING);
}

/** Makes the broadcast the one under way, unless the core cannot prepare, which it has logged. */
export function prepareTheCore(
  host: Host,
  broadcast: HostBroadcast,
  settings: Pick<BroadcastCoreSettings, 'source'> & Partial<BroadcastCoreSettings>,
): boolean {
  // Set before the core is called, because steps that the core calls back into look the broadcast
  // up on the host, as folderForTheRecording does.
  host.broadcast = broadcast;
  // The caller's settings are spread last and win over these defaults. prepare gives an address
  // and a credential; recordOnly gives neither, so both stay null and there is nowhere to send.
  host.core.prepare({
    address: null,
    credential: null,
    acknowledgementWindowBytes: DEFAULT_ACKNOWLEDGEMENT_WINDOW_BYTES,
    firstFrameMilliseconds: 0,
    keepSamplesSeconds: 0,
    ...settings,
  });
  // The core's phase, not an exception, tells whether it prepared. On failure both earlier effects
  // are undone: the host has no broadcast again, and the watch is shut down.
  if (host.core.status().phase === 'prepared') return true;
  host.broadcast = null;
  broadcast.watch.shutDown();
  return false;
}

/** The last steps of every start. */
export function begun(host: Host, broadcast: HostBroadcast): CaptureAnswer {
  // Not awaited, so the answer does not wait for the disk to be read.
  void readTheFreeBytes(host, broadcast);
  workOutTheWarnings(host, broadcast);
  tellTheScreens(host);
  return TAKEN;
}

/**
 * Null covers two failures, each logged here: every name tried was taken, or making the folder
 * threw. The wall clock gives the first second to try; if the name for time T is taken, the next
 * one is stamped T + 1000 ms.
 */
async function aFolderOfItsOwn(host: Host, council: string): Promise<string | null> {
  const { runFolder, log } = host.parts;
  try {
    const now = host.parts.wallClockMilliseconds();
    const id = await makeAFolderWithoutAMeeting(runFolder, council, now);
    if (id !== null) return id;
    log(`no recording's folder could be made: ${STAMPS_TRIED_AT_MOST} seconds' names were taken`);
  } catch (error) {
    log(`the recording's folder could not be made: ${messageOf(error)}`);
  }
  return null;
}
