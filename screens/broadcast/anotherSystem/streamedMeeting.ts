/**
 * A meeting that another system streams to vorbels, from preparing it to the stop. The sound doesn't
 * pass through this device, which only sends the officer's requests to vorbels and follows the state.
 *
 *     idle → prepared → live → idle
 *
 * Only one step runs at a time. A control row that was asked for before a step ended is ignored, as it
 * would undo the step. The Broadcast page and the tab in Teams each pass what differs in `parts`.
 */
import type { OnAirJudgement } from '../../../protocol/captureProtocol.ts';
import { every, type Timers } from '../../../tools/timers.ts';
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
import type { BroadcastCalls } from '../controller/controllerParts.ts';
import type { MeetingsRead } from '../controller/controllerState.ts';
import { isNoAnswer, messageOf } from '../controller/failures.ts';
import { createWatches, whileSo, type Watch } from '../../kit/state/watches.ts';
import { GO_LIVE_GRACE_MILLISECONDS, judgeOnAirFromTheStream } from './judgeOnAir.ts';
import { stoppedGettingReadyText } from '../words/steps.ts';
import { createMeetingOrders, type MeetingOrdersParts } from './meetingOrders.ts';
import type { PublishDetails } from './publishDetails.ts';
import { readAgainAndAgain } from './readAgainAndAgain.ts';

export type StreamedMeetingParts<State> = Omit<MeetingOrdersParts, 'checkThatItMayBegin'> & {
  vorbels: Pick<BroadcastCalls, 'readStreamHealth'>;
  readThePublishDetails(): Promise<PublishDetails>;
  isFromTeams: boolean;
  /** Today's meetings, which are needed for their titles. */
  meetings(): MeetingsRead;
  /** Whether to take up a meeting that was begun earlier. Null until that is known. */
  mayBeUnderWay(): boolean | null;
  /**
   * Whether to show any meeting that the council has on air, even one that somebody else took
   * there. This is for pages that have no other way to stop it.
   */
  takesUpWhatIsOnAir(): boolean;
  /** Further watches, which run together with this module's own. */
  watches: readonly Watch[];
  prepared(meeting: WindowMeeting): void;
  /** Called after the meeting was stopped, cancelled or handed over. */
  letGo(): void;
  stopped(meeting: StoppedMeeting): void;
  /** `asked` is true when a step failed because of it, and false for a read in the background. */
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
  /** The id is 0 while idle. */
  meetingId: number;
  meetingTitle: string | null;
};

export type StoppedMeeting = Omit<MeetingInHand, 'phase'> & { startedAtVorbelsMs: number | null };

type FactsOfTheMeeting = {
  publishDetails: PublishDetails | null;
  reachesVorbels: boolean | null;
  /** Whether vorbels has the meeting paused. */
  paused: boolean;
  problem: string | null;
  /** The meeting that was pressed while another one is prepared: shall it take that one's place? */
  askingAbout: WindowMeeting | null;
  noLongerPrepared: boolean;
  listenersCannotHear: boolean;
  /** The first start: the end of a pause gives the row a new one, and the broadcast goes on. */
  startedAtVorbelsMs: number | null;
  /** Whether listeners get the picture too. */
  video: boolean;
};

export type StreamedMeetingState = MeetingInHand &
  FactsOfTheMeeting & {
    /** The stream's last report, or null if that is too old. */
    stream: StreamHealth | null;
    onAir: OnAirJudgement;
    busy: StreamedMeetingStep | null;
  };

type Known = FactsOfTheMeeting & {
  ended: boolean;
  inHand: MeetingInHand;
  /** True once it was checked whether a meeting is already under way at vorbels. */
  isStartChecked: boolean;
  step: StreamedMeetingStep | null;
  stepsEnded: number;
  /** Why the publish details of a meeting that was taken up could not be read yet. */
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
  readonly known: Known;
  actions: StreamedMeetingActions;
  /** Call this after each change of `known`. */
  changed(): void;
  /** Does nothing while another step runs. */
  runStep(step: StreamedMeetingStep, body: () => Promise<void>): Promise<void>;
  /** Takes over a meeting that is already prepared at vorbels. */
  takeOver(meeting: WindowMeeting): void;
  letGo(): void;
  end(): void;
};

