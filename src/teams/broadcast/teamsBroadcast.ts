/**
 * A meeting that Teams itself streams to vorbels. The tab has no part in its sound: it gives the
 * officer the address and key for Teams, tells vorbels of the meeting, and says what vorbels hears.
 * All of it is found again at vorbels whenever the tab opens.
 */
import { GO_LIVE_GRACE_MILLISECONDS } from '../../broadcast/anotherSystem/judgeOnAir.ts';
import { createMeetingOrders, runOneStep } from '../../broadcast/anotherSystem/meetingOrders.ts';
import type { PublishDetails } from '../../broadcast/anotherSystem/publishDetails.ts';
import {
  READ_EVERY_MILLISECONDS,
  readAgainAndAgain,
} from '../../broadcast/anotherSystem/readAgainAndAgain.ts';
import type { BroadcastCalls } from '../../broadcast/controller/controllerParts.ts';
import type { MeetingsRead } from '../../broadcast/controller/controllerState.ts';
import { OfficerRefusal } from '../../broadcast/controller/failures.ts';
import {
  beginTheSwitchesOf,
  changeThePublicBroadcast,
  changeTheTranscription,
  readTheTranscriptionOf,
  type SwitchesParts,
  takeInThePublicBroadcast,
} from '../../broadcast/controller/meetingSwitches.ts';
import { createWatches, whileSo, type Watch } from '../../broadcast/controller/watches.ts';
import {
  MESSAGE_NOTHING_TO_PAUSE,
  MESSAGE_STARTED_AGAIN_AS_NEW_BROADCAST,
  MESSAGE_TEAMS_SOUND_NOT_BACK,
  MESSAGE_TEAMS_SOUND_NOT_SILENCED,
} from '../../broadcast/words/anotherSystem.ts';
import { every, type Timers } from '../../device/timers.ts';
import type { Readable } from '../../kit/state/store.ts';
import type { pauseMeeting, resumeMeeting } from '../../vorbels/broadcast/broadcastOrders.ts';
import type {
  readStreamHealth,
  readTeamsStreaming,
} from '../../vorbels/broadcast/broadcastReads.ts';
import type { readCouncilFeatures } from '../../vorbels/councilFacts.ts';
import {
  isLiveFor,
  liveMeetingId,
  preparedMeetingId,
  type CtrlState,
} from '../../vorbels/broadcast/ctrlState.ts';
import { isSessionLost, messageOf } from '../../vorbels/client/vorbelsError.ts';
import {
  IDLE,
  type MeetingInHand,
  type MeetingToBroadcast,
  newHeld,
  NOTHING_YET,
  shownOf,
  type TeamsBroadcastState,
  type TeamsStep,
} from './teamsBroadcastState.ts';
import type { TeamsChoices } from './teamsChoices.ts';

export type TeamsBroadcastParts = {
  council: string;
  token: string;
  vorbels: TeamsBroadcastCalls;
  choices: TeamsChoices;
  /** A new one is asked for, and this broadcast then begins anew. */
  sessionLost(): void;
  timers: Timers;
  monotonicNow(): number;
};

export type TeamsBroadcastCalls = Pick<
  BroadcastCalls,
  | 'readCtrlState'
  | 'readTodaysMeetings'
  | 'readMeetingsWindow'
  | 'prepareMeeting'
  | 'unprepareMeeting'
  | 'startMeeting'
  | 'stopMeeting'
  | 'changeTranscription'
  | 'changePublicBroadcast'
> & {
  readCouncilFeatures: typeof readCouncilFeatures;
  readStreamHealth: typeof readStreamHealth;
  readTeamsStreaming: typeof readTeamsStreaming;
  pauseMeeting: typeof pauseMeeting;
  resumeMeeting: typeof resumeMeeting;
};

export type TeamsBroadcastActions = {
  lookAgain(): void;
  broadcast(meeting: MeetingToBroadcast): void;
  prepareAgain(): void;
  carryOn(): void;
  leaveIt(): void;
  cancel(): void;
  start(): void;
  stop(): void;
  pause(): void;
  resume(): void;
  setTranscription(on: boolean): void;
  setPublicBroadcast(on: boolean): void;
  setVideo(on: boolean): void;
  done(): void;
};

export type TeamsBroadcast = Readable<TeamsBroadcastState> & {
  actions: TeamsBroadcastActions;
  end(): void;
};

const DRAWN_WHILE_LIVE_EVERY_MILLISECONDS = 1000;

