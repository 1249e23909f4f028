import type { ReactElement, ReactNode } from 'react';
import { LiveAgendaPanel } from '../agenda/LiveAgendaPanel.tsx';
import { CaptureWarnings } from '../checks/CaptureWarnings.tsx';
import { Console, type Lamp } from '../console/Console.tsx';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { LivePicture } from '../listeners/LivePicture.tsx';
import { SoundPanel } from '../sound/SoundPanel.tsx';
import { meetingName } from '../words/times.ts';
import { OnAirPanels } from './OnAirPanels.tsx';
import { isAnAlarm } from './onAirLines.ts';
import type { MeetingOnAir } from './useMeetingOnAir.ts';
import { PinnedStop } from './PinnedStop.tsx';

/** What both forms of the screen are given. */
export type OnAirFormProps = {
  council: string;
  state: BroadcastControllerState;
  actions: BroadcastControllerActions;
  meeting: MeetingOnAir;
  /** How the broadcast is stopped. */
  stop: ReactNode;
  isStopQuestionOpen: boolean;
  /** Null while the capture answers. */
  startAgain: ReactNode;
};

export type OnAirFrameProps = OnAirFormProps & {
  lamp: Lamp;
  /** After the lamp, and what stands at the far side of it. */
  lines?: ReactNode;
  figures?: ReactNode;
  /** None on a phone, where all of them scroll. */
  controlsTop: ReactNode;
  controls: ReactNode;
  soundHeading?: string;
  needsALook: boolean;
};

/** What stays in its place whether the meeting is on air or paused. */
export function OnAirFrame(props: OnAirFrameProps): ReactElement {
  const { council, state, actions, meeting, lamp, lines, figures, stop } = props;
  const { capture, problem } = state;
  const { isNarrow, agenda, statusKey } = meeting;
  const alarm = <CaptureWarnings warnings={capture.warnings.filter(isAnAlarm)} />;
  return (
    <Console
      heading={meetingName(capture.meetingTitle, capture.meetingId)}
      lamp={lamp}
      lines={
        <>
          {!isNarrow && alarm}
          {lines}
        </>
      }
      figures={figures}
    >
      {/* A phone's head stays at the top, and must leave room for the controls. */}
      {isNarrow && <div className="console__lines">{alarm}</div>}
      <OnAirPanels
        controlsTop={props.controlsTop}
        controls={props.controls}
        sound={
          <SoundPanel
            status={capture}
            {...(props.soundHeading && { heading: props.soundHeading })}
            aboveIt={statusKey}
            warnings={[]}
            asAPanel={!isNarrow}
            meterFirst={isNarrow}
            onChooseInput={actions.chooseInput}
            after={<LivePicture council={council} />}
          />
        }
        agenda={
          <LiveAgendaPanel
            agenda={agenda}
            isPaused={capture.paused}
            tagsOff={capture.paused || capture.onAir === 'noLongerLive'}
            isSettling={meeting.isAgendaSettling}
            asAPanel={!isNarrow}
          />
        }
        needsALook={props.needsALook}
        isStopQuestionOpen={props.isStopQuestionOpen}
      />
      {isNarrow && <PinnedStop stop={stop} problem={problem} />}
    </Console>
  );
}