const STREAM_ANSWER_FRESH_MILLISECONDS = 15_000;
const DRAWN_WHILE_LIVE_EVERY_MILLISECONDS = 1000;
const SESSION_OVER = 401;
const IDLE: MeetingInHand = { phase: 'idle', meetingId: 0, meetingTitle: null };

/** The facts at the start, and again after each meeting. */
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
  const { vorbels, readTheRow, timers, monotonicNow } = parts;
  const known: Known = {
    ...NOTHING_YET,
    ended: false,
    isStartChecked: false,
    step: null,
    stepsEnded: 0,
    wentLiveAt: 0,
  };
  const listeners = new Set<() => void>();
  const orders = createMeetingOrders({ ...parts, checkThatItMayBegin });
  const watches = createWatches([...watchesOf(), ...parts.watches]);
  let shown: State | null = null;

  function changed(): void {
    if (known.ended) return;
    watches.look();
    shown = null;
    for (const listener of listeners) listener();
  }

  function watchesOf(): Watch[] {
    return [
      {
        // This is checked again after each step, as a refused step may mean that another meeting is
        // on air.
        key: () => (isLookingForOne() ? String(known.stepsEnded) : null),
        begin: () => readAgainAndAgain(timers, isLookingForOne, lookForOne),
      },
      {
        key: () => {
          const { phase, meetingId } = known.inHand;
          return phase === 'idle' ? null : `${phase} ${meetingId}`;
        },
        begin: () => follow(known.inHand),
      },
      {
        key: () => whileSo(known.inHand.phase === 'live'),
        // Time alone can change what is shown about the stream.
        begin: () => every(timers, DRAWN_WHILE_LIVE_EVERY_MILLISECONDS, changed),
      },
      {
        key: () => (known.inHand.meetingTitle === null ? titleOf(known.inHand.meetingId) : null),
        begin() {
          known.inHand = { ...known.inHand, meetingTitle: titleOf(known.inHand.meetingId) };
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

  /** A step that ends a meeting goes on after the person has left, but no new one begins. */
  function checkThatItMayBegin(): void {
    if (known.ended) throw new VorbelsError(SESSION_OVER, 'Signed out');
  }

  async function runStep(step: StreamedMeetingStep, body: () => Promise<void>): Promise<void> {
    if (known.step !== null || known.ended) return;
    known.step = step;
    known.problem = null;
    changed();
    try {
      await body();
    } catch (failure) {
      if (isSessionLost(failure)) parts.sessionLost(true);
      else known.problem = messageOf(failure);
    }
    known.step = null;
    known.stepsEnded += 1;
    changed();
  }

  function isLookingForOne(): boolean {
    if (known.ended || known.step !== null) return false;
    return known.isStartChecked
      ? known.inHand.phase === 'idle' && parts.takesUpWhatIsOnAir()
      : parts.mayBeUnderWay() !== null;
  }

  async function lookForOne(counts: () => boolean): Promise<void> {
    if (parts.mayBeUnderWay()) {
      const { stepsEnded } = known;
      const row = await readTheRow().catch(() => null);
      if (row === null || !counts() || stepsEnded !== known.stepsEnded) return;
      if (known.inHand.phase === 'idle' && parts.mayBeUnderWay()) {
        takeUpIfOnAir(row);
        if (!known.isStartChecked) cameBackTo(row);
      }
    }
    known.isStartChecked = true;
    changed();
  }

  function takeUpIfOnAir(row: ControlRow): void {
    const live = liveMeetingId(row);
    if (live !== null) takeUpOnAir({ meetingId: live, meetingTitle: titleOf(live) }, row);
  }

  /** Takes up a meeting that was begun before the page was loaded. */
  function cameBackTo(row: ControlRow): void {
    const prepared = preparedMeetingId(row);
    if (prepared !== null) takeUpPrepared(listed(prepared) ?? meetingKnownBy(prepared, null));
    known.wentLiveAt = monotonicNow() - GO_LIVE_GRACE_MILLISECONDS - 1;
  }

  function takeUpOnAir(meeting: Omit<MeetingInHand, 'phase'>, row: ControlRow): void {
    known.inHand = { ...meeting, phase: 'live' };
    known.startedAtVorbelsMs = row.startedAtMs;
    known.paused = row.action === 'paused';
    known.wentLiveAt = monotonicNow();
  }

  function takeUpPrepared(meeting: WindowMeeting): void {
    const { id, title } = meeting;
    known.noLongerPrepared = false;
    known.inHand = { phase: 'prepared', meetingId: id, meetingTitle: title || null };
    parts.prepared(meeting);
  }

  function follow(of: MeetingInHand): () => void {
    const isStillInHand = () =>
      !known.ended && known.inHand.phase === of.phase && known.inHand.meetingId === of.meetingId;
    // The two reads are apart. Otherwise, when vorbels is slow, a newer answer to one would discard
    // all answers to the other.
    const stopListening = readAgainAndAgain(timers, isStillInHand, async (counts) => {
      if (known.publishDetails === null) void findThePublishDetails(isStillInHand);
      const health = await vorbels.readStreamHealth().then(
        (answer) => ({ answer, reaches: true }),
        (failure: unknown) => ({ answer: null, reaches: !isNoAnswer(failure) }),
      );
      if (!counts()) return;
      known.reachesVorbels = health.reaches;
      // Without a new report the last one stays, until it is too old.
      if (health.answer !== null) known.stream = { answer: health.answer, readAt: monotonicNow() };
      changed();
    });
    const stopReading = readAgainAndAgain(timers, isStillInHand, async (counts) => {
      const { stepsEnded } = known;
      const row = await readTheRow().catch(() => null);
      if (row !== null && counts() && stepsEnded === known.stepsEnded) takeInTheRow(row, of);
    });
    return () => {
      stopListening();
      stopReading();
    };
  }

  function takeInTheRow(row: ControlRow, { phase, meetingId }: MeetingInHand): void {
    const isLive = isLiveFor(row, meetingId);
    if (!isLive && givesWayTo(row) && known.step === null) {
      giveWay(
        row,
        phase === 'prepared' ? { id: meetingId, title: known.inHand.meetingTitle } : null,
      );
    } else if (phase === 'prepared') {
      known.noLongerPrepared = !isLive && preparedMeetingId(row) !== meetingId;
      // The meeting was started here and the answer was lost, or it was started elsewhere. It is
      // shown so that it can be stopped.
      if (isLive && known.step === null) {
        known.problem = null;
        takeUpOnAir(known.inHand, row);
      }
    } else {
      if (isLive && !known.stillLive) known.startedAtVorbelsMs = null;
      if (isLive) known.startedAtVorbelsMs ??= row.startedAtMs;
      known.stillLive = isLive;
      // The meeting is off air, so a Stop whose answer was lost has worked.
      if (!isLive && known.step === null) known.problem = null;
      known.paused = isLive && row.action === 'paused';
    }
    changed();
  }

  function givesWayTo(row: ControlRow): boolean {
    const mayGo = known.inHand.phase === 'prepared' || parts.takesUpWhatIsOnAir();
    return liveMeetingId(row) !== null && mayGo;
  }

  /** `wanted` is the meeting that can't be prepared. It stays if it is the one on air. */
  function giveWay(row: ControlRow, wanted: { id: number; title: string | null } | null): void {
    const isOnAirItself = wanted !== null && isLiveFor(row, wanted.id);
    letGo();
    if (isOnAirItself || parts.takesUpWhatIsOnAir()) takeUpIfOnAir(row);
    if (wanted !== null && !isOnAirItself) known.problem = stoppedGettingReadyText(wanted.title);
  }

  /** Reads the publish details of a meeting that was taken up, until it succeeds. */
  async function findThePublishDetails(isStillWanted: () => boolean): Promise<void> {
    try {
      const details = await parts.readThePublishDetails();
      if (!isStillWanted()) return;
      known.publishDetails = details;
      known.noDetailsBecause = null;
    } catch (failure) {
      if (!isStillWanted()) return;
      if (isSessionLost(failure)) parts.sessionLost(false);
      else known.noDetailsBecause = messageOf(failure);
    }
    changed();
  }

  function prepare(meeting: WindowMeeting, isSure: boolean): Promise<void> {
    return runStep('preparing', async () => {
      known.askingAbout = null;
      const row = await readTheRow();
      known.isStartChecked = true;
      if (givesWayTo(row)) {
        giveWay(row, meeting);
        return;
      }
      const isOnePrepared = orders.isOnePrepared(row);
      if (isOnePrepared && !isSure) {
        known.askingAbout = meeting;
        return;
      }
      const details = await parts.readThePublishDetails();
      await orders.prepare(meeting.id);
      known.publishDetails = details;
      known.noDetailsBecause = null;
      takeUpPrepared(meeting);
    });
  }

  function start(): Promise<void> {
    return runStep('starting', async () => {
      const { inHand, video } = known;
      const options = parts.isFromTeams ? { teams: true, video } : { video };
      const { reachesListeners } = await orders.start(inHand.meetingId, options);
      known.listenersCannotHear = !reachesListeners;
      known.wentLiveAt = monotonicNow();
      known.stillLive = true;
      known.paused = false;
      known.inHand = { ...inHand, phase: 'live' };
    });
  }

  function stop(): Promise<void> {
    return runStep('stopping', async () => {
      const { meetingId, meetingTitle } = known.inHand;
      await orders.stop(meetingId);
      const { startedAtVorbelsMs } = known;
      letGo();
      parts.stopped({ meetingId, meetingTitle, startedAtVorbelsMs });
    });
  }

  function letGo(): void {
    Object.assign(known, NOTHING_YET);
    parts.letGo();
  }

  function asShown(): StreamedMeetingState {
    const { inHand, stream: last, stillLive } = known;
    const isFresh =
      last !== null && monotonicNow() - last.readAt <= STREAM_ANSWER_FRESH_MILLISECONDS;
    const stream = isFresh ? last.answer : null;
    const isNotInTheRoom = parts.isFromTeams && stream?.roomConnected === false;
    const isPrepared = inHand.phase === 'prepared';
    return {
      ...inHand,
      publishDetails: known.publishDetails,
      reachesVorbels: known.reachesVorbels,
      stream,
      onAir: judgeOnAirFromTheStream({
        stillLive,
        answer: isNotInTheRoom ? { ...stream, bytesInRate: 0 } : stream,
        millisecondsSinceGoLive: monotonicNow() - known.wentLiveAt,
      }),
      paused: known.paused,
      busy: known.step,
      problem: known.problem ?? (isPrepared ? known.noDetailsBecause : null),
      askingAbout: known.askingAbout,
      noLongerPrepared: isPrepared && known.noLongerPrepared,
      listenersCannotHear: known.listenersCannotHear,
      startedAtVorbelsMs: known.startedAtVorbelsMs,
      video: known.video,
    };
  }

  return {
    known,
    state: () => (shown ??= parts.shown(asShown())),
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    changed,
    runStep,
    takeOver(meeting) {
      takeUpPrepared(meeting);
      changed();
    },
    letGo() {
      letGo();
      changed();
    },
    actions: {
      broadcast: (meeting) => void prepare(meeting, false),
      prepareAgain() {
        const { phase, meetingId, meetingTitle } = known.inHand;
        if (phase !== 'prepared') return;
        void prepare(listed(meetingId) ?? meetingKnownBy(meetingId, meetingTitle), false);
      },
      carryOn() {
        if (known.askingAbout !== null) void prepare(known.askingAbout, true);
      },
      leaveIt() {
        known.askingAbout = null;
        changed();
      },
      cancel: () =>
        void runStep('cancelling', async () => {
          await orders.unprepare(known.inHand.meetingId);
          letGo();
        }),
      setVideo(on) {
        known.video = on;
        changed();
      },
      // On a double click, the second press can come after the first is done.
      start() {
        if (known.inHand.phase === 'prepared') void start();
      },
      stop() {
        if (known.inHand.phase === 'live') void stop();
      },
    },
    end() {
      known.ended = true;
      watches.end();
    },
  };
}