export function createTeamsBroadcast(parts: TeamsBroadcastParts): TeamsBroadcast {
  const { council, token, vorbels, choices, sessionLost, timers, monotonicNow } = parts;
  const held = newHeld();
  const listeners = new Set<() => void>();
  const orders = createMeetingOrders({ council, vorbels, readTheRow, token: async () => token });
  const switches: SwitchesParts = {
    held,
    council,
    vorbels,
    token: async () => token,
    checkSession: loseTheSession,
    readTheRow: () => void readTheRow().then(changed, () => {}),
    changed,
  };
  const watches = createWatches(watchesOf());
  let shown: TeamsBroadcastState | null = null;

  function changed(): void {
    if (held.ended) return;
    watches.look();
    shown = null;
    for (const listener of listeners) listener();
  }

  function loseTheSession(): void {
    if (!held.ended) sessionLost();
  }

  function watchesOf(): Watch[] {
    return [
      {
        key: () => whileSo(!held.isStartChecked && held.inHand.phase === 'idle'),
        begin() {
          void checkTheStart();
          return every(timers, READ_EVERY_MILLISECONDS, () => void checkTheStart());
        },
      },
      {
        key: () => {
          const { phase, meetingId } = held.inHand;
          return phase === 'prepared' || phase === 'live' ? `${phase} ${meetingId}` : null;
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

  function titleOf(meetingId: number): string | null {
    const { meetings } = held;
    if (meetings.read !== 'loaded') return null;
    return meetings.meetings.find(({ id }) => id === meetingId)?.title || null;
  }

  async function readTheRow(): Promise<CtrlState> {
    held.rowReads += 1;
    const read = held.rowReads;
    const row = await vorbels.readCtrlState(council);
    takeInThePublicBroadcast(held, read, row);
    return row;
  }

  async function readTheMeetings(): Promise<void> {
    held.meetingsReads += 1;
    const read = held.meetingsReads;
    held.meetings = { read: 'loading' };
    changed();
    const answer = await vorbels.readTodaysMeetings(council).then(
      (meetings): MeetingsRead => ({ read: 'loaded', meetings }),
      (failure: unknown): MeetingsRead => ({ read: 'failed', message: messageOf(failure) }),
    );
    if (read !== held.meetingsReads) return;
    held.meetings = answer;
    changed();
  }

  async function readTheFeatures(): Promise<void> {
    const features = await vorbels.readCouncilFeatures(council).catch(() => null);
    held.transcriptionOffered = features?.transcriptionOffered ?? null;
    changed();
  }

  async function readThePublishDetails(): Promise<PublishDetails> {
    const { url, key } = await vorbels.readTeamsStreaming(token, council);
    return { server: url, streamName: key, user: null, password: null };
  }

  /** The tab has just opened: a meeting under way is taken up as vorbels has it. */
  async function checkTheStart(): Promise<void> {
    const row = await readTheRow().catch(() => null);
    if (row === null || held.ended || held.isStartChecked) return;
    held.isStartChecked = true;
    if (held.inHand.phase === 'idle' && held.step === null) takeUp(row);
    changed();
  }

  function takeUp(row: CtrlState): void {
    const live = liveMeetingId(row);
    const prepared = preparedMeetingId(row);
    if (live !== null) {
      held.inHand = { phase: 'live', meetingId: live, meetingTitle: titleOf(live) };
      held.startedAtVorbelsMs = row.startedAtMs;
      held.paused = row.action === 'paused';
      held.wentLiveAt = monotonicNow() - GO_LIVE_GRACE_MILLISECONDS - 1;
    } else if (prepared !== null) {
      getReadyFor(prepared, titleOf(prepared));
    }
  }

  function getReadyFor(meetingId: number, meetingTitle: string | null): void {
    held.noLongerPrepared = false;
    held.video = choices.of(council, meetingId).video ?? true;
    held.inHand = { phase: 'prepared', meetingId, meetingTitle };
    beginTheSwitchesOf(switches, meetingId);
  }

  function follow(of: MeetingInHand): () => void {
    const isStillInHand = () =>
      !held.ended && held.inHand.phase === of.phase && held.inHand.meetingId === of.meetingId;
    return readAgainAndAgain(timers, isStillInHand, (counts) => {
      if (held.publishDetails === null) void findThePublishDetails(isStillInHand);
      return lookAt(of, counts);
    });
  }

  async function lookAt(of: MeetingInHand, counts: () => boolean): Promise<void> {
    const answer = await vorbels.readStreamHealth(council).catch(() => null);
    if (!counts()) return;
    held.stream = { answer, readAt: monotonicNow() };
    changed();
    const { stepsEnded } = held;
    const row = await readTheRow().catch(() => null);
    // A step that ended since has changed what the row says.
    if (row === null || !counts() || stepsEnded !== held.stepsEnded) return;
    const isLive = isLiveFor(row, of.meetingId);
    if (of.phase === 'live') {
      held.stillLive = isLive;
      held.paused = isLive && row.action === 'paused';
      held.startedAtVorbelsMs = row.startedAtMs ?? held.startedAtVorbelsMs;
    } else {
      held.noLongerPrepared = !isLive && preparedMeetingId(row) !== of.meetingId;
      if (held.transcription.answerLost) {
        void readTheTranscriptionOf(switches, of.meetingId, true);
      }
    }
    changed();
  }

  /** Of a meeting that was taken up. It is looked for until it is found. */
  async function findThePublishDetails(isStillWanted: () => boolean): Promise<void> {
    try {
      const details = await readThePublishDetails();
      if (!isStillWanted()) return;
      held.publishDetails = details;
      held.noDetailsBecause = null;
    } catch (failure) {
      if (isSessionLost(failure)) loseTheSession();
      else if (isStillWanted()) held.noDetailsBecause = messageOf(failure);
    }
    changed();
  }

  async function runStep(step: TeamsStep, body: () => Promise<void>): Promise<void> {
    await runOneStep({ held, changed, checkSession: loseTheSession }, step, async () => {
      try {
        await body();
      } finally {
        held.stepsEnded += 1;
      }
    });
  }

  function prepare(meeting: MeetingToBroadcast, isSure: boolean): Promise<void> {
    return runStep('preparing', async () => {
      held.askingAbout = null;
      if ((await orders.isOnePrepared()) && !isSure) {
        held.askingAbout = meeting;
        return;
      }
      const details = await readThePublishDetails();
      await orders.prepare(meeting.id);
      held.publishDetails = details;
      held.noDetailsBecause = null;
      getReadyFor(meeting.id, meeting.title || null);
    });
  }

  function start(): Promise<void> {
    return runStep('starting', async () => {
      const { inHand, video } = held;
      const started = await orders.start(inHand.meetingId, { teams: true, video });
      held.listenersCannotHear = !started.reachesListeners;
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
      resetTo('stopped');
      held.stoppedMeeting = { meetingId, meetingTitle };
      void readTheMeetings();
    });
  }

  function pause(): Promise<void> {
    return runStep('pausing', async () => {
      const { said, relay } = await vorbels.pauseMeeting(token, council, held.inHand.meetingId);
      if (said === 'notRunning') throw new OfficerRefusal(MESSAGE_NOTHING_TO_PAUSE);
      held.paused = true;
      held.resumeNotice = null;
      if (relay === 'notReached') throw new OfficerRefusal(MESSAGE_TEAMS_SOUND_NOT_SILENCED);
    });
  }

  function resume(): Promise<void> {
    return runStep('resuming', async () => {
      const resumed = await vorbels.resumeMeeting(token, council, held.inHand.meetingId);
      held.paused = false;
      held.resumeNotice = null;
      if (resumed.said === 'startedAgain') {
        held.resumeNotice = MESSAGE_STARTED_AGAIN_AS_NEW_BROADCAST;
        held.listenersCannotHear = !resumed.reachesListeners;
      }
      if (resumed.relay === 'notReached') throw new OfficerRefusal(MESSAGE_TEAMS_SOUND_NOT_BACK);
    });
  }

  function resetTo(phase: 'idle' | 'stopped'): void {
    Object.assign(held, NOTHING_YET);
    held.inHand = { ...IDLE, phase };
    choices.forget();
  }

  function maySwitch({ changing }: { changing: boolean }): boolean {
    return held.inHand.phase === 'prepared' && held.step === null && !changing;
  }

  void readTheMeetings();
  void readTheFeatures();

  return {
    state: () => (shown ??= shownOf(held, monotonicNow())),
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    actions: {
      lookAgain: () => void readTheMeetings(),
      broadcast: (meeting) => void prepare(meeting, false),
      prepareAgain() {
        const { phase, meetingId, meetingTitle } = held.inHand;
        if (phase !== 'prepared') return;
        void prepare({ id: meetingId, title: meetingTitle ?? '' }, false);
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
          resetTo('idle');
        }),
      start: () => void start(),
      stop: () => void stop(),
      pause: () => void pause(),
      resume: () => void resume(),
      setTranscription(on) {
        if (!maySwitch(held.transcription)) return;
        void changeTheTranscription(switches, held.inHand.meetingId, on);
      },
      setPublicBroadcast(on) {
        if (maySwitch(held.publicBroadcast)) void changeThePublicBroadcast(switches, on);
      },
      setVideo(on) {
        if (!maySwitch({ changing: false })) return;
        held.video = on;
        choices.remember(council, held.inHand.meetingId, { video: on });
        changed();
      },
      done() {
        resetTo('idle');
        changed();
      },
    },
    end() {
      held.ended = true;
      watches.end();
    },
  };
}
