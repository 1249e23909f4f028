/**
 * A meeting whose sound Teams itself streams to vorbels. The tab gives the officer the address and
 * key for Teams, tells vorbels when the meeting begins, pauses and ends, and says what vorbels
 * hears. It stores nothing of that: each time it opens, it asks vorbels.
 */
import type { OnAirJudgement } from '../../../protocol/captureProtocol.ts';
import { READ_EVERY_MILLISECONDS } from '../../broadcast/anotherSystem/readAgainAndAgain.ts';
import {
  createStreamedMeeting,
  type StoppedMeeting,
  type StreamedMeeting,
  type StreamedMeetingActions,
  type StreamedMeetingState,
} from '../../broadcast/anotherSystem/streamedMeeting.ts';
import type { BroadcastCalls } from '../../broadcast/controller/controllerParts.ts';
import type {
  MeetingsRead,
  MeetingSwitch,
  PublicBroadcast,
} from '../../broadcast/controller/controllerState.ts';
import { noMeetingsYet, type MeetingsListed } from '../../broadcast/controller/known/meetings.ts';
import {
  noSwitchesYet,
  notePublicBroadcast,
  type SwitchesRead,
  takeInThePublicBroadcast,
} from '../../broadcast/controller/known/switches.ts';
import { isNotAnswering } from '../../vorbels/client/vorbelsError.ts';
import { OfficerRefusal } from '../../broadcast/controller/failures.ts';
import {
  beginTheSwitchesOf,
  changeThePublicBroadcast,
  changeTheTranscription,
  readTheTranscriptionOf,
  type SwitchesParts,
} from '../../broadcast/controller/atVorbels/meetingSwitches.ts';
import {
  type MeetingsParts,
  readTheMeetingsAnew,
  watchForANewDay,
} from '../../broadcast/controller/atVorbels/todaysMeetings.ts';
import { whileSo } from '../../kit/state/watches.ts';
import {
  MESSAGE_NOTHING_TO_PAUSE,
  MESSAGE_SOUND_NOT_FROM_TEAMS,
  MESSAGE_STARTED_AGAIN_AS_NEW_BROADCAST,
  MESSAGE_TEAMS_SOUND_NOT_BACK,
  MESSAGE_TEAMS_SOUND_NOT_SILENCED,
} from '../../broadcast/words/anotherSystem.ts';
import { every, type Timers } from '../../../tools/timers.ts';
import type { Readable } from '../../kit/state/store.ts';
import { isLiveFor, isStreamingOrPaused, type ControlRow } from '../../../protocol/controlRow.ts';
import type { MeetingChoices, TeamsChoices } from './teamsChoices.ts';

export type TeamsBroadcastParts = {
  council: string;
  vorbels: TeamsBroadcastCalls;
  choices: TeamsChoices;
  /**
   * Called when the session is over. A new one is then asked for, and this controller is made
   * again. `asked` is true when a press was lost with it.
   */
  sessionLost(asked: boolean): void;
  /** A message to show from the start, such as that a press was lost with the last session. */
  problem: string | null;
  timers: Timers;
  now(): number;
  monotonicNow(): number;
};

export type TeamsBroadcastCalls = Pick<
  BroadcastCalls,
  | 'readControlRow'
  | 'readTodaysMeetings'
  | 'readMeetingsWindow'
  | 'prepareMeeting'
  | 'unprepareMeeting'
  | 'startMeeting'
  | 'stopMeeting'
  | 'changeTranscription'
  | 'changePublicBroadcast'
  | 'pauseMeeting'
  | 'readStreamHealth'
  | 'resumeMeeting'
> & {
  readCouncilFeatures(): Promise<{ transcriptionOffered: boolean | null }>;
  readTeamsStreaming(): Promise<{ url: string; key: string }>;
};

export type TeamsBroadcastState = Omit<StreamedMeetingState, 'phase'> & {
  phase: StreamedMeetingState['phase'] | 'stopped';
  /** The meeting that was just stopped. */
  stoppedMeeting: StoppedMeeting | null;
  /** Today's meetings. */
  meetings: MeetingsRead;
  /** True when the meeting is paused at vorbels, but listeners may still hear Teams. */
  notSilenced: boolean;
  /** Shown on air after a resume that began a new broadcast. */
  resumeNotice: string | null;
  /** Null while vorbels has not said. */
  transcriptionOffered: boolean | null;
  transcription: MeetingSwitch;
  publicBroadcast: PublicBroadcast;
};

export type TeamsBroadcastActions = StreamedMeetingActions & {
  lookAgain(): void;
  pause(): void;
  resume(): void;
  setTranscription(on: boolean): void;
  setPublicBroadcast(on: boolean): void;
  done(): void;
};

export type TeamsBroadcast = Readable<TeamsBroadcastState> & {
  actions: TeamsBroadcastActions;
  end(): void;
};

/** What is known apart from the meeting itself. */
type Known = Pick<
  TeamsBroadcastState,
  'stoppedMeeting' | 'resumeNotice' | 'transcriptionOffered'
