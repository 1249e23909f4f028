/** What the Broadcast page is shown, made anew of what the controller knows after each change. */
import type { NetworkCheckResult } from '../../../protocol/captureProtocol.ts';
import type { Recording } from '../../../protocol/finishProtocol.ts';
import type { CaptureFormat, DeviceCaptureStatus } from '../../capture/deviceCapture.ts';
import type { ControlRow } from '../../../protocol/controlRow.ts';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import type { NoAddressBecause } from '../words/networkCheck.ts';
import type { SendingNotice } from '../words/sending.ts';
import type { CaptureQuestion } from './decisions/captureQuestion.ts';

/** One may run at a time. */
export type BroadcastStep =
  | 'preparing'
  | 'cancelling'
  | 'starting'
  | 'stopping'
  | 'stoppingElsewhere'
  | 'handingOver'
  | 'carryingOn'
  | 'endingLost'
  | 'startingAgain'
  | 'pausing'
  | 'endingThePause';

export type BroadcastControllerState = {
  canCapture: boolean;
  capture: DeviceCaptureStatus;
  /** True too where there is nothing to hear. */
  captureHeard: boolean;
  captureNotAnswering: boolean;
  captureMayBeStartedAgain: boolean;
  canCheckTheNetwork: boolean;
  fromABrowser: boolean;
  meetings: MeetingsRead;
  row: ControlRow | null;
  format: CaptureFormat;
  busy: BroadcastStep | null;
  problem: string | null;
  /** Another meeting is prepared: shall this one be broadcast from here instead? */
  askingAbout: WindowMeeting | null;
  /** Public broadcast is on, but vorbels could not start the stream to listeners. */
  listenersCannotHear: boolean;
  /** Cut short, and only the officer knows whether it still goes on. */
  lostMeeting: Recording | null;
  question: CaptureQuestion | null;
  stopAsked: boolean;
  cancelAsked: boolean;
  sendingNotices: SendingNotice[];
  networkCheck: NetworkCheck | null;
  testingTheNetwork: boolean;
  networkCheckProblem: string | null;
  publicBroadcast: MeetingSwitch;
  transcription: MeetingSwitch;
  pauseLine: string | null;
  resumeOffered: boolean;
  after: AfterThePanel | null;
  afterRecordings: Recording[];
  recordingsToLookAt: number;
  councilsNotKnown: ReadonlySet<string>;
  unprepareOwed: { meetingId: number } | null;
  /** Somebody known can decide about recordings. */
  canAnswer: boolean;
};

export type MeetingsRead =
  | { read: 'loading' }
  | { read: 'loaded'; meetings: WindowMeeting[] }
  | { read: 'failed'; message: string };

export type MeetingSwitch = {
  /** Null while it is not known. */
  on: boolean | null;
  changing: boolean;
  asking: boolean;
  problem: string | null;
  answerLost: boolean;
};

export type NetworkCheck = {
  results: NetworkCheckResult[];
  testedAt: number;
  noAddressBecause: NoAddressBecause | null;
};

/** What the page shows once a broadcast is over. */
export type AfterThePanel =
  | { shows: 'stopped'; stopped: StoppedSummaryFacts }
  | { shows: 'recordings'; first: string | null; choosingFor: string | null };

export type Witness = 'waiting' | 'confirmed' | 'notConfirmed';

export type StoppedSummaryFacts = {
  meetingId: number;
  meetingTitle: string | null;
  recording: string | null;
  recordedSeconds: number | null;
  stopTaken: Exclude<Witness, 'waiting'>;
  nothingArriving: Witness;
  playerFinished: Witness;
  recordingSaved: Witness;
  recordedOnly: boolean;
  /** vorbels's start of the broadcast, by its own clock. */
  startedAtVorbelsMs: number | null;
  stoppedAtClock: number;
  /** Only for a broadcast that the browser itself made. */
  relayCopy?: Exclude<Witness, 'waiting'>;
  relayCopyStopped?: true;
  /** More than the last moment of it. */
  lostSeconds?: number;
  fromAnotherSystem?: true;
};
