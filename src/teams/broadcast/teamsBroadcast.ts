/**
 * A meeting that Teams itself streams to vorbels. The tab has no part in its sound: it gives the
 * officer the address and key for Teams, tells vorbels of the meeting, and says what vorbels hears.
 * All of it is found again at vorbels whenever the tab opens.
 */
import { READ_EVERY_MILLISECONDS } from '../../broadcast/anotherSystem/readAgainAndAgain.ts';
import {
  createStreamedMeeting,
  type StreamedMeeting,
  type StreamedMeetingActions,
  type StreamedMeetingState,
} from '../../broadcast/anotherSystem/streamedMeeting.ts';
import type { BroadcastCalls } from '../../broadcast/controller/controllerParts.ts';
import {
  type HeldSwitches,
  type MeetingsRead,
  type MeetingSwitch,
  SWITCHES_NOT_READ,
} from '../../broadcast/controller/controllerState.ts';
import { isNotAnswering, OfficerRefusal } from '../../broadcast/controller/failures.ts';
import {
  beginTheSwitchesOf,
  changeThePublicBroadcast,
  changeTheTranscription,
  readTheTranscriptionOf,
  type SwitchesParts,
  takeInThePublicBroadcast,
} from '../../broadcast/controller/atVorbels/meetingSwitches.ts';
import { whileSo } from '../../kit/state/watches.ts';
import {
  MESSAGE_NOTHING_TO_PAUSE,
  MESSAGE_STARTED_AGAIN_AS_NEW_BROADCAST,
  MESSAGE_TEAMS_SOUND_NOT_BACK,
  MESSAGE_TEAMS_SOUND_NOT_SILENCED,
} from '../../broadcast/words/anotherSystem.ts';
import { every, type Timers } from '../../../protocol/timers.ts';
import type { Readable } from '../../kit/state/store.ts';
import type { pauseMeeting, resumeMeeting } from '../../vorbels/broadcasts/broadcastOrders.ts';
import type {
  readStreamHealth,
  readTeamsStreaming,
} from '../../vorbels/broadcasts/broadcastReads.ts';
import type { CtrlState } from '../../vorbels/broadcasts/ctrlState.ts';
import { messageOf } from '../../vorbels/client/vorbelsError.ts';
import type { readCouncilFeatures } from '../../vorbels/councilFacts.ts';
import type { TeamsChoices } from './teamsChoices.ts';

