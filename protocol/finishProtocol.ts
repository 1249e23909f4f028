/** The words and records that the main process, the finishing process and the screens share. */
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
  /** Waits for a person to decide: it is neither sent nor counted as not needed. */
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

/** The size of the largest recording that ve-zevoda takes. */
export const IMPORTED_AT_MOST_BYTES = 2 * 1024 ** 3;

/** How long a computer keeps what the archive has, or what somebody took off the list. */
export const KEPT_FOR_MILLISECONDS = 30 * 24 * 60 * 60 * 1000;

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

/** Stands in a person's place for a recording that is not being uploaded. */
export const NOBODY = 0;

/** Who pressed a button about a recording: the person's id at the server, above 0, and the name. */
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
  /** True when its join failed and is not tried again for now. */
  joinFailed: boolean;
  /** When the last sound was recorded that is known to be the meeting's. */
  lastSoundAt: number;
  /** When the last sound was recorded in any part, the meeting's or not. */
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

/**
 * Which recording the capture held when the main process last heard of it. Nothing is said while
 * that may be out of date.
 */
export type HeldByTheCapture =
  | { said: false }
  | {
      said: true;
      recording: string | null;
      /** The id of the running capture process, or null when none runs. */
      pid: number | null;
      broadcasting: boolean;
    };

/** While nothing is said, a broadcast is assumed: no upload may take its share of the line. */
export function countsAsBroadcasting(held: HeldByTheCapture): boolean {
  return !held.said || held.broadcasting;
}

/** The new recording's id, or why there is none; both null when no file was chosen. */
export type Imported = { recording: string | null; refused: ImportRefused | null };

/**
 * Since when a log waits to be sent, and when the last one was sent, in calendar milliseconds. 0
 * stands for none.
 */
export type LogToSupport = { owedSince: number; sentAt: number };

/** Where recordings are finished: vorbels, and ve-zevoda for their files. */
export type FinishWithAddresses = { vorbelsAddress: string; uploadAddress: string };
