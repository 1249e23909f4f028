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

/** What outlives a finishing process, handed to the next one and with every ask. */
export type AsTheMainProcessHasIt = {
  held: HeldByTheCapture;
  joinsFailedSinceTheAppStarted: string[];
  /** The keys of the log's lines that are said only once. */
  saidSinceTheAppStarted: string[];
};

export type MessageToTheFinishing =
  | FinishingCallMessage
  /** Once for each process, before any call. */
  | ({
      kind: 'setUp';
      token: string | null;
      vorbelsAddress: string;
      developmentRun: boolean;
      quitting: boolean;
      /** A run that a process before this one did not live to end is to come back. */
      runToComeBackFor: boolean;
    } & AsTheMainProcessHasIt)
  /** How each host is reached: the whole table each time. */
  | { kind: 'ways'; ways: WaysTable }
  | { kind: 'token'; token: string | null }
  | { kind: 'held'; held: HeldByTheCapture }
  | ({ kind: 'run'; because: RunAskedBecause; token: string | null } & AsTheMainProcessHasIt)
  /** Ends the send in hand: for a quit, or for a wake, after which a run is asked. */
  | { kind: 'cut'; quitting: boolean }
  | { kind: 'quitGivenUp' };

export type FinishingCallMessage = { kind: 'call'; id: number } & WhatTheFinishingIsAsked &
  AsTheMainProcessHasIt;

export type WhatTheFinishingIsAsked =
  | Call<'recordings' | 'finish' | 'logToSupport'>
  /** `atClock` is when the request reached the main process. */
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
  /** Once, when calls can be answered. `ffmpeg` says which one joins, or that none does. */
  | { kind: 'ready'; processId: number; ffmpeg: string }
  /** As it was written, with its time. */
  | { kind: 'log'; line: string }
  /** Once for each call, by its id; calls that take long are overtaken by others. */
  | ({ kind: 'answer'; id: number } & FinishingAnswer)
  | { kind: 'joinBegun'; recording: string }
  /** One refused for want of disk space has not failed. */
  | { kind: 'joinEnded'; recording: string; failed: boolean }
  | { kind: 'remembered'; remembered: Remembered }
  /** Whether a recording's bytes are going now. */
  | { kind: 'sending'; going: boolean }
  /** Whether work is left for which a run comes back. */
  | { kind: 'runToComeBackFor'; owed: boolean }
  | { kind: 'recordingsChanged'; onlyTheBytesSent?: boolean };

/** For the application's life: a recording whose join failed, or the key of a line said once. */
export type Remembered = { kind: 'joinFailed'; recording: string } | { kind: 'said'; what: string };
