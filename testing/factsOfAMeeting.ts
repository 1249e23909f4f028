/** What the rules are told of a clean meeting's recording, with vorbels's clock far from the computer's. */
import type { RecordingFacts } from '../programs/finish/rules/dueRule.ts';
import { wowzaRecordingShown } from '../programs/finish/vorbels/wowzaRecording.ts';
import type { ComputerEvidence } from '../programs/recordings/recordingNotes.ts';
import { NO_TROUBLE_SEEN } from './newNotes.ts';

export const PRESSED = 1_790_000_000_000;
export const STOPPED = PRESSED + 2000;
/** By vorbels's clock, which has nothing to do with the computer's. */
export const STARTED = 1_500_000_000_000;
export const HOUR = 3_600_000;
export const MINUTE = 60_000;

export const CLEAN: ComputerEvidence = {
  ...NO_TROUBLE_SEEN,
  liveMilliseconds: HOUR,
  framesRecorded: 168_750,
};

/** A clean meeting, eleven minutes after vorbels had its stop, with vorbels not asked. */
export function factsOfAMeeting(changed: Partial<RecordingFacts> = {}): RecordingFacts {
  return {
    abandoned: false,
    parts: 1,
    partsLeftOut: 0,
    partsLeftOutSentToWowza: 0,
    lacksSoundThatWowzaGot: false,
    evidence: CLEAN,
    sampleRate: 48_000,
    startedAtMs: STARTED,
    lastStartedAtMs: STARTED,
    firstPartBeganAtClock: PRESSED - HOUR,
    lastSoundAtClock: PRESSED,
    laterRecordingOnThisDevice: false,
    stopPressedAtClock: PRESSED,
    vorbelsHadTheStopAtClock: STOPPED,
    recording: null,
    nowClock: STOPPED + 11 * MINUTE,
    made: 'broadcast',
    ...changed,
  };
}

export const shown = (beganAtMs: number, devicesCopy = false, askedAfter = 11 * MINUTE) =>
  wowzaRecordingShown(STOPPED + askedAfter, beganAtMs, devicesCopy);
