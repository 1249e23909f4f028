/**
 * A meeting whose sound comes from another system, such as Teams, Zoom or a room system, and not
 * from this device. Only one of the two can have a meeting, and this device remembers which was
 * used last.
 */
import type { Timers } from '../../../tools/timers.ts';
import type { Readable } from '../../kit/state/store.ts';
import { pausedInTeamsAndSilent, streamIsLive } from '../../vorbels/broadcasts/streamHealth.ts';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import type { AnotherSystemActions as ThisDevicesBroadcast } from '../controller/broadcastController.ts';
import type { BroadcastCalls } from '../controller/controllerParts.ts';
import type { MeetingsRead } from '../controller/controllerState.ts';
import { splitPublishAddress } from './publishDetails.ts';
import {
  createStreamedMeeting,
  type StreamedMeeting,
  type StreamedMeetingActions,
  type StreamedMeetingState,
} from './streamedMeeting.ts';

export type SoundFrom = 'thisDevice' | 'anotherSystem';

export type AnotherSystemParts = {
  vorbels: Pick<
    BroadcastCalls,
    | 'publishAddressFor'
    | 'readWhereToPublish'
    | 'prepareMeeting'
    | 'unprepareMeeting'
    | 'startMeeting'
    | 'stopMeeting'
    | 'readStreamHealth'
  >;
  thisDevice: ThisDevicesBroadcast;
  readSoundFrom(): Promise<SoundFrom>;
  keepSoundFrom(soundFrom: SoundFrom): Promise<void>;
  checkSession(): void;
  timers: Timers;
  monotonicNow(): number;
};

export type AnotherSystemBroadcastState = StreamedMeetingState & {
  soundFrom: SoundFrom;
  arriving: boolean;
  pausedInTeamsMarked: boolean;
};

/** What this module needs to know about this device's own broadcast. */
export type ThisDeviceNow = {
  meetings: MeetingsRead;
  /** Null until the capture has reported. */
  captureIdle: boolean | null;
};

export type AnotherSystemBroadcast = Readable<AnotherSystemBroadcastState> & {
  follow(now: ThisDeviceNow): void;
  actions: StreamedMeetingActions & {
    chooseSoundFrom(soundFrom: SoundFrom): void;
    takeOver(meeting: WindowMeeting): void;
    handBack(): void;
  };
  end(): void;
};

export function createAnotherSystemBroadcast(parts: AnotherSystemParts): AnotherSystemBroadcast {
  const { vorbels, thisDevice } = parts;
  /** Null until the remembered choice has been read. */
  let soundFrom: SoundFrom | null = null;
  let thisDeviceNow: ThisDeviceNow = { meetings: { read: 'loading' }, captureIdle: null };

  const meeting: StreamedMeeting<AnotherSystemBroadcastState> = createStreamedMeeting({
    ...parts,
    isFromTeams: false,
    readTheRow: thisDevice.readTheRow,
    async readThePublishDetails() {
      const { address, user, password } = await vorbels.readWhereToPublish();
      return splitPublishAddress(vorbels.publishAddressFor(address), user, password);
    },
    meetings: () => thisDeviceNow.meetings,
    mayBeUnderWay() {
      if (soundFrom === null) return null;
      return soundFrom === 'anotherSystem' ? thisDeviceNow.captureIdle : false;
    },
    // The page for choosing a meeting already shows other broadcasts, with a way to stop them.
    takesUpWhatIsOnAir: () => false,
    watches: [{ key: () => String(isHeld()), begin: () => thisDevice.holds(isHeld()) }],
    prepared: thisDevice.switchesFor,
    letGo: () => thisDevice.switchesFor(null),
    stopped: (stopped) =>
      thisDevice.showTheStopFromAnotherSystem({ ...stopped, stopTaken: 'confirmed' }),
    sessionLost() {
      if (!meeting.known.ended) parts.checkSession();
    },
    shown: (state) => ({
      ...state,
      // A colleague can pause the meeting in Teams.
      onAir: state.paused ? 'paused' : state.onAir,
      soundFrom: soundFrom ?? 'thisDevice',
      arriving: streamIsLive(state.stream),
      pausedInTeamsMarked: pausedInTeamsAndSilent(state.stream),
    }),
  });

  /** True while the other system has a meeting under way, or may have one. */
  function isHeld(): boolean {
    const { inHand, isStartChecked } = meeting.known;
    return inHand.phase !== 'idle' || (soundFrom === 'anotherSystem' && !isStartChecked);
  }

  function choose(chosen: SoundFrom): void {
    soundFrom = chosen;
    parts.keepSoundFrom(chosen).catch(() => {});
  }

  async function readTheKeptChoice(): Promise<void> {
    const kept = await parts.readSoundFrom().catch(() => 'thisDevice' as const);
    soundFrom ??= kept;
    meeting.changed();
  }
  void readTheKeptChoice();

  return {
    state: meeting.state,
    subscribe: meeting.subscribe,
    follow(now) {
      const before = thisDeviceNow;
      thisDeviceNow = now;
      if (before.meetings !== now.meetings || before.captureIdle !== now.captureIdle) {
        meeting.changed();
      }
    },
    actions: {
      ...meeting.actions,
      chooseSoundFrom(chosen) {
        choose(chosen);
        meeting.changed();
      },
      takeOver(taken) {
        choose('anotherSystem');
        meeting.takeOver(taken);
      },
      handBack() {
        choose('thisDevice');
        meeting.letGo();
      },
    },
    end: meeting.end,
  };
}
