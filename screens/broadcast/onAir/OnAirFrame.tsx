import type { ReactElement, ReactNode } from 'react';
import { captureForThisDevice } from '../../capture/nativeCapture.ts';
import { reloadThePage } from '../../device/view.ts';
import { LiveAgendaPanel } from '../agenda/LiveAgendaPanel.tsx';
import { CaptureWarnings } from '../checks/CaptureWarnings.tsx';
import { Console, type Lamp } from '../console/Console.tsx';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { Button, FormMessage, Notice } from '../../kit/index.ts';
import { LivePicture } from '../listeners/LivePicture.tsx';
import { SoundPanel } from '../sound/SoundPanel.tsx';
import { ON_AIR_WORDS } from '../words/onAir.ts';
import { meetingName } from '../../words/names.ts';
import { OnAirPanels } from './OnAirPanels.tsx';
import { isAnAlarm } from './onAirLines.ts';
import { aReloadHelps } from './lamps.ts';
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
  /** Why the last press came to nothing, where the broadcast itself doesn't say so. */
  problem?: string | null;
  needsALook: boolean;
};

/** What stays in its place whether the meeting is on air or paused. */
export function OnAirFrame(props: OnAirFrameProps): ReactElement {
  const { council, state, actions, meeting, lamp, lines, figures, stop } = props;
  const { capture } = state;
  const { isNarrow, agenda, statusKey } = meeting;
  const alarms = capture.warnings.filter(isAnAlarm);
  const alarm = alarms.length > 0 && <CaptureWarnings warnings={alarms} />;
  const told = (
    <>
      {aReloadHelps(state) && (
        <Button variant="primary" size="live" onPress={reloadToCarryOn}>
          {ON_AIR_WORDS.reload}
        </Button>
      )}
      {state.listenersCannotHear && (
        <Notice gravity="warning" role="alert">
          {ON_AIR_WORDS.listenersCannotHear}
        </Notice>
      )}
      {state.pauseLine && (
        <Notice gravity="warning" role="status">
          {state.pauseLine}
        </Notice>
      )}
      <FormMessage message={state.problem} />
      <FormMessage message={props.problem ?? null} />
      <FormMessage message={agenda.problem?.message ?? null} />
    </>
  );
  return (
    <Console
      heading={meetingName(capture.meetingTitle, capture.meetingId)}
      lamp={lamp}
      lines={lines}
      alarm={!isNarrow && alarm}
      figures={figures}
      told={!isNarrow && told}
    >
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
            agenda={{ ...agenda, problem: null }}
            isPaused={capture.paused}
            tagsOff={capture.paused || capture.onAir === 'noLongerLive'}
            isSettling={meeting.isAgendaSettling}
            asAPanel={!isNarrow}
          />
        }
        needsALook={props.needsALook}
        isStopQuestionOpen={props.isStopQuestionOpen}
      />
      {isNarrow && (
        <PinnedStop stop={stop}>
          {alarm}
          {told}
          {props.startAgain}
        </PinnedStop>
      )}
    </Console>
  );
}

/** The browser's broadcast is taken up again by the page that comes after this one. */
function reloadToCarryOn(): void {
  captureForThisDevice()?.letAReloadThrough?.();
  reloadThePage();
}
