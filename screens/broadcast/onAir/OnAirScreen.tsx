import { type ReactElement, type ReactNode, useState } from 'react';
import { meetingName } from '../../words/names.ts';
import { LiveAgendaPanel } from '../agenda/LiveAgendaPanel.tsx';
import { CaptureWarnings } from '../checks/CaptureWarnings.tsx';
import { Console } from '../console/Console.tsx';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { LivePicture } from '../listeners/LivePicture.tsx';
import { SoundPanel } from '../sound/SoundPanel.tsx';
import { TabMeter } from '../sound/TabMeter.tsx';
import { AGENDA_WORDS } from '../words/agenda.ts';
import { LABEL_SOUND_IN_THE_ROOM } from '../words/capture.ts';
import { ON_AIR_WORDS } from '../words/onAir.ts';
import { LABEL_SOUND_WHILE_PAUSED } from '../words/pausing.ts';
import { SOUND_WORDS } from '../words/sound.ts';
import { onAirLamp, type Standing, standingOf } from './lamps.ts';
import { MeetingControls } from './MeetingControls.tsx';
import { OnAirFigures, showsACount } from './OnAirFigures.tsx';
import { isAnAlarm, needsALook } from './onAirLines.ts';
import { SaidWhileLive, WhenLines } from './SaidWhileLive.tsx';
import { ListenersHearNothing, SaidWhileLost } from './SaidWhileLost.tsx';
import { SaidWhilePaused } from './SaidWhilePaused.tsx';
import { ToldMeanwhile } from './ToldMeanwhile.tsx';
import { useMeetingOnAir } from './useMeetingOnAir.ts';

export type OnAirScreenProps = {
  state: BroadcastControllerState;
  actions: BroadcastControllerActions;
  /** The buttons and questions that stop the broadcast. */
  stop: ReactNode;
  isStopQuestionOpen: boolean;
  /** Asks whether to start the capture again. Null while the capture answers. */
  startAgain: ReactNode;
  onCheckSession: () => void;
};

const SOUND_HEADINGS: Readonly<Record<Standing, string>> = {
  live: SOUND_WORDS.heading,
  paused: LABEL_SOUND_WHILE_PAUSED,
  lost: LABEL_SOUND_IN_THE_ROOM,
};

/**
 * The screen for this device's own broadcast, from going live to the stop. A pause or a lost
 * connection changes the text, but moves nothing that can be pressed.
 */
export function OnAirScreen(props: OnAirScreenProps): ReactElement {
  const { state, actions, stop, startAgain } = props;
  const { capture } = state;
  const meeting = useMeetingOnAir(state, props.onCheckSession);
  const { isNarrow, agenda } = meeting;
  const standing = standingOf(state, Date.now());
  const isResuming = useResuming(state);
  const [soundProblem, setSoundProblem] = useState<string | null>(null);

  const alarms = capture.warnings.filter(isAnAlarm);
  const saysTheLossAtItsFoot = isNarrow && standing === 'lost';
  const sound = {
    heading: ON_AIR_WORDS.sound,
    inItsTab: <TabMeter />,
    content: (
      <SoundPanel
        status={capture}
        heading={SOUND_HEADINGS[standing]}
        warnings={[]}
        meterFirst={isNarrow}
        onChooseInput={actions.chooseInput}
        after={<LivePicture />}
      />
    ),
  };
  const agendaPart = {
    heading: AGENDA_WORDS.heading,
    content: (
      <LiveAgendaPanel
        agenda={{ ...agenda, problem: null }}
        isPaused={capture.paused}
        tagsOff={capture.paused || capture.onAir === 'noLongerLive'}
      />
    ),
  };
  return (
    <Console
      heading={meetingName(capture.meetingTitle, capture.meetingId)}
      lamp={onAirLamp(state, standing, isResuming)}
      keepsItsHeight
      lines={standing === 'live' && !isNarrow && <WhenLines state={state} />}
      alarm={
        (saysTheLossAtItsFoot || alarms.length > 0) && (
          <>
            {saysTheLossAtItsFoot && <ListenersHearNothing />}
            <CaptureWarnings warnings={alarms} />
          </>
        )
      }
      figures={<OnAirFigures state={state} standing={standing} meeting={meeting} />}
      hasACount={showsACount(state, standing, meeting)}
      told={
        <ToldMeanwhile state={state} failures={[soundProblem, agenda.problem?.message ?? null]} />
      }
      parts={{
        tabsOf: ON_AIR_WORDS.parts,
        first: {
          heading: ON_AIR_WORDS.controls,
          needsALook: needsALook(state, soundProblem),
          isAsking: props.isStopQuestionOpen,
          content: (
            <>
              <MeetingControls
                {...props}
                standing={standing}
                meeting={meeting}
                onSoundProblem={setSoundProblem}
              />
              {!isNarrow && startAgain}
              {standing === 'live' && <SaidWhileLive state={state} meeting={meeting} />}
              {standing === 'paused' && <SaidWhilePaused state={state} />}
              {standing === 'lost' && <SaidWhileLost state={state} isNarrow={isNarrow} />}
            </>
          ),
        },
        others: isNarrow ? [agendaPart, sound] : [sound, agendaPart],
      }}
      foot={
        isNarrow && (
          <>
            {startAgain}
            {stop}
          </>
        )
      }
    />
  );
}

/** After a pause, the status "starting" means that the meeting is being resumed. */
function useResuming({ capture: { paused, onAir } }: BroadcastControllerState): boolean {
  const [isResuming, setResuming] = useState(paused);
  if (paused && !isResuming) setResuming(true);
  if (!paused && isResuming && (onAir ?? 'starting') !== 'starting') setResuming(false);
  return isResuming;
}
