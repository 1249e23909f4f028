/*
 * Lays out the meeting's switches in a fixed order: public broadcast, transcription, the picture
 * if there is one, then YouTube. Values and changes pass straight through to the controller's
 * state and actions. The only thing kept here is whether room was left for the transcription
 * switch.
 */
import { type ReactElement, type ReactNode, useState } from 'react';
import { Reserved } from '../../kit/index.ts';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import {
  LABEL_PUBLIC_BROADCAST,
  LABEL_TRANSCRIPTION,
  MESSAGE_PLAYER_NOT_SAID,
  MESSAGE_TRANSCRIBED_NOT_SAID,
  MESSAGE_YOUTUBE_NEEDS_PUBLIC,
  PUBLIC_BROADCAST_EXPLAINED,
} from '../words/switches.ts';
import { YouTubeLiveSwitch } from '../youTube/YouTubeLiveSwitch.tsx';
import type { YouTubeLiveChosen } from '../youTube/useYouTubeLive.ts';
import { MeetingSwitch } from './MeetingSwitch.tsx';

export type MeetingSettingsProps = {
  state: Pick<BroadcastControllerState, 'publicBroadcast' | 'transcription'>;
  actions: Pick<BroadcastControllerActions, 'setPublicBroadcast' | 'setTranscription'>;
  youTube: YouTubeLiveChosen;
  /** Null while it isn't known. */
  transcriptionOffered: boolean | null;
  /**
   * Makes the switches built here read-only and is passed on to the YouTube one. The picture's
   * switch arrives finished, so its caller has to lock it.
   */
  isLocked: boolean;
  isGoLiveOffered: boolean;
  /** The switch for the picture, if the meeting has one. */
  video?: ReactNode;
};

/** Sets who can hear the meeting, and whether it is transcribed. */
export function MeetingSettings(props: MeetingSettingsProps): ReactElement {
  const { state, actions, youTube, transcriptionOffered, isLocked, isGoLiveOffered } = props;
  // The note about YouTube needs publicBroadcast.on to be exactly false. While it is null nobody
  // knows whether the two settings clash, so no note is given.
  const { publicBroadcast, transcription } = state;
  // Once there is room for the switch it stays, so that nothing moves under the officer's hand.
  const [isRoomKept] = useState(transcriptionOffered === null);
  // Shown as it is when transcription is offered, or inside Reserved when it isn't but room was
  // kept. If the offer is null at first and then turns false, the room stays. If it is false from
  // the start, there is no room, and a later true adds the switch.
  const transcriptionSwitch = (
    <MeetingSwitch
      name={LABEL_TRANSCRIPTION}
      notKnown={MESSAGE_TRANSCRIBED_NOT_SAID}
      switched={transcription}
      isLocked={isLocked}
      onChange={actions.setTranscription}
    />
  );
  return (
    <>
      <MeetingSwitch
        name={LABEL_PUBLIC_BROADCAST}
        line={PUBLIC_BROADCAST_EXPLAINED}
        notKnown={MESSAGE_PLAYER_NOT_SAID}
        switched={publicBroadcast}
        note={youTube.on && publicBroadcast.on === false ? MESSAGE_YOUTUBE_NEEDS_PUBLIC : null}
        isLocked={isLocked}
        onChange={actions.setPublicBroadcast}
      />
      {transcriptionOffered && transcriptionSwitch}
      {!transcriptionOffered && isRoomKept && <Reserved>{transcriptionSwitch}</Reserved>}
      {props.video}
      <YouTubeLiveSwitch
        choice={youTube}
        isLocked={isLocked}
        isGoLiveOffered={isGoLiveOffered}
        publicBroadcast={publicBroadcast.on}
      />
    </>
  );
}
