/** What vorbels says about a meeting's recording, its versions and the work on them. */
import type { KeptPieces, Stretch } from '../keptPieces.ts';

export const JOB_STATES = ['waiting', 'running', 'done', 'failed'] as const;
/**
 * vorbels does slow work as jobs: the screens ask for one, and then read its state until it has
 * ended.
 */
export type JobState = (typeof JOB_STATES)[number];

export const KEY_FRAME_STATES = ['none', ...JOB_STATES] as const;
export type KeyFrameState = (typeof KEY_FRAME_STATES)[number];

/**
 * The places where the picture can be cut, in the original's time. They are not always whole
 * numbers, and not always in order.
 */
export type KeyFrames = { state: KeyFrameState; keyframesMs: number[] | null };

/** A file in the council's archive. */
export type ArchivedRecording = { assetId: number; file: string };

export type RecordingVersion = ArchivedRecording & {
  kept: KeptPieces;
  /** The number of pauses that were cut. */
  pauses: number;
  /** The pauses that a spoken sentence has replaced, in the original's time. */
  sentencePauses: Stretch[];
  /** True for the first part of a recording that was split. */
  split: boolean;
  /** The meeting that got the second part. */
  secondMeeting: { id: number; title: string } | null;
  /** When the version was made. Null for the original. */
  madeAtMs: number | null;
  madeBy: string | null;
  /** True for a whole broadcast that was joined from the pieces that restarts left. */
  joined: boolean;
};

export type CurrentVersion = Pick<RecordingVersion, 'assetId' | 'file' | 'kept' | 'sentencePauses'>;

export type AvailableRecording = {
  available: true;
  original: ArchivedRecording & { keyframes: KeyFrames };
  /** The version that the meeting plays. */
  current: CurrentVersion;
  /** The original comes first. */
  versions: RecordingVersion[];
  busy: { editId: number; kind: string; state: string } | null;
  lastFailure: { failure: string; atMs: number | null; by: string | null } | null;
};

export type VersionsRecord = { available: false } | AvailableRecording;

export type EditRecord = {
  id: number;
  kind: string;
  state: JobState;
  failure: string | null;
  toAssetId: number | null;
  /** The meeting that got the second part of a split. */
  secondEventId: number | null;
  /** The pauses that a search found. */
  pausesMs: Stretch[] | null;
};

export type PauseSearch = { state: JobState; editId: number | null; pausesMs: Stretch[] | null };
