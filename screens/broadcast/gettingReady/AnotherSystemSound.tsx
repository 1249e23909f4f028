/*
 * Shows the sound part of the screen when another system sends the meeting: the choice of source,
 * a switch for video and, once there are any, the publish details. It keeps no state, as all it
 * shows comes from the broadcast state and changes go back through actions.setVideo.
 */
import type { ReactElement, ReactNode } from 'react';
import type { AnotherSystemBroadcast } from '../anotherSystem/anotherSystemBroadcast.ts';
import { ConsolePart } from '../console/ConsolePart.tsx';
import { GETTING_READY_WORDS } from '../words/gettingReady.ts';
import { LABEL_VIDEO } from '../words/switches.ts';
import { MeetingSwitch } from './MeetingSwitch.tsx';
import { PublishDetails } from './PublishDetails.tsx';

export type AnotherSystemSoundProps = {
  broadcast: ReturnType<AnotherSystemBroadcast['state']>;
  actions: AnotherSystemBroadcast['actions'];
  isLocked: boolean;
  asAPanel: boolean;
  soundFrom: ReactNode;
};

/** What the other system needs to know to send the meeting's sound. */
export function AnotherSystemSound(props: AnotherSystemSoundProps): ReactElement {
  const { broadcast, actions, isLocked, asAPanel, soundFrom } = props;
  // The video setting is a plain value with no request behind it, so the switch gets fixed values
  // for changing, asking, problem and answerLost, and only isLocked can make it read-only while
  // video is true or false.
  const { video, publishDetails } = broadcast;
  return (
    <ConsolePart heading={GETTING_READY_WORDS.sound} asAPanel={asAPanel}>
      {soundFrom}
      <MeetingSwitch
        name={LABEL_VIDEO}
        line={GETTING_READY_WORDS.video}
        notKnown={GETTING_READY_WORDS.video}
        switched={{ on: video, changing: false, asking: false, problem: null, answerLost: false }}
        isLocked={isLocked}
        onChange={actions.setVideo}
      />
      {publishDetails && <PublishDetails details={publishDetails} />}
    </ConsolePart>
  );
}
