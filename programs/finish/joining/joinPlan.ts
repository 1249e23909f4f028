/**
 * Where each part of a recording goes in the one joined file. Silence fills the holes between them,
 * so that everything plays at the time it happened: agenda marks and the transcript count from the
 * meeting's start. Silence is laid only before sound, so no joined file ends in it.
 */
import {
  unconfirmedPartsAtTheEnd,
  withoutUnconfirmedEnd,
} from '../../recordings/noteOperations.ts';
import { areOfOneBoot } from '../../recordings/notesClocks.ts';
import type { NotedPart, NotesOfARecording } from '../../recordings/recordingNotes.ts';
import { SAMPLES_IN_A_FRAME } from '../../shared/sound/soundFormat.ts';

export type WhatIsJoined = {
  readonly sampleRate: number;
  /** How long the meeting had been under way when the recording began. */
  readonly silenceBeforeMilliseconds: number;
  readonly parts: readonly NotedPart[];
  /** The parts recorded after the capture was lost, for which neither Stop nor anyone vouched. */
  readonly partsLeftOut: number;
};

/** One piece of the joined file. It has at least one frame. */
export type JoinStep =
  | { readonly kind: 'silence'; readonly frames: number }
  | { readonly kind: 'part'; readonly part: NotedPart; readonly frames: number };

export type JoinPlan = {
  readonly steps: readonly JoinStep[];
  /** The frames of the whole joined file. */
  readonly frames: number;
  readonly silentFrames: number;
  /** Parts laid straight after the one before, as the time between them was not believable. */
  readonly holesNotFilled: number;
};

/** A longer hole means that the clock was wrong on one side of a restart. */
const LONGEST_HOLE_FILLED_MILLISECONDS = 12 * 60 * 60 * 1000;
/** The capture waits no longer than this for vorbels to show that the meeting has started. */
const LONGEST_SILENCE_BEFORE_MILLISECONDS = 60_000;
/**
 * If the two clocks differ by more than this over the same time, the calendar clock was set in
 * between.
 */
const CLOCKS_AGREE_WITHIN_MILLISECONDS = 2000;

const SAMPLE_MILLISECONDS_IN_A_FRAME = SAMPLES_IN_A_FRAME * 1000;

/** Takes the notes with the Stop. */
export function whatIsJoined(notes: NotesOfARecording): WhatIsJoined {
  const { sampleRate, silenceBeforeMilliseconds, parts } = withoutUnconfirmedEnd(notes);
  const partsLeftOut = unconfirmedPartsAtTheEnd(notes);
  return { sampleRate, silenceBeforeMilliseconds, parts, partsLeftOut };
}

/** The nearest whole number of frames. */
export function framesIn(milliseconds: number, sampleRate: number): number {
  const half = SAMPLE_MILLISECONDS_IN_A_FRAME / 2;
  return Math.trunc((milliseconds * sampleRate + half) / SAMPLE_MILLISECONDS_IN_A_FRAME);
}

export function millisecondsOf(frames: number, sampleRate: number): number {
  return Math.trunc((frames * SAMPLE_MILLISECONDS_IN_A_FRAME) / sampleRate);
}

/** How much of the silence that the notes give is laid before the first part, in milliseconds. */
export function silenceLaidBefore(silenceBeforeMilliseconds: number): number {
  return Math.min(Math.max(silenceBeforeMilliseconds, 0), LONGEST_SILENCE_BEFORE_MILLISECONDS);
}

/**
 * The time between the starts of two parts, by the best clock that both have. It is negative, or no
 * number, when it cannot be believed.
 */
export function millisecondsBetween(earlier: NotedPart, later: NotedPart): number {
  if (earlier.beganBy.process === later.beganBy.process) {
    return later.beganBy.milliseconds - earlier.beganBy.milliseconds;
  }
  const byTheCalendar = later.beganAtClock - earlier.beganAtClock;
  if (!areOfOneBoot(earlier.bootedAtClock, later.bootedAtClock)) return byTheCalendar;
  const sinceBoot = later.beganAtSinceBoot - earlier.beganAtSinceBoot;
  // A Mac gives the time since its start in whole seconds only.
  const clocksAgree = Math.abs(byTheCalendar - sinceBoot) <= CLOCKS_AGREE_WITHIN_MILLISECONDS;
  return clocksAgree ? byTheCalendar : sinceBoot;
}

/** `framesInEachPart` counts the whole frames found in each part, 0 for a part without any. */
export function planTheJoin(
  { sampleRate, silenceBeforeMilliseconds, parts }: WhatIsJoined,
  framesInEachPart: readonly number[],
): JoinPlan {
  if (framesInEachPart.length !== parts.length) {
    throw new Error(
      `${framesInEachPart.length} counts of frames were given for ${parts.length} parts`,
    );
  }
  const longestHole = framesIn(LONGEST_HOLE_FILLED_MILLISECONDS, sampleRate);
  const steps: JoinStep[] = [];
  let frames = 0;
  let silentFrames = 0;
  let holesNotFilled = 0;
  // Parts are placed from a frame whose time is known. The milliseconds since it are summed before
  // they are rounded to frames, so that no part adds a rounding to the next.
  let anchorFrame = framesIn(silenceLaidBefore(silenceBeforeMilliseconds), sampleRate);
  let sinceAnchorMilliseconds = 0;
  let timeIsBelievable = true;
  let before: NotedPart | null = null;

  for (const [index, part] of parts.entries()) {
    if (before !== null) {
      const milliseconds = millisecondsBetween(before, part);
      if (!(milliseconds >= 0)) timeIsBelievable = false;
      sinceAnchorMilliseconds += milliseconds;
    }
    before = part;
    const framesInPart = framesInEachPart[index] ?? 0;
    if (framesInPart === 0) continue;

    const due = anchorFrame + framesIn(sinceAnchorMilliseconds, sampleRate);
    const silence = Math.max(due - frames, 0);
    if (!timeIsBelievable || silence > longestHole) {
      holesNotFilled += 1;
      anchorFrame = frames;
      sinceAnchorMilliseconds = 0;
      timeIsBelievable = true;
    } else if (silence > 0) {
      steps.push({ kind: 'silence', frames: silence });
      frames += silence;
      silentFrames += silence;
    }
    steps.push({ kind: 'part', part, frames: framesInPart });
    frames += framesInPart;
  }
  return { steps, frames, silentFrames, holesNotFilled };
}
