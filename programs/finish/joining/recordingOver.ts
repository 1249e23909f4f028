/** Whether a recording's broadcast is over, why, and which of its parts are the meeting's. */
import { join } from 'node:path';
import {
  confirmEveryPart,
  copyOf,
  isLive,
  unconfirmedPartsAtTheEnd,
  unconfirmedPartsAtTheEndSentToWowza,
  withoutUnconfirmedEnd,
} from '../../recordings/noteOperations.ts';
import { whyItIsOver } from '../../recordings/recordingIsOver.ts';
import type { NotesOfARecording } from '../../recordings/recordingNotes.ts';
import { lastSoundAt as lastSoundOf } from '../../recordings/recordingTimes.ts';
import { isAFile, stopMarkerIn } from '../../recordings/markers.ts';
import { changeTheFinishingFile } from '../notes/finishingFile.ts';
import type { WhatIsJoined } from './joinPlan.ts';

export { isOver, whyItIsOver } from '../../recordings/recordingIsOver.ts';

/** The reason for a meeting that nobody stopped. */
export const WHY_ABANDONED = 'abandoned';
const THE_OFFICER_ENDED_IT: readonly (string | null)[] = ['stopPressed', 'meetingEnded'];
const A_REASON = /^[A-Za-z]{1,40}$/;

/** Keeps the first reason given. Later calls change nothing, and need no reason. */
export function decideItIsOver(
  folder: string,
  why: string | null,
  decidedAtClock: number,
): Promise<void> {
  return changeTheFinishingFile(folder, (record) => {
    if ((record['why'] ?? null) !== null) return false;
    if (why === null || !A_REASON.test(why)) {
      throw new Error('no reason given for ending the recording');
    }
    Object.assign(record, { why, decidedAtClock });
    return true;
  });
}

/**
 * Whether the officer ended the meeting. Only then, or when it is abandoned, may vorbels be sent a
 * stop that it never got.
 */
export async function theOfficerEndedIt(
  folder: string,
  notes: NotesOfARecording,
): Promise<boolean> {
  return (
    !isLive(notes) ||
    (await stopMarkerIn(folder)) !== null ||
    THE_OFFICER_ENDED_IT.includes(await whyItIsOver(folder))
  );
}

/** The parts recorded after the capture was lost, for which neither Stop nor anyone vouched. */
export async function partsStopLeftOut(folder: string, notes: NotesOfARecording): Promise<number> {
  return unconfirmedPartsAtTheEnd(await asStopConfirmed(folder, notes));
}

export async function partsStopLeftOutSentToWowza(
  folder: string,
  notes: NotesOfARecording,
): Promise<number> {
  return unconfirmedPartsAtTheEndSentToWowza(await asStopConfirmed(folder, notes));
}

/** Parts that Wowza got live, and whose files are gone: silence is joined in their place. */
export async function partsGone(folder: string, notes: NotesOfARecording): Promise<number> {
  const { parts } = await whatIsJoined(folder, notes);
  const sent = parts.filter((part) => part.sentToWowza);
  const areThere = await Promise.all(sent.map(({ file }) => isAFile(join(folder, file))));
  return areThere.filter((isThere) => !isThere).length;
}

/** When the last sound that is joined was recorded. 0 when there is none. */
export async function lastSoundAt(folder: string, notes: NotesOfARecording): Promise<number> {
  return lastSoundOf(folder, await asStopConfirmed(folder, notes));
}

export async function whatIsJoined(
  folder: string,
  notes: NotesOfARecording,
): Promise<WhatIsJoined & { readonly partsLeftOut: number }> {
  const confirmed = await asStopConfirmed(folder, notes);
  const { sampleRate, silenceBeforeMilliseconds, parts } = withoutUnconfirmedEnd(confirmed);
  const partsLeftOut = unconfirmedPartsAtTheEnd(confirmed);
  return { sampleRate, silenceBeforeMilliseconds, parts, partsLeftOut };
}

/**
 * The notes with what Stop confirmed. A Stop that could not be written into the notes is in the
 * name of an empty file beside them.
 */
async function asStopConfirmed(
  folder: string,
  notes: NotesOfARecording,
): Promise<NotesOfARecording> {
  if ((await stopMarkerIn(folder)) !== 'stopped') return notes;
  const confirmed = copyOf(notes);
  confirmEveryPart(confirmed);
  return confirmed;
}
