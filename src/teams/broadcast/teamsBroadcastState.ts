/** What is known of a meeting that Teams streams, and what its pages show of it. */
import type { OnAirJudgement } from '../../../protocol/captureProtocol.ts';
import { judgeOnAirFromTheStream } from '../../broadcast/anotherSystem/judgeOnAir.ts';
import type { PublishDetails } from '../../broadcast/anotherSystem/publishDetails.ts';
import {
  type MeetingsRead,
  type MeetingSwitch,
  SWITCH_NOT_READ,
} from '../../broadcast/controller/controllerState.ts';
import type { HeldSwitches } from '../../broadcast/controller/meetingSwitches.ts';
import type { StreamHealth } from '../../vorbels/broadcast/streamHealth.ts';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';

export type TeamsStep =
  | 'preparing'
  | 'cancelling'
  | 'starting'
  | 'stopping'
  | 'pausing'
  | 'resuming';

export type MeetingInHand = {
  phase: 'idle' | 'prepared' | 'live' | 'stopped';
  /** 0 while there is none. */
  meetingId: number;
  meetingTitle: string | null;
};

export type MeetingToBroadcast = Pick<WindowMeeting, 'id' | 'title'>;

export type TeamsBroadcastState = MeetingInHand & {
  /** Today's. */
  meetings: MeetingsRead;
  publishDetails: PublishDetails | null;
  /** The last answer, while it is fresh. */
  stream: StreamHealth | null;
  onAir: OnAirJudgement;
  paused: boolean;
  /** Told on air, after a resume that began a new broadcast. */
  resumeNotice: string | null;
  busy: TeamsStep | null;
  problem: string | null;
  /** Another meeting is prepared: shall this one be broadcast instead? */
  askingAbout: MeetingToBroadcast | null;
  noLongerPrepared: boolean;
  listenersCannotHear: boolean;
  startedAtVorbelsMs: number | null;
  /** Null while it is not known. */
  transcriptionOffered: boolean | null;
  transcription: MeetingSwitch;
  publicBroadcast: MeetingSwitch;
  /** Teams' picture goes to listeners too. */
  video: boolean;
  /** Just now. */
  stoppedMeeting: { meetingId: number; meetingTitle: string | null } | null;
};

const STREAM_ANSWER_FRESH_MILLISECONDS = 15_000;

export const IDLE: MeetingInHand = { phase: 'idle', meetingId: 0, meetingTitle: null };

/** What a meeting leaves behind when it is over or cancelled: nothing. */
export const NOTHING_YET = {
  stoppedMeeting: null,
  problem: null,
  publishDetails: null,
  noDetailsBecause: null,
  stream: null,
  resumeNotice: null,
  listenersCannotHear: false,
  paused: false,
  stillLive: true,
  noLongerPrepared: false,
  startedAtVorbelsMs: null,
} as const;

/** All that it knows. */
export type Held = HeldSwitches &
  Pick<
    TeamsBroadcastState,
    | 'meetings'
    | 'publishDetails'
    | 'paused'
    | 'resumeNotice'
    | 'problem'
    | 'askingAbout'
    | 'noLongerPrepared'
    | 'listenersCannotHear'
    | 'startedAtVorbelsMs'
    | 'transcriptionOffered'
    | 'video'
    | 'stoppedMeeting'
  > & {
    inHand: MeetingInHand;
    /** Whether a meeting is under way at vorbels was seen. */
    isStartChecked: boolean;
    step: TeamsStep | null;
    stepsEnded: number;
    /** Why a meeting that was taken up has no publish details yet. */
    noDetailsBecause: string | null;
    meetingsReads: number;
    stream: { answer: StreamHealth | null; readAt: number } | null;
    stillLive: boolean;
    wentLiveAt: number;
  };

export function newHeld(): Held {
  return {
    ...NOTHING_YET,
    ended: false,
    inHand: IDLE,
    isStartChecked: false,
    step: null,
    stepsEnded: 0,
    askingAbout: null,
    meetings: { read: 'loading' },
    meetingsReads: 0,
    wentLiveAt: 0,
    video: true,
    transcriptionOffered: null,
    publicBroadcast: SWITCH_NOT_READ,
    publicTaken: 0,
    rowReads: 0,
    transcription: SWITCH_NOT_READ,
    transcriptionOf: null,
    transcriptionReads: 0,
    transcriptionTaken: 0,
  };
}

export function shownOf(held: Held, now: number): TeamsBroadcastState {
  const { inHand, stream: last, stillLive, paused, transcription, transcriptionOf } = held;
  const isFresh = last !== null && now - last.readAt <= STREAM_ANSWER_FRESH_MILLISECONDS;
  const stream = isFresh ? last.answer : null;
  const isPrepared = inHand.phase === 'prepared';
  return {
    ...inHand,
    meetings: held.meetings,
    publishDetails: held.publishDetails,
    stream,
    onAir:
      stillLive && paused
        ? 'paused'
        : judgeOnAirFromTheStream({
            stillLive,
            answer: stream?.roomConnected === false ? { ...stream, bytesInRate: 0 } : stream,
            millisecondsSinceGoLive: now - held.wentLiveAt,
          }),
    paused,
    resumeNotice: held.resumeNotice,
    busy: held.step,
    problem: held.problem ?? (isPrepared ? held.noDetailsBecause : null),
    askingAbout: held.askingAbout,
    noLongerPrepared: isPrepared && held.noLongerPrepared,
    listenersCannotHear: held.listenersCannotHear,
    startedAtVorbelsMs: held.startedAtVorbelsMs,
    transcriptionOffered: held.transcriptionOffered,
    transcription: {
      ...transcription,
      on: transcriptionOf?.meetingId === inHand.meetingId ? transcriptionOf.on : null,
    },
    publicBroadcast: held.publicBroadcast,
    video: held.video,
    stoppedMeeting: held.stoppedMeeting,
  };
}