> & {
  ended: boolean;
  readonly meetings: MeetingsListed;
  rowReads: number;
  /** As the row last had it: a new one when a broadcast begins, and when its pause ends. */
  lastStartedAtMs: number | null;
  readonly switches: SwitchesRead;
};

export function createTeamsBroadcast(parts: TeamsBroadcastParts): TeamsBroadcast {
  const { council, vorbels, choices, timers } = parts;
  const known: Known = {
    ended: false,
    stoppedMeeting: null,
    meetings: noMeetingsYet(),
    resumeNotice: null,
    transcriptionOffered: null,
    rowReads: 0,
    lastStartedAtMs: null,
    switches: noSwitchesYet(),
  };

  const todaysMeetings: MeetingsParts = { known, parts, changed: () => meeting.changed() };
  const meeting: StreamedMeeting<TeamsBroadcastState> = createStreamedMeeting({
    ...parts,
    isFromTeams: true,
    readTheRow,
    async readThePublishDetails() {
      const { url, key } = await vorbels.readTeamsStreaming();
      return { server: url, streamName: key, user: null, password: null };
    },
    meetings: () => known.meetings.list,
    mayBeUnderWay: () => true,
    takesUpWhatIsOnAir: () => known.stoppedMeeting === null,
    watches: [
      watchForANewDay(todaysMeetings, timers),
      {
        // After a change whose answer was lost, the switch is read until it is known.
        key: () =>
          whileSo(
            meeting.known.inHand.phase === 'prepared' && known.switches.transcription.answerLost,
          ),
        begin: () => every(timers, READ_EVERY_MILLISECONDS, readTheTranscription),
      },
      {
        // A warning about Teams' sound ends when a pause begins or ends, wherever that was done.
        key: () => (meeting.known.inHand.phase === 'live' ? String(meeting.known.paused) : null),
        begin: () => soundIs(meeting.known.paused ? { notBack: false } : { notSilenced: false }),
      },
      {
        // The control row doesn't say that a stream did not stop. That is taken from what was kept
        // for the meeting, before the next watch keeps it anew.
        key: () => String(meeting.known.inHand.meetingId),
        begin() {
          const kept = choices.of(council, meeting.known.inHand.meetingId);
          const isOn = known.switches.publicBroadcast.on === true;
          const streamNotStopped = !isOn && kept.streamNotStopped === true;
          notePublicBroadcast(known.switches, { streamNotStopped });
        },
      },
      {
        key: () =>
          `${meeting.known.inHand.meetingId} ${known.switches.publicBroadcast.streamNotStopped}`,
        begin() {
          const { streamNotStopped } = known.switches.publicBroadcast;
          const { meetingId } = meeting.known.inHand;
          const isKept = choices.of(council, meetingId).streamNotStopped === true;
          // Only one meeting's choices are kept, so a needless write could cost another's.
          if (isKept !== streamNotStopped)
            choices.remember(council, meetingId, { streamNotStopped });
        },
      },
      {
        // The page of a stopped meeting asks the officer to turn off the streaming in Teams. It
        // must go when the next broadcast begins.
        key: () => whileSo(known.stoppedMeeting !== null),
        begin: () => every(timers, READ_EVERY_MILLISECONDS, () => void makeWayForTheNext()),
      },
    ],
    prepared({ id }) {
      meeting.known.video = choices.of(council, id).video ?? true;
      beginTheSwitchesOf(switches, id);
    },
    letGo() {
      known.resumeNotice = null;
      choices.forget();
    },
    stopped(stopped) {
      // A later start than this is the next broadcast's. After a pause, the first start is too early.
      known.stoppedMeeting = { ...stopped, startedAtVorbelsMs: known.lastStartedAtMs };
      void readTheMeetingsAnew(todaysMeetings);
    },
    shown,
  });
  const switches: SwitchesParts = {
    switches: known.switches,
    vorbels,
    checkSession: () => parts.sessionLost(true),
    readTheRow: () => readTheRow().then(meeting.changed),
    rowReads: () => known.rowReads,
    changed: meeting.changed,
    hasEnded: () => known.ended,
  };

  function readTheTranscription(): void {
    void readTheTranscriptionOf(switches, meeting.known.inHand.meetingId, true);
  }

  function shown(state: StreamedMeetingState): TeamsBroadcastState {
    const { stoppedMeeting } = known;
    const { publicBroadcast, transcription, transcriptionOf } = known.switches;
    const sound = choices.of(council, state.meetingId);
    const notSilenced = state.paused && sound.notSilenced === true;
    const whyItMayBeHeard = sound.notFromTeams
      ? MESSAGE_SOUND_NOT_FROM_TEAMS
      : MESSAGE_TEAMS_SOUND_NOT_SILENCED;
    const notBack = !state.paused && sound.notBack === true;
    const isOfThisMeeting = transcriptionOf?.meetingId === state.meetingId;
    return {
      ...state,
      phase: stoppedMeeting ? 'stopped' : state.phase,
      onAir: whatListenersHear(state, notSilenced, notBack),
      problem:
        state.problem ??
        (notSilenced ? whyItMayBeHeard : null) ??
        (notBack ? MESSAGE_TEAMS_SOUND_NOT_BACK : null),
      notSilenced,
      stoppedMeeting,
      meetings: known.meetings.list,
      resumeNotice: known.resumeNotice,
      transcriptionOffered: known.transcriptionOffered,
      transcription: { ...transcription, on: isOfThisMeeting ? transcriptionOf.on : null },
      publicBroadcast,
    };
  }

  async function readTheRow(): Promise<ControlRow> {
    known.rowReads += 1;
    const read = known.rowReads;
    const row = await vorbels.readControlRow();
    known.lastStartedAtMs = row.startedAtMs;
    takeInThePublicBroadcast(known.switches, read, row.public);
    return row;
  }

  /**
   * Closes that page once another broadcast is on air. vorbels can go on showing the stopped one
   * for a moment.
   */
  async function makeWayForTheNext(): Promise<void> {
    const { stoppedMeeting } = known;
    const row = await readTheRow().catch(() => null);
    if (row === null || stoppedMeeting === null || stoppedMeeting !== known.stoppedMeeting) return;
    const { meetingId, startedAtVorbelsMs } = stoppedMeeting;
    const isBegunAnew = (row.startedAtMs ?? 0) > (startedAtVorbelsMs ?? Infinity);
    if (!isStreamingOrPaused(row) || (isLiveFor(row, meetingId) && !isBegunAnew)) return;
    known.stoppedMeeting = null;
    meeting.changed();
  }

  function soundIs(now: Pick<MeetingChoices, 'notSilenced' | 'notFromTeams' | 'notBack'>): void {
    choices.remember(council, meeting.known.inHand.meetingId, now);
  }

  async function readTheFeatures(): Promise<void> {
    const features = await vorbels.readCouncilFeatures().catch(() => null);
    known.transcriptionOffered = features?.transcriptionOffered ?? null;
    meeting.changed();
  }

  function pause(): Promise<void> {
    return meeting.runStep('pausing', async () => {
      const { meetingId } = meeting.known.inHand;
      const asked = vorbels.pauseMeeting(meetingId);
      const { said, relay } = await asked.catch((failure: unknown) => {
        // vorbels may have paused the meeting all the same, and nobody knows what listeners hear.
        if (isNotAnswering(failure)) soundIs({ notSilenced: true });
        throw failure;
      });
      if (said === 'notRunning') throw new OfficerRefusal(MESSAGE_NOTHING_TO_PAUSE);
      meeting.known.paused = true;
      known.resumeNotice = null;
      // When the sound comes from a colleague's device, vorbels can't silence it.
      const notFromTeams = relay === 'none';
      soundIs({ notSilenced: notFromTeams || relay === 'notReached', notFromTeams });
    });
  }

  function resume(): Promise<void> {
    return meeting.runStep('resuming', async () => {
      const { meetingId } = meeting.known.inHand;
      const resumed = await vorbels.resumeMeeting(meetingId);
      meeting.known.paused = false;
      known.resumeNotice = null;
      if (resumed.said === 'startedAgain') {
        known.resumeNotice = MESSAGE_STARTED_AGAIN_AS_NEW_BROADCAST;
        meeting.known.listenersCannotHear = !resumed.reachesListeners;
        meeting.known.startedAtVorbelsMs = null;
      }
      soundIs({ notBack: resumed.relay === 'notReached' });
    });
  }

  function maySwitch({ changing }: { changing: boolean }): boolean {
    const { inHand, step } = meeting.known;
    return inHand.phase === 'prepared' && step === null && !changing;
  }

  meeting.known.problem = parts.problem;
  void readTheMeetingsAnew(todaysMeetings);
  void readTheFeatures();

  return {
    state: meeting.state,
    subscribe: meeting.subscribe,
    actions: {
      ...meeting.actions,
      lookAgain: () => void readTheMeetingsAnew(todaysMeetings),
      pause: () => void pause(),
      resume: () => void resume(),
      setTranscription(on) {
        if (!maySwitch(known.switches.transcription)) return;
        void changeTheTranscription(switches, meeting.known.inHand.meetingId, on);
      },
      setPublicBroadcast(on) {
        if (maySwitch(known.switches.publicBroadcast)) void changeThePublicBroadcast(switches, on);
      },
      setVideo(on) {
        if (!maySwitch({ changing: false })) return;
        choices.remember(council, meeting.known.inHand.meetingId, { video: on });
        meeting.actions.setVideo(on);
      },
      done() {
        known.stoppedMeeting = null;
        meeting.changed();
      },
    },
    end() {
      known.ended = true;
      meeting.end();
    },
  };
}

function whatListenersHear(
  { onAir, paused }: StreamedMeetingState,
  notSilenced: boolean,
  notBack: boolean,
): OnAirJudgement {
  if (paused) return notSilenced ? onAir : 'paused';
  return notBack && onAir === 'onAir' ? 'notReachingListeners' : onAir;
}
