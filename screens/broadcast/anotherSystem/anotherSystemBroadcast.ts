/**
 * A meeting whose sound comes from another system, such as Teams, Zoom or a room system, in place of
 * this device's capture. The two give way to each other, and this device remembers which it was.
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
  /** This device remembers where the sound last came from. */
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

/** What it follows of this device's own broadcast. */
export type ThisDeviceNow = {
  meetings: MeetingsRead;
  /** Null until its capture was heard. */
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
  /** Null until the kept choice was read. */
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
    // This device's own broadcast tells of it where meetings are chosen.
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
      // A colleague may pause it in Teams.
      onAir: state.paused ? 'paused' : state.onAir,
      soundFrom: soundFrom ?? 'thisDevice',
      arriving: streamIsLive(state.stream),
      pausedInTeamsMarked: pausedInTeamsAndSilent(state.stream),
    }),
  });

  /** The broadcast, and not by this device. */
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
