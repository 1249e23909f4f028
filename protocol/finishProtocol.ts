/**
 * The words and records that the main process, the finishing process and the screens share, and the
 * messages that the two processes send each other. Plain data: a message arrives whole, in the order
 * in which it was posted, and its `kind` names it.
 */
import type { WaysTable } from './waysTable.ts';
import type { AnswerWanted } from './captureProtocol.ts';

/** What becomes of a recording, as the screens are told. */
export const SENDING_STATES = [
  'undecided',
  /** The meeting was clean: Wowza's own recording is the archive. */
  'notNeeded',
  'waiting',
  'going',
  'sent',
  'refused',
  'cannotBeJoined',
  /** Neither sent nor counted as not needed until a person decides. */
  'held',
  /** No broadcast made it, and nobody has chosen its meeting yet. */
  'noMeeting',
] as const;
export type SendingState = (typeof SENDING_STATES)[number];

export const WAITING_FOR = [
  'signIn',
  'anotherCouncil',
  /** vorbels or ve-zevoda has not answered, or not yet done what is needed. */
  'ondraval',
  'theBroadcast',
  'network',
] as const;
export type WaitingFor = (typeof WAITING_FOR)[number];

/** Why a recording is held. Only a tablet uses "tabletsCopyShort". */
export const HELD_WORDS = [
  'laterBroadcast',
  'recordingAtVorbelsNotDated',
  'tabletsCopyShort',
  'copyShort',
  'partsLeftOutWowzaHasIt',
  'meetingHasARecording',
] as const;
export type HeldWord = (typeof HELD_WORDS)[number];

/** Why ve-zevoda will never take a recording. */
export const REFUSED_BECAUSE = ['tooBig', 'notARecording', 'noSuchMeeting', 'wrongSha256'] as const;
export type RefusedBecause = (typeof REFUSED_BECAUSE)[number];

export const RECORDING_MADE = ['broadcast', 'recordedWithoutOndraval', 'imported'] as const;
export type RecordingMade = (typeof RECORDING_MADE)[number];

/** Why a file that the officer picked was not taken in. */
export const IMPORT_REFUSED = ['notAnMp4', 'tooBig', 'noRoom', 'notCopied'] as const;
export type ImportRefused = (typeof IMPORT_REFUSED)[number];

/** ve-zevoda takes no larger recording. */
export const IMPORTED_AT_MOST_BYTES = 2 * 1024 ** 3;

/** Why the screens say that a recording is over. */
export const OVER_BECAUSE = [
  'meetingEnded',
  'noLongerBroadcast',
  'broadcastAgain',
  'stopPressed',
  'lostWhileRecordingOnly',
] as const;
export type OverBecause = (typeof OVER_BECAUSE)[number];

/** Why the finishing is asked to look at every recording. */
export const RUN_ASKED_BECAUSE = [
  'ready',
  'finishWith',
  'vorbelsHasTheStop',
  'finish',
  'theComputerWoke',
  'broadcastingEnded',
  'comeBack',
  'byItself',
  'quitGivenUp',
  'broadcastPressLetGo',
  'recordingImported',
  'released',
  'meetingChosen',
  'councilChosen',
  'logOwed',
] as const;
export type RunAskedBecause = (typeof RUN_ASKED_BECAUSE)[number];

/** In a person's place, for a recording whose bytes are not going. */
export const NOBODY = 0;

/** Who pressed a button about a recording: the server's id of the person, above 0, and the name. */
export type WhoDecided = { person: number; name: string };

export type MeetingChosen = { meetingId: number; meetingTitle: string | null };

/**
 * One recording on this computer, as the screens are told of it. Times are in calendar milliseconds,
 * and 0 stands for no time.
 */
export type Recording = {
  id: string;
  council: string;
  /** 0 for none. */
  meetingId: number;
  meetingTitle: string | null;
  over: boolean;
  joined: boolean;
  joining: boolean;
  /** Its join is not to be tried just now. */
  joinFailed: boolean;
  /** Of the parts known to be the meeting's. */
  lastSoundAt: number;
  /** Of every part. */
  lastRecordedAt: number;
  sending: SendingState;
  /** Null unless it is waiting. */
  waitingFor: WaitingFor | null;
  sentBytes: number;
  totalBytes: number;
  made: RecordingMade;
  beganAt: number;
  lengthSeconds: number | null;
  /** Null unless it is held. */
  heldBecause: HeldWord | null;
  /** The due rule's words for why the computer's copy is needed. */
  dueBecause: string[];
  silenceFilledSeconds: number | null;
  /** Someone pressed Send it anyway. */
  released: boolean;
  /** Someone took it off the list. */
  setAside: boolean;
  sentAt: number;
  sentLineShown: boolean;
  /** A word of REFUSED_BECAUSE, null unless it is refused. */
  refusedBecause: string | null;
  answerWanted: AnswerWanted | null;
};

/** What the main process last heard the capture hold; not said while nothing may be concluded. */
export type HeldByTheCapture =
  | { said: false }
  | {
      said: true;
      recording: string | null;
      /** The capture process followed, or null when none runs. */
      pid: number | null;
      broadcasting: boolean;
    };

/** Silence is taken for a broadcast, as nothing may take its line. */
export function countsAsBroadcasting(held: HeldByTheCapture): boolean {
  return !held.said || held.broadcasting;
}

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

/** `atClock` is when the request reached the main process. */
export type WhatTheFinishingIsAsked =
  | { call: 'recordings' | 'logToSupport' }
  | { call: 'finish'; recording: string; because: OverBecause | null }
  | { call: 'vorbelsHasTheStop'; recording: string; atClock: number }
  | { call: 'broadcastPressed' | 'sendTheLog'; atClock: number }
  | { call: 'release' | 'setAside'; recording: string; by: WhoDecided; atClock: number }
  | {
      call: 'chooseMeeting';
      recording: string;
      meeting: MeetingChosen;
      by: WhoDecided;
      /** Chosen knowing that the meeting has a recording, whose place this one takes. */
      release: boolean;
      atClock: number;
    }
  | {
      call: 'chooseCouncil';
      recording: string;
      council: string;
      by: WhoDecided;
      atClock: number;
    }
  | { call: 'importRecording'; council: string; file: string; atClock: number };
export type FinishingCall = WhatTheFinishingIsAsked['call'];

/** What the call asked for, or a finished sentence for the officer. */
export type FinishingAnswer =
  | { ok: true; recordings?: Recording[]; imported?: Imported; log?: LogToSupport }
  | { ok: false; message: string };

/** The new recording's id, or why there is none; both null when no file was chosen. */
export type Imported = { recording: string | null; refused: ImportRefused | null };

/** Calendar milliseconds, 0 for none. */
export type LogToSupport = { owedSince: number; sentAt: number };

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
