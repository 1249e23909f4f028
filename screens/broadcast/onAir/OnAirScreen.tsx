import { type ReactElement, type ReactNode, useState } from 'react';
import { meetingName } from '../../words/names.ts';
import { LiveAgendaPanel } from '../agenda/LiveAgendaPanel.tsx';
import { CaptureWarnings } from '../checks/CaptureWarnings.tsx';
import { Console } from '../console/Console.tsx';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { LivePicture } from '../listeners/LivePicture.tsx';
import { SoundPanel } from '../sound/SoundPanel.tsx';
import { LABEL_SOUND_IN_THE_ROOM } from '../words/capture.ts';
import { LABEL_SOUND_WHILE_PAUSED } from '../words/pausing.ts';
import { SOUND_WORDS } from '../words/sound.ts';
import { onAirLamp, type Standing, standingOf } from './lamps.ts';
import { MeetingControls } from './MeetingControls.tsx';
import { OnAirFigures } from './OnAirFigures.tsx';
import { isAnAlarm, needsALook } from './onAirLines.ts';
import { OnAirPanels } from './OnAirPanels.tsx';
import { PinnedStop } from './PinnedStop.tsx';
import { SaidWhileLive, WhenLines } from './SaidWhileLive.tsx';
import { ListenersHearNothing, SaidWhileLost } from './SaidWhileLost.tsx';
import { SaidWhilePaused } from './SaidWhilePaused.tsx';
import { ToldMeanwhile } from './ToldMeanwhile.tsx';
import { useMeetingOnAir } from './useMeetingOnAir.ts';

export type OnAirScreenProps = {
  state: BroadcastControllerState;
  actions: BroadcastControllerActions;
  /** How the broadcast is stopped. */
  stop: ReactNode;
  isStopQuestionOpen: boolean;
  /** Null while the capture answers. */
  startAgain: ReactNode;
  onCheckSession: () => void;
};

const SOUND_HEADINGS: Readonly<Record<Standing, string>> = {
  live: SOUND_WORDS.heading,
  paused: LABEL_SOUND_WHILE_PAUSED,
  lost: LABEL_SOUND_IN_THE_ROOM,
};

/**
 * This device's own broadcast, on air. It is one screen from going live to the stop: a pause or a lost
 * connection changes what is said, and moves nothing that can be pressed.
 */
export function OnAirScreen(props: OnAirScreenProps): ReactElement {
  const { state, actions, stop, startAgain } = props;
  const { capture } = state;
  const meeting = useMeetingOnAir(state, props.onCheckSession);
  const { isNarrow, agenda, statusKey } = meeting;
  const standing = standingOf(state, Date.now());
  const isResuming = useResuming(state);
  const [soundProblem, setSoundProblem] = useState<string | null>(null);

  const alarms = capture.warnings.filter(isAnAlarm);
  const alarm = alarms.length > 0 && <CaptureWarnings warnings={alarms} />;
  const told = (
    <ToldMeanwhile state={state} failures={[soundProblem, agenda.problem?.message ?? null]} />
  );
  const controls = (
    <MeetingControls
      {...props}
      standing={standing}
      meeting={meeting}
      onSoundProblem={setSoundProblem}
    />
  );
  const said = {
    live: <SaidWhileLive state={state} meeting={meeting} />,
    paused: <SaidWhilePaused state={state} />,
    lost: <SaidWhileLost state={state} isNarrow={isNarrow} />,
  }[standing];
  return (
    <Console
      heading={meetingName(capture.meetingTitle, capture.meetingId)}
      lamp={onAirLamp(state, standing, isResuming)}
      lines={
        <div className="band__lines">
          {standing === 'live' && !isNarrow && <WhenLines state={state} />}
        </div>
      }
      alarm={!isNarrow && alarm}
      figures={!isNarrow && <OnAirFigures state={state} standing={standing} meeting={meeting} />}
      told={!isNarrow && told}
    >
      <OnAirPanels
        controlsTop={
          !isNarrow && (
            <>
              {controls}
              {startAgain}
            </>
          )
        }
        controls={
          <>
            {isNarrow && controls}
            {said}
          </>
        }
        sound={
          <SoundPanel
            status={capture}
            heading={SOUND_HEADINGS[standing]}
            aboveIt={statusKey}
            warnings={[]}
            asAPanel={!isNarrow}
            meterFirst={isNarrow}
            onChooseInput={actions.chooseInput}
            after={<LivePicture />}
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
        needsALook={needsALook(state, soundProblem)}
        isStopQuestionOpen={props.isStopQuestionOpen}
      />
      {isNarrow && (
        <PinnedStop stop={stop}>
          {standing === 'lost' && <ListenersHearNothing />}
          {alarm}
          {told}
          {startAgain}
        </PinnedStop>
      )}
    </Console>
  );
}

/** After a pause, "starting" is the meeting going on. */
function useResuming({ capture: { paused, onAir } }: BroadcastControllerState): boolean {
  const [isResuming, setResuming] = useState(paused);
  if (paused && !isResuming) setResuming(true);
  if (!paused && isResuming && (onAir ?? 'starting') !== 'starting') setResuming(false);
  return isResuming;
}
