/**
 * What the main process and the finishing process say to each other. Each message is one plain record
 * whose `kind` names it, and arrives whole and in the order in which it was posted.
 */
import type { Call, RecordingCallName } from './calls.ts';
import type {
  HeldByTheCapture,
  Imported,
  LogToSupport,
  Recording,
  RunAskedBecause,
} from './finishProtocol.ts';
import type { WaysTable } from './waysTable.ts';

/**
 * What the main process remembers for the finishing process, which may end and be started again. It
 * goes with every call and run.
 */
export type AsTheMainProcessHasIt = {
  held: HeldByTheCapture;
  joinsFailedSinceTheAppStarted: string[];
  /** The keys of the log lines that are written only once. */
  saidSinceTheAppStarted: string[];
};

export type MessageToTheFinishing =
  | FinishingCallMessage
  /** Sent once to each process, before any call. */
  | ({
      kind: 'setUp';
      token: string | null;
      vorbelsAddress: string;
      developmentRun: boolean;
      quitting: boolean;
    } & AsTheMainProcessHasIt)
  /** How each host is reached: the whole table each time. */
  | { kind: 'ways'; ways: WaysTable }
  | { kind: 'token'; token: string | null }
  | { kind: 'held'; held: HeldByTheCapture }
  | ({ kind: 'run'; because: RunAskedBecause; token: string | null } & AsTheMainProcessHasIt)
  /**
   * Ends the upload under way: because the application quits, or because the computer woke, after
   * which a run is asked for.
   */
  | { kind: 'cut'; quitting: boolean }
  | { kind: 'quitGivenUp' };

export type FinishingCallMessage = { kind: 'call'; id: number } & WhatTheFinishingIsAsked &
  AsTheMainProcessHasIt;

export type WhatTheFinishingIsAsked =
  | Call<'recordings' | 'finish' | 'logToSupport'>
  /** `atClock` is when the call reached the main process. */
  | ({ atClock: number } & (
      | Call<
          Exclude<RecordingCallName, 'recordings' | 'finish' | 'logToSupport' | 'importRecording'>
        >
      /** The file that the officer chose. */
      | (Call<'importRecording'> & { file: string })
    ));

/** What the call asked for, or a finished sentence for the officer. */
export type FinishingAnswer =
  | { ok: true; recordings?: Recording[]; imported?: Imported; log?: LogToSupport }
  | { ok: false; message: string };

export type MessageFromTheFinishing =
  /**
   * Sent once, when calls can be answered. `ffmpeg` says which one joins recordings, or that none
   * does.
   */
  | { kind: 'ready'; processId: number; ffmpeg: string }
  /** A line of the log, with its time. */
  | { kind: 'log'; line: string }
  /** Sent once for each call, with its id. A call that takes long is answered after later ones. */
  | ({ kind: 'answer'; id: number } & FinishingAnswer)
  | { kind: 'joinBegun'; recording: string }
  /** A join refused for lack of disk space does not count as failed. */
  | { kind: 'joinEnded'; recording: string; failed: boolean }
  | { kind: 'remembered'; remembered: Remembered }
  /** Whether a recording is being uploaded now. */
  | { kind: 'sending'; going: boolean }
  /** Whether work is left, for which a run has to be made later. */
  | { kind: 'runToComeBackFor'; owed: boolean }
  | { kind: 'recordingsChanged'; onlyTheBytesSent?: boolean };

/**
 * What is remembered until the application ends: a recording whose join failed, or the key of a log
 * line that was written.
 */
export type Remembered = { kind: 'joinFailed'; recording: string } | { kind: 'said'; what: string };
