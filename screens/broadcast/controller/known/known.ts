/** All that the broadcast controller knows, of which each record has one module that writes it. */
import { NOT_CAPTURING } from '../../../../protocol/captureProtocol.ts';
import {
  DEFAULT_CAPTURE_FORMAT,
  type CaptureFormat,
  type DeviceCaptureStatus,
} from '../../../capture/deviceCapture.ts';
import type { WindowMeeting } from '../../../vorbels/meetings/windowMeeting.ts';
import type { StopToShow } from '../broadcastMemory.ts';
import type { GivenByTheShell } from '../controllerParts.ts';
import type { BroadcastStep } from '../controllerState.ts';
import type { StatusWaiter } from '../steps/statusWaiter.ts';
import { nothingAfterYet, type ShownAfter } from './afterThePanel.ts';
import { nothingDecidedYet, type Decisions } from './decisions.ts';
import { noMeetingsYet, type MeetingsListed } from './meetings.ts';
import { noNetworkCheckYet, type NetworkChecked } from './networkChecked.ts';
import { noRecordingsYet, type RecordingsRead } from './recordings.ts';
import { noRowYet, type RowRead } from './row.ts';
import { noSwitchesYet, type SwitchesRead } from './switches.ts';

export type HeldStep = {
  name: BroadcastStep;
  /** A retry or a check in the background, which the page doesn't show. */
  quiet: boolean;
  /** A Stop pressed meanwhile, until the capture has answered it: the step goes no further before. */
  stopping: Promise<void> | null;
  /** By a Stop: it ends after its present wait, without touching anything more. */
  interrupted: boolean;
};

export type StepUnderWay = Readonly<HeldStep>;

/**
 * Only the module named above a record writes it, which takes it as its plain type to do so. To all
 * others it is `Readonly`: they call that module's functions.
 */
export type Known = {
  // broadcastController.ts
  /** The person signed out or chose another council: no later answer counts. */
  ended: boolean;
  given: GivenByTheShell;
  anotherSystem: Readonly<HeldOfAnotherSystem>;

  // statusIntake.ts
  status: DeviceCaptureStatus;
  heard: Readonly<HeldOfHearing>;

  // steps/
  /** steps.ts */
  steps: Readonly<HeldSteps>;
  /** theCapture.ts */
  asked: Readonly<HeldAsks>;
  /** preparing.ts */
  preparing: Readonly<HeldPreparing>;
  /** pausing.ts */
  pause: Readonly<HeldPause>;
  /** lostBroadcast.ts */
  lost: Readonly<HeldLoss>;

  row: RowRead;
  meetings: MeetingsListed;
  switches: SwitchesRead;
  silenceAlert: Readonly<SilenceAlert>;

  recordings: RecordingsRead;
  decisions: Decisions;

  network: NetworkChecked;
  after: ShownAfter;
};

export type HeldOfAnotherSystem = {
  /** The meeting's sound comes from there, and it holds the broadcast. */
  holds: boolean;
  /** The meeting whose sound comes from there. */
  meeting: WindowMeeting | null;
};

export type HeldOfHearing = {
  first: DeviceCaptureStatus | null;
  notAnswering: boolean;
  mayBeStartedAgain: boolean;
};

export type HeldSteps = {
  now: StepUnderWay | null;
  ended: number;
  /** The step that the officer pressed, while it waits for another to end. */
  pressed: { name: BroadcastStep; begin(): Promise<void> } | null;
  problem: string | null;
  unprepareOwed: { meetingId: number } | null;
};

/** What was asked of the capture, and is still to come of it. */
export type HeldAsks = {
  /** Its end is no surprise. */
  endExpected: boolean;
  /** A Stop was taken by the capture, which isn't idle yet. */
  stopTaken: boolean;
  /** Once no step runs. */
  stopToShow: StopToShow | null;
  waiter: StatusWaiter | null;
};

export type HeldPreparing = { format: CaptureFormat; askingAbout: WindowMeeting | null };

export type HeldPause = {
  line: string | null;
  resumeOffered: boolean;
  /** vorbels has not been told of the pause yet. */
  toTell: boolean;
  notSeen: boolean;
  /** What is to be told should a pause end that the capture would not end. */
  onceEnded: { line: string | null } | null;
  /** The meeting of a capture that went live already paused. */
  wentLivePaused: number | null;
};

export type HeldLoss = { carryOnAgain: boolean; checkTheQuestionAgain: boolean };

/** The last that support was sent, by the monotonic clock. Written by `silenceAlert.ts`. */
export type SilenceAlert = { meetingId: number | null; sentAt: number };

export function nothingKnownYet(given: GivenByTheShell): Known {
  return {
    ended: false,
    given,
    anotherSystem: { holds: false, meeting: null },
    status: NOT_CAPTURING,
    heard: { first: null, notAnswering: false, mayBeStartedAgain: false },
    steps: { now: null, ended: 0, pressed: null, problem: null, unprepareOwed: null },
    asked: { endExpected: false, stopTaken: false, stopToShow: null, waiter: null },
    preparing: { format: DEFAULT_CAPTURE_FORMAT, askingAbout: null },
    pause: {
      line: null,
      resumeOffered: true,
      toTell: false,
      notSeen: false,
      onceEnded: null,
      wentLivePaused: null,
    },
    lost: { carryOnAgain: false, checkTheQuestionAgain: false },
    row: noRowYet(),
    meetings: noMeetingsYet(),
    switches: noSwitchesYet(),
    silenceAlert: { meetingId: null, sentAt: 0 },
    recordings: noRecordingsYet(),
    decisions: nothingDecidedYet(),
    network: noNetworkCheckYet(),
    after: nothingAfterYet(),
  };
}