export type TeamsBroadcastParts = {
  council: string;
  token: string;
  vorbels: TeamsBroadcastCalls;
  choices: TeamsChoices;
  /** A new one is asked for, and this broadcast then begins anew. `asked`: by a press that came to nothing. */
  sessionLost(asked: boolean): void;
  /** To be told from the start, as of a press that was lost with the session before. */
  problem: string | null;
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

export type TeamsBroadcastState = Omit<StreamedMeetingState, 'phase'> & {
  /**
   * 'stopped' is laid over the meeting's own phase for as long as stoppedMeeting is set.
   */
  phase: StreamedMeetingState['phase'] | 'stopped';
  /** Just now. */
  stoppedMeeting: { meetingId: number; meetingTitle: string | null } | null;
  /** Today's. */
  meetings: MeetingsRead;
  /** It is paused at vorbels, but listeners may still hear Teams. */
  notSilenced: boolean;
  /** Told on air, after a resume that began a new broadcast. */
  resumeNotice: string | null;
  /** Null while it is not known. */
  transcriptionOffered: boolean | null;
  transcription: MeetingSwitch;
  publicBroadcast: MeetingSwitch;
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

/** Beside the meeting. */
type Held = Pick<
  TeamsBroadcastState,
  'stoppedMeeting' | 'meetings' | 'notSilenced' | 'resumeNotice' | 'transcriptionOffered'
> & {
  ended: boolean;
  /**
   * The number of the newest read of the meetings, by which an older answer is known and dropped.
   */
  meetingsReads: number;
  /**
   * Counts the reads of the row in the order in which they began, not in which they were answered.
   */
  rowReads: number;
  readonly switches: Readonly<HeldSwitches>;
};

/**
 * The streamed meeting holds what is in hand and runs the steps; `held` keeps what the tab adds,
 * and `shown` joins the two into the state that is given out. Code that changes `held` outside a
 * step calls meeting.changed() afterwards. The meeting and the switches refer to each other, so
 * the callbacks that name them may only run once both constants are assigned.
 */
export function createTeamsBroadcast(parts: TeamsBroadcastParts): TeamsBroadcast {
  const { council, token, vorbels, choices, timers } = parts;
  const held: Held = {
    ended: false,
    stoppedMeeting: null,
    meetings: { read: 'loading' },
    meetingsReads: 0,
    notSilenced: false,
    resumeNotice: null,
    transcriptionOffered: null,
    rowReads: 0,
    switches: { ...SWITCHES_NOT_READ },
  };

  const meeting: StreamedMeeting<TeamsBroadcastState> = createStreamedMeeting({
    ...parts,
    isFromTeams: true,
    readTheRow,
    // One token serves for this broadcast's whole life; a new session comes with a new broadcast.
    token: async () => token,
    // Teams' address and key, put in the shape that the streamed meeting uses for other systems.
    // There is no user or password, hence the nulls.
    async readThePublishDetails() {
      const { url, key } = await vorbels.readTeamsStreaming(token, council);
      return { server: url, streamName: key, user: null, password: null };
    },
    meetings: () => held.meetings,
    mayBeUnderWay: () => true,
    watches: [
      {
        // After a change whose answer was lost.
        key: () =>
          whileSo(
            meeting.held.inHand.phase === 'prepared' && held.switches.transcription.answerLost,
          ),
        begin: () => every(timers, READ_EVERY_MILLISECONDS, readTheTranscription),
      },
      {
        // However the pause ended, and wherever.
        key: () => whileSo(!meeting.held.paused),
        // The void keeps the assignment's false from becoming what begin returns.
        begin: () => void (held.notSilenced = false),
      },
    ],
    prepared({ id }) {
      // The choice remembered for this very meeting, so that it outlasts the tab being opened
      // again; video is on where none was made.
      meeting.held.video = choices.of(council, id).video ?? true;
      beginTheSwitchesOf(switches, id);
    },
    letGo() {
      held.resumeNotice = null;
      choices.forget();
    },
    // The list is read again because it still shows the meeting as it was before the stop.
    stopped(stopped) {
      held.stoppedMeeting = stopped;
      void readTheMeetings();
    },
    shown,
  });
  const switches: SwitchesParts = {
    switches: held.switches,
    council,
    vorbels,
    token: async () => token,
    // Nothing is looked up here: a new session is asked for at once, as after a press that came to
    // nothing.
    checkSession: () => parts.sessionLost(true),
    // Listeners are told only when the row was read; a failed read is passed on to whoever asked
    // for it.
    readTheRow: () => readTheRow().then(meeting.changed),
    // A function, not the number, so that the count can be compared before and after a wait.
    rowReads: () => held.rowReads,
    changed: meeting.changed,
    hasEnded: () => held.ended,
  };

  function readTheTranscription(): void {
    void readTheTranscriptionOf(switches, meeting.held.inHand.meetingId, true);
  }

  // Works out the given state afresh from the meeting's state and `held`, and changes neither.
  function shown(state: StreamedMeetingState): TeamsBroadcastState {
    const { stoppedMeeting } = held;
    const { publicBroadcast, transcription, transcriptionOf } = held.switches;
    // The doubt about the sound counts only while the meeting is paused, so a mark left in `held`
    // is not shown on air.
    const notSilenced = state.paused && held.notSilenced;
    // A transcription read for meeting 41 says nothing of meeting 42: its switch then shows null,
    // not known, instead of the other meeting's setting. The same holds while nothing was read.
    const isOfThisMeeting = transcriptionOf?.meetingId === state.meetingId;
    // A pause shows as 'paused' only when Teams was silenced too. Otherwise onAir stays as the
    // meeting has it, and the warning is given as the problem, unless the meeting has one of its
    // own.
    return {
      ...state,
      phase: stoppedMeeting ? 'stopped' : state.phase,
      onAir: state.paused && !notSilenced ? 'paused' : state.onAir,
      problem: state.problem ?? (notSilenced ? MESSAGE_TEAMS_SOUND_NOT_SILENCED : null),
      notSilenced,
      stoppedMeeting,
      meetings: held.meetings,
      resumeNotice: held.resumeNotice,
      transcriptionOffered: held.transcriptionOffered,
      transcription: { ...transcription, on: isOfThisMeeting ? transcriptionOf.on : null },
      publicBroadcast,
    };
  }

  async function readTheRow(): Promise<CtrlState> {
    held.rowReads += 1;
    // Kept before the wait, since another read may raise the count meanwhile; the row is then
    // taken in under its own number.
    const read = held.rowReads;
    const row = await vorbels.readCtrlState(council);
    takeInThePublicBroadcast(held.switches, read, row);
    return row;
  }

  // Only the newest read counts. If a second begins while the first is waiting, the first comes
  // back as 1 against a count of 2 and is dropped. A failed read becomes a state with its message,
  // not a rejection, so callers need not wait for it.
  async function readTheMeetings(): Promise<void> {
    held.meetingsReads += 1;
    const read = held.meetingsReads;
    held.meetings = { read: 'loading' };
    meeting.changed();
    const answer = await vorbels.readTodaysMeetings(council).then(
      (meetings): MeetingsRead => ({ read: 'loaded', meetings }),
      (failure: unknown): MeetingsRead => ({ read: 'failed', message: messageOf(failure) }),
    );
    if (read !== held.meetingsReads) return;
    held.meetings = answer;
    meeting.changed();
  }

  async function readTheFeatures(): Promise<void> {
    // A failed read leaves the offer as null, not known, and is not told as a problem.
    const features = await vorbels.readCouncilFeatures(council).catch(() => null);
    held.transcriptionOffered = features?.transcriptionOffered ?? null;
    meeting.changed();
  }

  // runStep is given the work, and a failure thrown inside it is the step's failure. The meeting
  // is marked as paused only after vorbels has answered that it is.
  function pause(): Promise<void> {
    return meeting.runStep('pausing', async () => {
      const { meetingId } = meeting.held.inHand;
      const asked = vorbels.pauseMeeting(token, council, meetingId);
      // Marks the doubt and throws the failure on, so that the step still fails. With ||= a
      // refusal that was answered does not clear an earlier doubt. The mark shows once the meeting
      // is known to be paused.
      const { said, relay } = await asked.catch((failure: unknown) => {
        // vorbels may show it paused all the same, and nobody knows what listeners hear.
        held.notSilenced ||= isNotAnswering(failure);
        throw failure;
      });
      // Thrown before anything is changed, so a meeting that was not running is not shown as
      // paused.
      if (said === 'notRunning') throw new OfficerRefusal(MESSAGE_NOTHING_TO_PAUSE);
      meeting.held.paused = true;
      held.resumeNotice = null;
      // Set outright this time: a pause that did reach the relay clears a doubt left by an earlier
      // one.
      held.notSilenced = relay === 'notReached';
    });
  }

  function resume(): Promise<void> {
    return meeting.runStep('resuming', async () => {
      const { meetingId } = meeting.held.inHand;
      const resumed = await vorbels.resumeMeeting(token, council, meetingId);
      // Cleared before the relay is looked at: vorbels has resumed the meeting even if Teams'
      // sound is not back, and the refusal below must not leave it shown as paused.
      meeting.held.paused = false;
      held.resumeNotice = null;
      if (resumed.said === 'startedAgain') {
        held.resumeNotice = MESSAGE_STARTED_AGAIN_AS_NEW_BROADCAST;
        // Touched only for a new broadcast; after a plain resume the earlier finding stands.
        meeting.held.listenersCannotHear = !resumed.reachesListeners;
      }
      // Comes last, so that the notice of a new broadcast is kept along with this problem.
      if (resumed.relay === 'notReached') throw new OfficerRefusal(MESSAGE_TEAMS_SOUND_NOT_BACK);
    });
  }

  // A switch moves only for a prepared meeting, with no step running and no change of that same
  // switch still waiting. A press at another time is passed over without a word.
  function maySwitch({ changing }: { changing: boolean }): boolean {
    const { inHand, step } = meeting.held;
    return inHand.phase === 'prepared' && step === null && !changing;
  }

  // Set before the reads, because readTheMeetings tells of a change before its first wait, and the
  // problem is then already in that state.
  meeting.held.problem = parts.problem;
  void readTheMeetings();
  void readTheFeatures();

  return {
    state: meeting.state,
    subscribe: meeting.subscribe,
    actions: {
      ...meeting.actions,
      lookAgain: () => void readTheMeetings(),
      pause: () => void pause(),
      resume: () => void resume(),
      setTranscription(on) {
        if (!maySwitch(held.switches.transcription)) return;
        void changeTheTranscription(switches, meeting.held.inHand.meetingId, on);
      },
      setPublicBroadcast(on) {
        if (maySwitch(held.switches.publicBroadcast)) void changeThePublicBroadcast(switches, on);
      },
      // Stands after the spread, and so replaces the meeting's own setVideo, which it calls once
      // the choice is remembered for `prepared` to find.
      setVideo(on) {
        // The video choice has no waiting change of its own, so only the phase and the step
        // decide.
        if (!maySwitch({ changing: false })) return;
        choices.remember(council, meeting.held.inHand.meetingId, { video: on });
        meeting.actions.setVideo(on);
      },
      // With the stopped meeting gone, the meeting's own phase shows again.
      done() {
        held.stoppedMeeting = null;
        meeting.changed();
      },
    },
    end() {
      // Set first, so that hasEnded already answers true while the meeting is being ended.
      held.ended = true;
      meeting.end();
    },
  };
}
