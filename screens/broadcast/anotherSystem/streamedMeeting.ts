/**
 * The life of a meeting that another system streams to vorbels. This device has no part in its sound:
 * vorbels is told what the officer asks for, and followed meanwhile.
 *
 *     idle → prepared → live → idle
 *
 * Only one step runs at a time, and a row that was read before a step had ended is not taken in: it
 * would undo the step. Whoever has such meetings says in `parts` where one is streamed to, and adds what
 * it knows besides.
 */
import type { OnAirJudgement } from '../../../protocol/captureProtocol.ts';
import { every, type Timers } from '../../../protocol/timers.ts';
import type { Readable } from '../../kit/state/store.ts';
import {
  isLiveFor,
  liveMeetingId,
  preparedMeetingId,
  type ControlRow,
} from '../../../protocol/controlRow.ts';
import type { StreamHealth } from '../../vorbels/broadcasts/streamHealth.ts';
import { isSessionLost, VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import { meetingKnownBy, type WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import type { MeetingsRead } from '../controller/controllerState.ts';
import { isNoAnswer, messageOf } from '../controller/failures.ts';
import { createWatches, whileSo, type Watch } from '../../kit/state/watches.ts';
import { GO_LIVE_GRACE_MILLISECONDS, judgeOnAirFromTheStream } from './judgeOnAir.ts';
import { stoppedGettingReadyText } from '../words/steps.ts';
import { createMeetingOrders, type MeetingOrdersParts } from './meetingOrders.ts';
import type { PublishDetails } from './publishDetails.ts';
import { readAgainAndAgain } from './readAgainAndAgain.ts';

export type StreamedMeetingParts<State> = MeetingOrdersParts & {
  vorbels: { readStreamHealth(council: string): Promise<StreamHealth | null> };
  readThePublishDetails(token: string): Promise<PublishDetails>;
  isFromTeams: boolean;
  /** Today's, for their titles. */
  meetings(): MeetingsRead;
  /** One that was begun before is then taken up as vorbels has it. Null until it is known. */
  mayBeUnderWay(): boolean | null;
  /**
   * Whatever the council has on air is then shown, whoever took it there: nothing else on the page
   * could stop it.
   */
  takesUpWhatIsOnAir(): boolean;
  /** Looked at with its own. */
  watches: readonly Watch[];
  prepared(meeting: WindowMeeting): void;
  /** Stopped, cancelled or handed over. */
  letGo(): void;
  stopped(meeting: StoppedMeeting): void;
  /** `asked`: by a step, which was not carried out. */
  sessionLost(asked: boolean): void;
  shown(state: StreamedMeetingState): State;
  timers: Timers;
  monotonicNow(): number;
};

export type StreamedMeetingStep =
  | 'preparing'
  | 'cancelling'
  | 'starting'
  | 'stopping'
  | 'pausing'
  | 'resuming';

export type MeetingInHand = {
  phase: 'idle' | 'prepared' | 'live';
  /** 0 while idle. */
  meetingId: number;
  meetingTitle: string | null;
};

export type StoppedMeeting = Omit<MeetingInHand, 'phase'> & { startedAtVorbelsMs: number | null };

type Known = {
  publishDetails: PublishDetails | null;
  reachesVorbels: boolean | null;
  /** As vorbels has it. */
  paused: boolean;
  problem: string | null;
  /** Another meeting is prepared: shall this one be broadcast instead? */
  askingAbout: WindowMeeting | null;
  noLongerPrepared: boolean;
  listenersCannotHear: boolean;
  startedAtVorbelsMs: number | null;
  /** The picture goes to listeners too. */
  video: boolean;
};

export type StreamedMeetingState = MeetingInHand &
  Known & {
    /** The last answer, while it is fresh. */
    stream: StreamHealth | null;
    onAir: OnAirJudgement;
    busy: StreamedMeetingStep | null;
  };

/** All that it knows. */
type Held = Known & {
  ended: boolean;
  inHand: MeetingInHand;
  /** Whether a meeting is under way at vorbels was seen. */
  isStartChecked: boolean;
  step: StreamedMeetingStep | null;
  stepsEnded: number;
  /** Why a meeting that was taken up has no publish details yet. */
  noDetailsBecause: string | null;
  stream: { answer: StreamHealth; readAt: number } | null;
  stillLive: boolean;
  wentLiveAt: number;
};

export type StreamedMeetingActions = {
  broadcast(meeting: WindowMeeting): void;
  prepareAgain(): void;
  carryOn(): void;
  leaveIt(): void;
  cancel(): void;
  setVideo(on: boolean): void;
  start(): void;
  stop(): void;
};

export type StreamedMeeting<State> = Readable<State> & {
  readonly held: Held;
  actions: StreamedMeetingActions;
  /** To be called after each change of what is held, here or by its owner. */
  changed(): void;
  /** Dropped while another runs. */
  runStep(step: StreamedMeetingStep, body: () => Promise<void>): Promise<void>;
  /** It is prepared at vorbels already. */
  takeOver(meeting: WindowMeeting): void;
  letGo(): void;
  end(): void;
};

const STREAM_ANSWER_FRESH_MILLISECONDS = 15_000;
const DRAWN_WHILE_LIVE_EVERY_MILLISECONDS = 1000;
const SESSION_OVER = 401;
const IDLE: MeetingInHand = { phase: 'idle', meetingId: 0, meetingTitle: null };

/** What a meeting leaves behind: nothing. */
const NOTHING_YET = {
  inHand: IDLE,
  problem: null,
  askingAbout: null,
  publishDetails: null,
  noDetailsBecause: null,
  stream: null,
  reachesVorbels: null,
  listenersCannotHear: false,
  paused: false,
  stillLive: true,
  noLongerPrepared: false,
  startedAtVorbelsMs: null,
  video: false,
} as const;

export function createStreamedMeeting<State>(
  parts: StreamedMeetingParts<State>,
): StreamedMeeting<State> {
  const { council, vorbels, readTheRow, timers, monotonicNow } = parts;
  const held: Held = {
    ...NOTHING_YET,
    ended: false,
    isStartChecked: false,
    step: null,
    stepsEnded: 0,
    wentLiveAt: 0,
  };
  const listeners = new Set<() => void>();
  const orders = createMeetingOrders({ ...parts, token });
  const watches = createWatches([...watchesOf(), ...parts.watches]);
  let shown: State | null = null;

  function changed(): void {
    if (held.ended) return;
    watches.look();
    shown = null;
    for (const listener of listeners) listener();
  }

  function watchesOf(): Watch[] {
    return [
      {
        // Again after each step: one that was refused may have met another meeting on air.
        key: () => (isLookingForOne() ? String(held.stepsEnded) : null),
        begin: () => readAgainAndAgain(timers, isLookingForOne, lookForOne),
      },
      {
        key: () => {
          const { phase, meetingId } = held.inHand;
          return phase === 'idle' ? null : `${phase} ${meetingId}`;
        },
        begin: () => follow(held.inHand),
      },
      {
        key: () => whileSo(held.inHand.phase === 'live'),
        // The judgement changes with the time alone.
        begin: () => every(timers, DRAWN_WHILE_LIVE_EVERY_MILLISECONDS, changed),
      },
      {
        key: () => (held.inHand.meetingTitle === null ? titleOf(held.inHand.meetingId) : null),
        begin() {
          held.inHand = { ...held.inHand, meetingTitle: titleOf(held.inHand.meetingId) };
        },
      },
    ];
  }

  function listed(meetingId: number): WindowMeeting | undefined {
    const meetings = parts.meetings();
    return meetings.read === 'loaded'
      ? meetings.meetings.find(({ id }) => id === meetingId)
      : undefined;
  }

  function titleOf(meetingId: number): string | null {
    return listed(meetingId)?.title || null;
  }

  async function token(): Promise<string> {
    const now = await parts.token();
    // What ends a meeting goes on; nothing is begun for somebody who has left.
    const isBeginning = held.step === 'preparing' || held.step === 'starting';
    if (held.ended && isBeginning) throw new VorbelsError(SESSION_OVER, 'Signed out');
    return now;
  }

  async function runStep(step: StreamedMeetingStep, body: () => Promise<void>): Promise<void> {
    if (held.step !== null || held.ended) return;
    held.step = step;
    held.problem = null;
    changed();
    try {
      await body();
    } catch (failure) {
      if (isSessionLost(failure)) parts.sessionLost(true);
      else held.problem = messageOf(failure);
    }
    held.step = null;
    held.stepsEnded += 1;
    changed();
  }

  function isLookingForOne(): boolean {
    if (held.ended || held.step !== null) return false;
    return held.isStartChecked
      ? held.inHand.phase === 'idle' && parts.takesUpWhatIsOnAir()
      : parts.mayBeUnderWay() !== null;
  }

  async function lookForOne(counts: () => boolean): Promise<void> {
    if (parts.mayBeUnderWay()) {
      const { stepsEnded } = held;
      const row = await readTheRow().catch(() => null);
      if (row === null || !counts() || stepsEnded !== held.stepsEnded) return;
      if (held.inHand.phase === 'idle' && parts.mayBeUnderWay()) {
        takeUpIfOnAir(row);
        if (!held.isStartChecked) cameBackTo(row);
      }
    }
    held.isStartChecked = true;
    changed();
  }

  function takeUpIfOnAir(row: ControlRow): void {
    const live = liveMeetingId(row);
    if (live !== null) isOnAir({ meetingId: live, meetingTitle: titleOf(live) }, row);
  }

  /** The screens came back to a meeting that was begun before: it is taken up as vorbels has it. */
  function cameBackTo(row: ControlRow): void {
    const prepared = preparedMeetingId(row);
    if (prepared !== null) isPrepared(listed(prepared) ?? meetingKnownBy(prepared, null));
    held.wentLiveAt = monotonicNow() - GO_LIVE_GRACE_MILLISECONDS - 1;
  }

  function isOnAir(meeting: Omit<MeetingInHand, 'phase'>, row: ControlRow): void {
    held.inHand = { ...meeting, phase: 'live' };
    held.startedAtVorbelsMs = row.startedAtMs;
    held.paused = row.action === 'paused';
    held.wentLiveAt = monotonicNow();
  }

  function isPrepared(meeting: WindowMeeting): void {
    const { id, title } = meeting;
    held.noLongerPrepared = false;
    held.inHand = { phase: 'prepared', meetingId: id, meetingTitle: title || null };
    parts.prepared(meeting);
  }

  function follow(of: MeetingInHand): () => void {
    const isStillInHand = () =>
      !held.ended && held.inHand.phase === of.phase && held.inHand.meetingId === of.meetingId;
    // Each by itself, or where vorbels is slow a newer answer of one would undo every one of the other.
    const stopListening = readAgainAndAgain(timers, isStillInHand, async (counts) => {
      if (held.publishDetails === null) void findThePublishDetails(isStillInHand);
      const health = await vorbels.readStreamHealth(council).then(
        (answer) => ({ answer, reaches: true }),
        (failure: unknown) => ({ answer: null, reaches: !isNoAnswer(failure) }),
      );
      if (!counts()) return;
      held.reachesVorbels = health.reaches;
      // Silence doesn't replace the last answer, which grows old by itself.
      if (health.answer !== null) held.stream = { answer: health.answer, readAt: monotonicNow() };
      changed();
    });
    const stopReading = readAgainAndAgain(timers, isStillInHand, async (counts) => {
      const { stepsEnded } = held;
      const row = await readTheRow().catch(() => null);
      if (row !== null && counts() && stepsEnded === held.stepsEnded) takeInTheRow(row, of);
    });
    return () => {
      stopListening();
      stopReading();
    };
  }

  function takeInTheRow(row: ControlRow, { phase, meetingId }: MeetingInHand): void {
    const isLive = isLiveFor(row, meetingId);
    if (!isLive && givesWayTo(row) && held.step === null) {
      giveWay(
        row,
        phase === 'prepared' ? { id: meetingId, title: held.inHand.meetingTitle } : null,
      );
    } else if (phase === 'prepared') {
      held.noLongerPrepared = !isLive && preparedMeetingId(row) !== meetingId;
      // Started without an answer, or elsewhere: it must be there to be stopped.
      if (isLive && held.step === null) {
        held.problem = null;
        isOnAir(held.inHand, row);
      }
    } else {
      held.stillLive = isLive;
      // A Stop whose answer was lost is no longer in doubt.
      if (!isLive && held.step === null) held.problem = null;
      held.paused = isLive && row.action === 'paused';
      held.startedAtVorbelsMs = row.startedAtMs ?? held.startedAtVorbelsMs;
    }
    changed();
  }

  function givesWayTo(row: ControlRow): boolean {
    const mayGo = held.inHand.phase === 'prepared' || parts.takesUpWhatIsOnAir();
    return liveMeetingId(row) !== null && mayGo;
  }

  /** `wanted`: the meeting that can't be got ready, unless it is itself on air. */
  function giveWay(row: ControlRow, wanted: { id: number; title: string | null } | null): void {
    const isOnAirItself = wanted !== null && isLiveFor(row, wanted.id);
    letGo();
    if (isOnAirItself || parts.takesUpWhatIsOnAir()) takeUpIfOnAir(row);
    if (wanted !== null && !isOnAirItself) held.problem = stoppedGettingReadyText(wanted.title);
  }

  /** Of a meeting that was taken up. They are looked for until they are found. */
  async function findThePublishDetails(isStillWanted: () => boolean): Promise<void> {
    try {
      const details = await parts.readThePublishDetails(await token());
      if (!isStillWanted()) return;
      held.publishDetails = details;
      held.noDetailsBecause = null;
    } catch (failure) {
      if (!isStillWanted()) return;
      if (isSessionLost(failure)) parts.sessionLost(false);
      else held.noDetailsBecause = messageOf(failure);
    }
    changed();
  }

  function prepare(meeting: WindowMeeting, isSure: boolean): Promise<void> {
    return runStep('preparing', async () => {
      held.askingAbout = null;
      const row = await readTheRow();
      held.isStartChecked = true;
      if (givesWayTo(row)) {
        giveWay(row, meeting);
        return;
      }
      const isOnePrepared = orders.isOnePrepared(row);
      if (isOnePrepared && !isSure) {
        held.askingAbout = meeting;
        return;
      }
      const details = await parts.readThePublishDetails(await token());
      await orders.prepare(meeting.id);
      held.publishDetails = details;
      held.noDetailsBecause = null;
      isPrepared(meeting);
    });
  }

  function start(): Promise<void> {
    return runStep('starting', async () => {
      const { inHand, video } = held;
      const options = parts.isFromTeams ? { teams: true, video } : { video };
      const { reachesListeners } = await orders.start(inHand.meetingId, options);
      held.listenersCannotHear = !reachesListeners;
      held.wentLiveAt = monotonicNow();
      held.stillLive = true;
      held.paused = false;
      held.inHand = { ...inHand, phase: 'live' };
    });
  }

  function stop(): Promise<void> {
    return runStep('stopping', async () => {
      const { meetingId, meetingTitle } = held.inHand;
      await orders.stop(meetingId);
      const { startedAtVorbelsMs } = held;
      letGo();
      parts.stopped({ meetingId, meetingTitle, startedAtVorbelsMs });
    });
  }

  function letGo(): void {
    Object.assign(held, NOTHING_YET);
    parts.letGo();
  }

  function asShown(): StreamedMeetingState {
    const { inHand, stream: last, stillLive } = held;
    const isFresh =
      last !== null && monotonicNow() - last.readAt <= STREAM_ANSWER_FRESH_MILLISECONDS;
    const stream = isFresh ? last.answer : null;
    const isNotInTheRoom = parts.isFromTeams && stream?.roomConnected === false;
    const isPrepared = inHand.phase === 'prepared';
    return {
      ...inHand,
      publishDetails: held.publishDetails,
      reachesVorbels: held.reachesVorbels,
      stream,
      onAir: judgeOnAirFromTheStream({
        stillLive,
        answer: isNotInTheRoom ? { ...stream, bytesInRate: 0 } : stream,
        millisecondsSinceGoLive: monotonicNow() - held.wentLiveAt,
      }),
      paused: held.paused,
      busy: held.step,
      problem: held.problem ?? (isPrepared ? held.noDetailsBecause : null),
      askingAbout: held.askingAbout,
      noLongerPrepared: isPrepared && held.noLongerPrepared,
      listenersCannotHear: held.listenersCannotHear,
      startedAtVorbelsMs: held.startedAtVorbelsMs,
      video: held.video,
    };
  }

  return {
    held,
    state: () => (shown ??= parts.shown(asShown())),
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    changed,
    runStep,
    takeOver(meeting) {
      isPrepared(meeting);
      changed();
    },
    letGo() {
      letGo();
      changed();
    },
    actions: {
      broadcast: (meeting) => void prepare(meeting, false),
      prepareAgain() {
        const { phase, meetingId, meetingTitle } = held.inHand;
        if (phase !== 'prepared') return;
        void prepare(listed(meetingId) ?? meetingKnownBy(meetingId, meetingTitle), false);
      },
      carryOn() {
        if (held.askingAbout !== null) void prepare(held.askingAbout, true);
      },
      leaveIt() {
        held.askingAbout = null;
        changed();
      },
      cancel: () =>
        void runStep('cancelling', async () => {
          await orders.unprepare(held.inHand.meetingId);
          letGo();
        }),
      setVideo(on) {
        held.video = on;
        changed();
      },
      // Pressed twice, the second may come once the first is done.
      start() {
        if (held.inHand.phase === 'prepared') void start();
      },
      stop() {
        if (held.inHand.phase === 'live') void stop();
      },
    },
    end() {
      held.ended = true;
      watches.end();
    },
  };
}
