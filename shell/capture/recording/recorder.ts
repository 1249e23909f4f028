/** Keeps the room's sound of one broadcast on the computer, in numbered part files. */
import type { SoundFrame } from '../../shared/sound/soundFormat.ts';
import type { TroublesListener } from '../sound/troubles.ts';

export type RecorderTrouble = 'recordingCannotBeWritten' | 'recorderFallingBehind';

export type Recorder = {
  /** Never waits for the disk. Only the room's frames are recorded. */
  frame(frame: SoundFrame, sentToWowza?: boolean): void;
  /** The next room frame begins a new part. */
  endThePart(): void;
  /** Done once every part's file is closed. */
  stop(): Promise<void>;
  counts(): RecorderCounts;
};

export type PartCounts = {
  fileName: string;
  /** Handed to the part, whether or not they reached the disk; the bytes with their headers. */
  frames: number;
  bytes: number;
  failed: boolean;
};

export type RecorderCounts = {
  parts: PartCounts[];
  /** Room frames that came while no part could be written. */
  framesNotRecorded: number;
  bytesWaiting: number;
};

export type RecorderListener = TroublesListener<RecorderTrouble> & {
  log(line: string): void;
  /** Told before the part's file is known to open. */
  partBegun?: (fileName: string, frameNumber: number) => void;
  /** Once for each part, at its first room frame that went to Wowza live. */
  partSentToWowza?: (fileName: string) => void;
};
