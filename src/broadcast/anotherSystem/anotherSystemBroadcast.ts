/**
 * A meeting whose sound comes from another system: Teams, Zoom or a room system. This device's
 * capture has no part in it; vorbels is told of the meeting, and says whether sound arrives.
 */
import type { OnAirJudgement } from '../../../protocol/captureProtocol.ts';
import type { Readable } from '../../kit/state/store.ts';
import { every, type Timers } from '../../device/timers.ts';
import {
  isLiveFor,
  liveMeetingId,
  preparedMeetingId,
  type CtrlState,
} from '../../vorbels/broadcast/ctrlState.ts';
import {
  pausedInTeamsAndSilent,
  streamIsLive,
  type StreamHealth,
} from '../../vorbels/broadcast/streamHealth.ts';
import { isSessionLost, messageOf, VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import { meetingKnownBy, type WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import type { AnotherSystemActions as ThisDevicesBroadcast } from '../controller/broadcastController.ts';
import type { BroadcastCalls } from '../controller/controllerParts.ts';
import type { MeetingsRead } from '../controller/controllerState.ts';
import { isNoAnswer } from '../controller/failures.ts';
import { endQuietly } from '../controller/steps/steps.ts';
import { createWatches, whileSo, type Watch } from '../controller/watches.ts';
import { GO_LIVE_GRACE_MILLISECONDS, judgeOnAirFromTheStream } from './judgeOnAir.ts';
import { createMeetingOrders, runOneStep } from './meetingOrders.ts';
import { READ_EVERY_MILLISECONDS, readAgainAndAgain } from './readAgainAndAgain.ts';
import { splitPublishAddress, type PublishDetails } from './publishDetails.ts';

export type SoundFrom = 'thisDevice' | 'anotherSystem';

export type AnotherSystemParts = {
  council: string;
  vorbels: Pick<
    BroadcastCalls,
    | 'currentSessionToken'
    | 'publishAddressFor'
    | 'readCtrlState'
    | 'readWhereToPublish'
    | 'prepareMeeting'
    | 'unprepareMeeting'
    | 'startMeeting'
    | 'stopMeeting'
  > & { readStreamHealth(council: string): Promise<StreamHealth | null> };
  thisDevice: ThisDevicesBroadcast;
  /** This device remembers where the sound last came from. */
  readSoundFrom(): Promise<SoundFrom>;
  keepSoundFrom(soundFrom: SoundFrom): Promise<void>;
  checkSession(): void;
  timers: Timers;
  monotonicNow(): number;
};

export type AnotherSystemStep = 'preparing' | 'cancelling' | 'starting' | 'stopping';

type MeetingInHand = {
  phase: 'idle' | 'prepared' | 'live';
  /** 0 while idle. */
  meetingId: number;
  meetingTitle: string | null;
};

export type AnotherSystemBroadcastState = MeetingInHand & {
  soundFrom: SoundFrom;
  publishDetails: PublishDetails | null;
  /** The last answer, while it is fresh. */
  stream: StreamHealth | null;
  reachesVorbels: boolean | null;
  arriving: boolean;
  onAir: OnAirJudgement;
  busy: AnotherSystemStep | null;
  problem: string | null;
  /** Another meeting is prepared: shall this one be broadcast instead? */
  askingAbout: WindowMeeting | null;
  noLongerPrepared: boolean;
  listenersCannotHear: boolean;
  pausedInTeamsMarked: boolean;
  startedAtVorbelsMs: number | null;
  video: boolean;
};

/** What it follows of this device's own broadcast. */
export type ThisDeviceNow = {
  meetings: MeetingsRead;
  /** Null until its capture was heard. */
  captureIdle: boolean | null;
};

export type MeetingToBroadcast = { id: number; title: string | null };

export type AnotherSystemBroadcast = Readable<AnotherSystemBroadcastState> & {
  follow(now: ThisDeviceNow): void;
  actions: {
    chooseSoundFrom(soundFrom: SoundFrom): void;
    broadcast(meeting: WindowMeeting): void;
    prepareAgain(): void;
    carryOn(): void;
    leaveIt(): void;
    takeOver(meeting: WindowMeeting): void;
    handBack(): void;
    cancel(): void;
    setVideo(on: boolean): void;
    start(): void;
    stop(): void;
  };
  end(): void;
};

const STREAM_ANSWER_FRESH_MILLISECONDS = 15_000;
const DRAWN_WHILE_LIVE_EVERY_MILLISECONDS = 1000;
const IDLE: MeetingInHand = { phase: 'idle', meetingId: 0, meetingTitle: null };

/** All that it knows. */
type Held = {
  ended: boolean;
  inHand: MeetingInHand;
  /** Null until the kept choice was read. */
  soundFrom: SoundFrom | null;
  isStartChecked: boolean;
  step: AnotherSystemStep | null;
  problem: string | null;
  askingAbout: WindowMeeting | null;
  publishDetails: PublishDetails | null;
  stream: { answer: StreamHealth | null; readAt: number } | null;
  reachesVorbels: boolean | null;
  stillLive: boolean;
  /** The meeting that vorbels no longer has prepared. */
  noLongerPrepared: number;
  listenersCannotHear: boolean;
  startedAtVorbelsMs: number | null;
  wentLiveAt: number;
  video: boolean;
  thisDevice: ThisDeviceNow;
};

export function createAnotherSystemBroadcast(parts: AnotherSystemParts): AnotherSystemBroadcast {
  const { council, vorbels, thisDevice, timers, monotonicNow } = parts;
  const held: Held = {
    ended: false,
    inHand: IDLE,
    soundFrom: null,
    isStartChecked: false,
    step: null,
    problem: null,
    askingAbout: null,
    publishDetails: null,
    stream: null,
    reachesVorbels: null,
    stillLive: true,
    noLongerPrepared: 0,
    listenersCannotHear: false,
    startedAtVorbelsMs: null,
    wentLiveAt: 0,
    video: false,
    thisDevice: { meetings: { read: 'loading' }, captureIdle: null },
  };
  const listeners = new Set<() => void>();
  const watches = createWatches(watchesOf());
  const orders = createMeetingOrders({
    council,
    vorbels,
    readTheRow: () => vorbels.readCtrlState(council),
    token,
  });
  let shown: AnotherSystemBroadcastState | null = null;

  function changed(): void {
    if (held.ended) return;
    watches.look();
    shown = null;
    for (const listener of listeners) listener();
  }

  function watchesOf(): Watch[] {
    return [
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
        key: () => {
          const isKnown = held.soundFrom === 'thisDevice' || held.thisDevice.captureIdle !== null;
          return whileSo(held.soundFrom !== null && isKnown && !held.isStartChecked);
        },
        begin() {
          void checkTheStart();
          return every(timers, READ_EVERY_MILLISECONDS, () => void checkTheStart());
        },
      },
      {
        key: () => {
          const isToBeSeen = held.soundFrom === 'anotherSystem' && !held.isStartChecked;
          return String(held.inHand.phase !== 'idle' || isToBeSeen);
        },
        begin: () =>
          thisDevice.holds(
            held.inHand.phase !== 'idle' ||
              (held.soundFrom === 'anotherSystem' && !held.isStartChecked),
          ),
      },
      {
        key: () => {
          const { phase, meetingId, meetingTitle } = held.inHand;
          return phase !== 'idle' && meetingTitle === null ? titleOf(meetingId) : null;
        },
        begin() {
          held.inHand = { ...held.inHand, meetingTitle: titleOf(held.inHand.meetingId) };
        },
      },
    ];
  }

  function titleOf(meetingId: number): string | null {
    const { meetings } = held.thisDevice;
    if (meetings.read !== 'loaded') return null;
    return meetings.meetings.find(({ id }) => id === meetingId)?.title ?? null;
  }

  async function token(): Promise<string> {
    const kept = await vorbels.currentSessionToken();
    // What ends a meeting goes on; nothing is begun for somebody who has left.
    if (held.ended && (held.step === 'preparing' || held.step === 'starting')) endQuietly();
    if (kept === null) throw new VorbelsError(401, 'Signed out');
    return kept;
  }

  async function readThePublishDetails(): Promise<PublishDetails> {
    const { address, user, password } = await vorbels.readWhereToPublish(await token(), council);
    return splitPublishAddress(vorbels.publishAddressFor(council, address), user, password);
  }

  function runStep(step: AnotherSystemStep, body: () => Promise<void>): Promise<void> {
    return runOneStep({ held, changed, checkSession: parts.checkSession }, step, body);
  }

  function choose(soundFrom: SoundFrom): void {
    held.soundFrom = soundFrom;
    parts.keepSoundFrom(soundFrom).catch(() => {});
  }

  function reset(): void {
    held.inHand = IDLE;
    held.problem = null;
    held.publishDetails = null;
    held.stream = null;
    held.reachesVorbels = null;
    held.listenersCannotHear = false;
    held.stillLive = true;
    held.noLongerPrepared = 0;
    held.startedAtVorbelsMs = null;
    held.video = false;
    thisDevice.switchesFor(null);
  }

  function prepare(meeting: WindowMeeting, takeOver: boolean): Promise<void> {
    return runStep('preparing', async () => {
      held.askingAbout = null;
      if ((await orders.isOnePrepared()) && !takeOver) {
        held.askingAbout = meeting;
        return;
      }
      const details = await readThePublishDetails();
      await orders.prepare(meeting.id);
      held.publishDetails = details;
      held.noLongerPrepared = 0;
      held.inHand = {
        phase: 'prepared',
        meetingId: meeting.id,
        meetingTitle: meeting.title || null,
      };
      thisDevice.switchesFor(meeting);
    });
  }

  /** For a meeting that is in hand already. */
  async function fillInThePublishDetails(): Promise<void> {
    const { meetingId } = held.inHand;
    const isStillInHand = () => held.inHand.meetingId === meetingId;
    try {
      const details = await readThePublishDetails();
      if (isStillInHand()) held.publishDetails = details;
    } catch (failure) {
      if (isSessionLost(failure)) parts.checkSession();
      else if (isStillInHand()) held.problem = messageOf(failure);
    }
    changed();
  }

  function follow(of: MeetingInHand): () => void {
    const isStillInHand = () =>
      !held.ended && held.inHand.phase === of.phase && held.inHand.meetingId === of.meetingId;

    return readAgainAndAgain(timers, isStillInHand, async (counts) => {
      const health = await vorbels.readStreamHealth(council).then(
        (answer) => ({ answer, reaches: true }),
        (failure: unknown) => ({ answer: null, reaches: !isNoAnswer(failure) }),
      );
      if (!counts()) return;
      held.reachesVorbels = health.reaches;
      // Silence doesn't replace the last answer, which grows old by itself.
      if (health.answer !== null) held.stream = { answer: health.answer, readAt: monotonicNow() };
      changed();
      const row = await vorbels.readCtrlState(council).catch(() => null);
      if (row !== null && counts()) takeInTheRow(row, of);
    });
  }

  function takeInTheRow(row: CtrlState, { phase, meetingId }: MeetingInHand): void {
    const isLive = isLiveFor(row, meetingId);
    if (phase === 'prepared') {
      held.noLongerPrepared = isLive || preparedMeetingId(row) === meetingId ? 0 : meetingId;
    } else {
      held.stillLive = isLive;
      held.startedAtVorbelsMs = row.startedAtMs ?? held.startedAtVorbelsMs;
    }
    changed();
  }

  /** The screens came back to a meeting that was begun before: it is taken up as vorbels has it. */
  async function checkTheStart(): Promise<void> {
    if (held.soundFrom === 'anotherSystem' && held.thisDevice.captureIdle === true) {
      const row = await vorbels.readCtrlState(council).catch(() => null);
      if (row === null || held.ended || held.isStartChecked) return;
      held.isStartChecked = true;
      const isFree = held.thisDevice.captureIdle && held.inHand.phase === 'idle' && !held.step;
      if (isFree) takeUp(row);
    }
    held.isStartChecked = true;
    changed();
  }

  function takeUp(row: CtrlState): void {
    const live = liveMeetingId(row);
    const prepared = preparedMeetingId(row);
    if (live !== null) {
      held.inHand = { phase: 'live', meetingId: live, meetingTitle: titleOf(live) };
      held.startedAtVorbelsMs = row.startedAtMs;
      held.wentLiveAt = monotonicNow() - GO_LIVE_GRACE_MILLISECONDS - 1;
    } else if (prepared !== null) {
      held.inHand = { phase: 'prepared', meetingId: prepared, meetingTitle: titleOf(prepared) };
      thisDevice.switchesFor(meetingInHand());
      void fillInThePublishDetails();
    }
  }

  function meetingInHand(): WindowMeeting {
    const { meetingId, meetingTitle } = held.inHand;
    const { meetings } = held.thisDevice;
    const known =
      meetings.read === 'loaded' && meetings.meetings.find(({ id }) => id === meetingId);
    return known || meetingKnownBy(meetingId, meetingTitle);
  }

  function start(): Promise<void> {
    return runStep('starting', async () => {
      const { meetingId, meetingTitle } = held.inHand;
      const { video } = held;
      held.listenersCannotHear = !(await orders.start(meetingId, { video })).reachesListeners;
      held.wentLiveAt = monotonicNow();
      held.stillLive = true;
      held.inHand = { phase: 'live', meetingId, meetingTitle };
    });
  }

  function stop(): Promise<void> {
    return runStep('stopping', async () => {
      const { meetingId, meetingTitle } = held.inHand;
      await orders.stop(meetingId);
      const { startedAtVorbelsMs } = held;
      reset();
      const stopTaken = 'confirmed';
      thisDevice.showTheStopFromAnotherSystem({
        meetingId,
        meetingTitle,
        stopTaken,
        startedAtVorbelsMs,
      });
    });
  }

  function asShown(): AnotherSystemBroadcastState {
    const { inHand, stream: last } = held;
    const isFresh =
      last !== null && monotonicNow() - last.readAt <= STREAM_ANSWER_FRESH_MILLISECONDS;
    const stream = isFresh ? last.answer : null;
    return {
      ...inHand,
      soundFrom: held.soundFrom ?? 'thisDevice',
      publishDetails: held.publishDetails,
      stream,
      reachesVorbels: held.reachesVorbels,
      arriving: streamIsLive(stream),
      onAir: judgeOnAirFromTheStream({
        stillLive: held.stillLive,
        answer: stream,
        millisecondsSinceGoLive: monotonicNow() - held.wentLiveAt,
      }),
      busy: held.step,
      problem: held.problem,
      askingAbout: held.askingAbout,
      noLongerPrepared: inHand.phase === 'prepared' && held.noLongerPrepared === inHand.meetingId,
      listenersCannotHear: held.listenersCannotHear,
      pausedInTeamsMarked: pausedInTeamsAndSilent(stream),
      startedAtVorbelsMs: held.startedAtVorbelsMs,
      video: held.video,
    };
  }

  async function readTheKeptChoice(): Promise<void> {
    const kept = await parts.readSoundFrom().catch(() => 'thisDevice' as const);
    held.soundFrom ??= kept;
    changed();
  }
  void readTheKeptChoice();

  return {
    state: () => (shown ??= asShown()),
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    follow(now) {
      const before = held.thisDevice;
      held.thisDevice = now;
      if (before.meetings !== now.meetings || before.captureIdle !== now.captureIdle) changed();
    },
    actions: {
      chooseSoundFrom(soundFrom) {
        choose(soundFrom);
        changed();
      },
      broadcast: (meeting) => void prepare(meeting, false),
      prepareAgain() {
        if (held.inHand.phase !== 'idle') void prepare(meetingInHand(), false);
      },
      carryOn() {
        if (held.askingAbout !== null) void prepare(held.askingAbout, true);
      },
      leaveIt() {
        held.askingAbout = null;
        changed();
      },
      takeOver(meeting) {
        choose('anotherSystem');
        held.inHand = {
          phase: 'prepared',
          meetingId: meeting.id,
          meetingTitle: meeting.title || null,
        };
        thisDevice.switchesFor(meeting);
        changed();
        void fillInThePublishDetails();
      },
      handBack() {
        choose('thisDevice');
        reset();
        changed();
      },
      cancel: () =>
        void runStep('cancelling', async () => {
          await orders.unprepare(held.inHand.meetingId);
          reset();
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
