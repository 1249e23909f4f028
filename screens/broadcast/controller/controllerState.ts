/** What the Broadcast page shows. It is made anew after each change. */
import type { NetworkCheckResult } from '../../../protocol/captureProtocol.ts';
import type { Recording } from '../../../protocol/finishProtocol.ts';
import type { CaptureFormat, DeviceCaptureStatus } from '../../capture/deviceCapture.ts';
import type { ControlRow } from '../../../protocol/controlRow.ts';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import type { NoAddressBecause } from '../words/networkCheck.ts';
import type { SendingNotice } from '../words/sending.ts';
import type { CaptureQuestion } from './decisions/captureQuestion.ts';

/** Only one step runs at a time. */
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
  /** True once the capture has reported, and also on a device without one. */
  captureHeard: boolean;
  captureNotAnswering: boolean;
  captureMayBeStartedAgain: boolean;
  canCheckTheNetwork: boolean;
  fromABrowser: boolean;
  meetings: MeetingsRead;
  row: ControlRow | null;
  /** True from the press of a Stop until vorbels has it. */
  isStopOwed: boolean;
  /** The first start of the broadcast, by vorbels's own clock. */
  startedAtVorbelsMs: number | null;
  format: CaptureFormat;
  busy: BroadcastStep | null;
  problem: string | null;
  /**
   * The meeting that the officer pressed while another one is prepared: shall it take that one's
   * place?
   */
  askingAbout: WindowMeeting | null;
  /** True when public broadcast is on but vorbels could not start the stream to listeners. */
  listenersCannotHear: boolean;
  /**
   * A recording that was cut short. Only the officer knows whether its meeting is still going on.
   */
  lostMeeting: Recording | null;
  question: CaptureQuestion | null;
  stopAsked: boolean;
  cancelAsked: boolean;
  sendingNotices: SendingNotice[];
  networkCheck: NetworkCheck | null;
  testingTheNetwork: boolean;
  networkCheckProblem: string | null;
  publicBroadcast: PublicBroadcast;
  transcription: MeetingSwitch;
  pauseLine: string | null;
  resumeOffered: boolean;
  after: AfterThePanel | null;
  afterRecordings: Recording[];
  recordingsToLookAt: number;
  councilsNotKnown: ReadonlySet<string>;
  unprepareOwed: { meetingId: number } | null;
  /** True when it is known who is signed in, and so who decides about recordings. */
  canAnswer: boolean;
};

export type MeetingsRead =
  | { read: 'loading' }
  | { read: 'loaded'; meetings: WindowMeeting[] }
  | { read: 'failed'; message: string };

export type MeetingSwitch = {
  /** Null while the setting isn't known. */
  on: boolean | null;
  changing: boolean;
  asking: boolean;
  problem: string | null;
  answerLost: boolean;
};

export type PublicBroadcast = MeetingSwitch & {
  /**
   * vorbels switched it off, but said that the stream to listeners did not stop. Unlike `problem`,
   * this outlasts a later change that fails.
   */
  streamNotStopped: boolean;
};

export type NetworkCheck = {
  results: NetworkCheckResult[];
  testedAt: number;
  noAddressBecause: NoAddressBecause | null;
};

/** What the page shows after a broadcast is over. */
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
  /** When the broadcast began, by vorbels's clock. */
  startedAtVorbelsMs: number | null;
  stoppedAtClock: number;
  /** Only given for a broadcast that the browser itself made. */
  relayCopy?: Exclude<Witness, 'waiting'>;
  relayCopyStopped?: true;
  /** Only given when more than the last few seconds were lost. */
  lostSeconds?: number;
  fromAnotherSystem?: true;
};
