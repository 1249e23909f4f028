import type { ReactElement } from 'react';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { MeetingSwitch } from '../gettingReady/MeetingSwitch.tsx';
import { ON_AIR_WORDS } from '../words/onAir.ts';
import {
  LABEL_PUBLIC_BROADCAST,
  MESSAGE_PLAYER_NOT_SAID,
  MESSAGE_PUBLIC_OFF_STREAM_NOT_STOPPED,
} from '../words/switches.ts';
import { liveOfThisBroadcast } from '../youTube/liveRecord.ts';
import type { MeetingOnAir } from './useMeetingOnAir.ts';

export type PublicBroadcastSwitchProps = {
  state: BroadcastControllerState;
  actions: BroadcastControllerActions;
  meeting: MeetingOnAir;
  isStopQuestionOpen: boolean;
};

export function PublicBroadcastSwitch(props: PublicBroadcastSwitchProps): ReactElement {
  const { state, actions, meeting, isStopQuestionOpen } = props;
  const { publicBroadcast, busy } = state;
  const live = liveOfThisBroadcast(meeting.youTube, meeting.broadcastStart);
  const isOnYouTube = live?.chosen && (live.state === 'starting' || live.state === 'live');
  // This warning is too grave for small print that can be out of view: `ToldMeanwhile` has it.
  const isToldBelow = publicBroadcast.problem === MESSAGE_PUBLIC_OFF_STREAM_NOT_STOPPED;
  return (
    <MeetingSwitch
      name={LABEL_PUBLIC_BROADCAST}
      line={ON_AIR_WORDS.publicBroadcastExplained}
      notKnown={MESSAGE_PLAYER_NOT_SAID}
      switched={isToldBelow ? { ...publicBroadcast, problem: null } : publicBroadcast}
      isLocked={busy === 'stopping' || isStopQuestionOpen}
      note={publicBroadcast.on && isOnYouTube ? ON_AIR_WORDS.endsOnYouTube : null}
      onChange={actions.setPublicBroadcast}
    />
  );
}
