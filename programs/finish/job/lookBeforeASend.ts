/**
 * The last look before bytes of a recording are sent: gathers what vorbels and this computer know of
 * the meeting by now, and does what the rule says.
 */
import {
  MADE_BY_A_BROADCAST,
  readNotes,
  START_NOT_KNOWN,
} from '../../recordings/recordingNotes.ts';
import { everyRecordingIn, recordingsFolder } from '../../recordings/recordingsFolder.ts';
import { isLiveFor } from '../../../protocol/controlRow.ts';
import { isStillOf, readSendingNotes } from '../notes/sendingNotes.ts';
import type { RecordingInHand } from '../recordings/recordingAsItStands.ts';
import { isHalfADayBefore, RECORDING_WAITED_FOR_MILLISECONDS } from '../rules/dueRule.ts';
import {
  maySendNow,
  SEND_WAITS_FOR,
  type SendFacts,
  type SendWaitsFor,
} from '../rules/sendRule.ts';
import type { RecordingToSend } from '../sending/recordingSender.ts';
import { wowzaRecordingNotRead } from '../vorbels/wowzaRecording.ts';
import { factsOf, held } from './decisionStep.ts';
import { say, sayOnce, waits, type RecordingLeft, type RunContext } from './runContext.ts';
import { tokenToAskWith } from './signedIn.ts';
import { rowOf } from './stopStep.ts';

/** Null when the bytes may go. */
export async function lookBeforeASend(
  run: RunContext,
  recording: RecordingInHand,
  toSend: RecordingToSend,
  isForTheLastBytes: boolean,
): Promise<RecordingLeft | null> {
  const { council, meetingId, chosen } = toSend;
  const { vorbels, parts } = run;
  const token = tokenToAskWith(run);
  /** What the rule can wait to hear from vorbels, in the order in which it does. */
  const questions: { [Word in SendWaitsFor]?: () => Promise<Partial<SendFacts>> } = {
    theControlRow: () => whatIsBroadcast(run, toSend),
    whatTheMeetingHas: async () =>
      run.vorbelsDidNotAnswer
        ? {}
        : { shown: await vorbels.recordingOf(council, meetingId, parts.clock(), token) },
    itsVersions: async () => ({
      versionsMadeAtMs: await vorbels.versionsByPeople(council, meetingId, token),
    }),
  };

  let facts = await whatIsKnownHere(run, recording, isForTheLastBytes);
  let verdict = maySendNow(facts);
  for (const [word, ask] of Object.entries(questions)) {
    if (verdict.kind !== 'wait' || verdict.waitsFor !== word) continue;
    facts = { ...facts, ...(await ask()), kept: await readSendingNotes(recording.folder) };
    // If a person chose another meeting meanwhile, the answer is not about the recording any more.
    if (!isStillOf(facts.kept, chosen)) return 'toComeBackTo';
    verdict = maySendNow(facts);
  }

  if (verdict.kind === 'send') return null;
  if (verdict.kind === 'hold') {
    if (verdict.isCut) {
      say(run, recording, "people have cut the meeting's recording, and this one is whole");
    }
    return held(run, recording, verdict.heldBecause);
  }
  const { waitsFor } = verdict;
  if (waitsFor === 'wowzasRecording') {
    parts.lastBytesWait(facts.its.vorbelsHadTheStopAtClock + RECORDING_WAITED_FOR_MILLISECONDS);
  }
  sayOnce(run, recording, `waits for ${waitsFor}`, SEND_WAITS_FOR[waitsFor]);
  return waits(run, recording, 'ondraval');
}

/** The facts as they are while vorbels has not said anything. */
async function whatIsKnownHere(
  run: RunContext,
  recording: RecordingInHand,
  isForTheLastBytes: boolean,
): Promise<SendFacts> {
  const { folder, notes } = recording;
  const its = await factsOf(run, recording);
  const kept = await readSendingNotes(folder);
  return {
    its,
    kept,
    startsOfBroadcastsHere: await startsOfBroadcastsHere(run, notes.council),
    wowzaGotSound: notes.parts.some(({ sentToWowza }) => sentToWowza),
    isForTheLastBytes,
    isOnAir: notes.made === MADE_BY_A_BROADCAST ? false : null,
    lastBroadcast: null,
    shown: wowzaRecordingNotRead(its.nowClock),
    versionsMadeAtMs: null,
  };
}

async function whatIsBroadcast(
  run: RunContext,
  { council, meetingId }: RecordingToSend,
): Promise<Partial<SendFacts>> {
  const row = await rowOf(council, run);
  if (row === null) return {};
  if (row.meetingId === meetingId || isLiveFor(row, meetingId)) return { isOnAir: true };
  if (row.lastMeetingId !== meetingId) return { isOnAir: false };
  // The row names the last broadcast until the next one, weeks later, and never says when it ended.
  const { clock, seenOverAtClock } = run.parts;
  const now = clock();
  const startedAtMs = row.startedAtMs ?? START_NOT_KNOWN;
  const broadcast = `${council} ${startedAtMs}`;
  // The clock may have been set back since the broadcast was first seen over.
  const overAtClock = Math.min(seenOverAtClock.get(broadcast) ?? now, now);
  seenOverAtClock.set(broadcast, overAtClock);
  const isLongOver = isHalfADayBefore(startedAtMs, now);
  return { isOnAir: false, lastBroadcast: isLongOver ? null : { startedAtMs, overAtClock } };
}

async function startsOfBroadcastsHere({ parts }: RunContext, council: string): Promise<number[]> {
  const folders = await everyRecordingIn(recordingsFolder(parts.runFolder));
  const notes = await Promise.all(folders.map(readNotes));
  return notes.flatMap((one) => (one?.council === council ? [one.startedAtMs] : []));
}
