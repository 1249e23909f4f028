/**
 * All that the broadcast controller knows. `Held` is its memory, which only the controller's own
 * modules change; `BroadcastControllerState` is what the Broadcast page is shown, made of it anew
 * after each change.
 */
import { NOT_CAPTURING, type NetworkCheckResult } from '../../../protocol/captureProtocol.ts';
import type { Recording } from '../../../protocol/finishProtocol.ts';
import {
  DEFAULT_CAPTURE_FORMAT,
  type CaptureFormat,
  type DeviceCaptureStatus,
} from '../../capture/deviceCapture.ts';
import type { CtrlState } from '../../vorbels/broadcasts/ctrlState.ts';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import type { NoAddressBecause } from '../words/networkCheck.ts';
import type { SendingNotice } from '../words/sending.ts';
import type { StopToShow } from './broadcastMemory.ts';
import type { CaptureQuestion } from './decisions/captureQuestion.ts';
import type { GivenByTheShell } from './controllerParts.ts';
import type { RecordingsDecision } from './decisions/decideOnTheRecordings.ts';
import type { StatusWaiter } from './steps/statusWaiter.ts';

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

export type StepUnderWay = {
  readonly name: BroadcastStep;
  /** A retry or a check in the background, which the page doesn't show. */
  quiet: boolean;
  /** A Stop pressed meanwhile, until the capture has answered it: the step goes no further before. */
  stopping: Promise<void> | null;
  /** By a Stop: it ends after its present wait, without touching anything more. */
  interrupted: boolean;
};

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
  row: CtrlState | null;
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
  fromAnotherSystem?: true;
};

export type Held = {
  /** The person signed out or chose another council: no later answer counts. */
  ended: boolean;
  given: GivenByTheShell;

  // The capture.
  status: DeviceCaptureStatus;
  firstStatus: DeviceCaptureStatus | null;
  notAnswering: boolean;
  mayBeStartedAgain: boolean;
  /** Asked for here, so that its end is no surprise. */
  stopExpected: boolean;
  /** Taken by the capture, which isn't idle yet. */
  stopPressed: boolean;
  waiter: StatusWaiter | null;
  format: CaptureFormat;
  recordedSeconds: Map<string, number>;

  // The step.
  step: StepUnderWay | null;
  stepsEnded: number;
  /** The step that the officer pressed, while it waits for another to end. */
  pressed: { name: BroadcastStep; begin(): Promise<void> } | null;
  stopAfterTheStep: StopToShow | null;
  problem: string | null;

  // vorbels.
  meetings: MeetingsRead;
  meetingsReads: number;
  /** The day, in London, whose meetings they are. */
  meetingsOf: string;
  row: CtrlState | null;
  /** Each read is numbered, so that an old answer never overwrites a newer one, or a change. */
  rowReads: number;
  rowTaken: number;
  publicTaken: number;
  startedAtVorbelsMs: number | null;
  askingAbout: WindowMeeting | null;
  unprepareOwed: { meetingId: number } | null;
  listenersCannotHear: boolean;
  silenceAlert: { meetingId: number; sentAt: number } | null;

  // Recordings, and what is decided about them.
  recordings: Recording[];
  recordingsReads: number;
  recordingsTaken: number;
  /** Those read while the capture was idle. */
  recordingsToDecideOn: Recording[] | null;
  unfinishedSeen: ReadonlySet<string>;
  /** Counts the times that an unfinished recording was seen first. */
  recordingsGeneration: number;
  /** The generation when the row was asked for: only a row asked for since may end a meeting. */
  rowGeneration: number;
  /** Raised where the same facts must be decided on again. */
  decisionsAsked: number;
  decision: RecordingsDecision;
  decisionsMade: number;
  /** What was last acted on, so that it is done once. */
  lastDecisionDone: string;
  /** Carried on by itself once, or given up. */
  alreadyTried: Set<string>;
  /** The capture would not take them as over. */
  notFinished: Set<string>;
  timesResumed: Map<string, number>;
  carryOnAgain: boolean;
  checkTheQuestionAgain: boolean;
  /** The meeting's sound comes from another system, which holds the broadcast. */
  anotherSystemHolds: boolean;

  // The pause.
  pauseLine: string | null;
  resumeOffered: boolean;
  /** vorbels has not been told of the pause yet. */
  pauseToTell: boolean;
  pauseNotSeen: boolean;
  /** The meeting of a capture that went live already paused. */
  wentLivePaused: number | null;

  // The switches.
  publicBroadcast: MeetingSwitch;
  transcription: MeetingSwitch;
  transcriptionOf: { meetingId: number; on: boolean | null } | null;
  transcriptionReads: number;
  transcriptionTaken: number;
  /** The meeting whose sound comes from another system. */
  switchesMeeting: WindowMeeting | null;

  networkCheck: NetworkCheck | null;
  testingTheNetwork: boolean;
  networkCheckProblem: string | null;

  // After a broadcast.
  after: AfterThePanel | null;
  stopsShown: number;
  councilsKnown: Map<string, boolean | 'asking'>;
  /** When each recording was first seen being sent, by the monotonic clock. */
  seenBeingSent: Map<string, number>;
};

export const SWITCH_NOT_READ: MeetingSwitch = {
  on: null,
  changing: false,
  asking: false,
  problem: null,
  answerLost: false,
};

export function newHeld(given: GivenByTheShell): Held {
  return {
    ended: false,
    given,

    status: NOT_CAPTURING,
    firstStatus: null,
    notAnswering: false,
    mayBeStartedAgain: false,
    stopExpected: false,
    stopPressed: false,
    waiter: null,
    format: DEFAULT_CAPTURE_FORMAT,
    recordedSeconds: new Map(),

    step: null,
    stepsEnded: 0,
    pressed: null,
    stopAfterTheStep: null,
    problem: null,

    meetings: { read: 'loading' },
    meetingsReads: 0,
    meetingsOf: '',
    row: null,
    rowReads: 0,
    rowTaken: 0,
    publicTaken: 0,
    startedAtVorbelsMs: null,
    askingAbout: null,
    unprepareOwed: null,
    listenersCannotHear: false,
    silenceAlert: null,

    recordings: [],
    recordingsReads: 0,
    recordingsTaken: 0,
    recordingsToDecideOn: null,
    unfinishedSeen: new Set(),
    recordingsGeneration: 0,
    rowGeneration: -1,
    decisionsAsked: 0,
    decision: { do: 'nothing' },
    decisionsMade: 0,
    lastDecisionDone: '',
    alreadyTried: new Set(),
    notFinished: new Set(),
    timesResumed: new Map(),
    carryOnAgain: false,
    checkTheQuestionAgain: false,
    anotherSystemHolds: false,

    pauseLine: null,
    resumeOffered: true,
    pauseToTell: false,
    pauseNotSeen: false,
    wentLivePaused: null,

    publicBroadcast: SWITCH_NOT_READ,
    transcription: SWITCH_NOT_READ,
    transcriptionOf: null,
    transcriptionReads: 0,
    transcriptionTaken: 0,
    switchesMeeting: null,

    networkCheck: null,
    testingTheNetwork: false,
    networkCheckProblem: null,

    after: null,
    stopsShown: 0,
    councilsKnown: new Map(),
    seenBeingSent: new Map(),
  };
}
