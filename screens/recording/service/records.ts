/** What vorbels tells of a meeting's recording, its versions and the work on them. */
import type { KeptPieces, Stretch } from '../keptPieces.ts';

export const JOB_STATES = ['waiting', 'running', 'done', 'failed'] as const;
/** vorbels does the slow work as jobs, which are asked for and then read until they end. */
export type JobState = (typeof JOB_STATES)[number];

export const KEY_FRAME_STATES = ['none', ...JOB_STATES] as const;
export type KeyFrameState = (typeof KEY_FRAME_STATES)[number];

/** Where the picture can be cut, in the original's time: not always whole, nor in order. */
export type KeyFrames = { state: KeyFrameState; keyframesMs: number[] | null };

/** A file in the council's archive. */
export type ArchivedRecording = { assetId: number; file: string };

export type RecordingVersion = ArchivedRecording & {
  kept: KeptPieces;
  /** How many pauses were cut. */
  pauses: number;
  /** The pauses in whose place a spoken sentence stands, in the original's time. */
  sentencePauses: Stretch[];
  /** The first part of a split. */
  split: boolean;
  /** Took the second part. */
  secondMeeting: { id: number; title: string } | null;
  /** Null for the original. */
  madeAtMs: number | null;
  madeBy: string | null;
  /** The whole broadcast, joined from the pieces that a restart left. */
  joined: boolean;
};

export type CurrentVersion = Pick<RecordingVersion, 'assetId' | 'file' | 'kept' | 'sentencePauses'>;

export type AvailableRecording = {
  available: true;
  original: ArchivedRecording & { keyframes: KeyFrames };
  /** The one that the meeting plays. */
  current: CurrentVersion;
  /** The original first. */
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
  /** The meeting that took a split's second part. */
  secondEventId: number | null;
  /** What a search for pauses found. */
  pausesMs: Stretch[] | null;
};

export type PauseSearch = { state: JobState; editId: number | null; pausesMs: Stretch[] | null };
