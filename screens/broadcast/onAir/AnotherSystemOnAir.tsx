/*
 * Puts together the screen for a meeting whose sound another system sends. The broadcast's state
 * comes in from outside, while the listeners and the agenda are followed from here. Warnings and
 * problems go above the parts, the controls form the first part and the agenda the second. On a
 * narrow screen the stop control moves from the controls to the foot.
 */
import type { ReactElement, ReactNode } from 'react';
import { Facts, FormMessage, Notice, Status, useNarrowScreen } from '../../kit/index.ts';
import { LiveAgendaPanel } from '../agenda/LiveAgendaPanel.tsx';
import { useLiveAgenda } from '../agenda/useLiveAgenda.ts';
import type { AnotherSystemBroadcastState } from '../anotherSystem/anotherSystemBroadcast.ts';
import { Console } from '../console/Console.tsx';
import type { PublicBroadcast } from '../controller/controllerState.ts';
import { LivePicture } from '../listeners/LivePicture.tsx';
import { useListeners } from '../listeners/useListeners.ts';
import { AGENDA_WORDS } from '../words/agenda.ts';
import { MESSAGE_STOP_THE_OTHER_SYSTEM_TOO } from '../words/anotherSystem.ts';
import { LABEL_LISTENERS, listenersHearingLine } from '../words/capture.ts';
import { ON_AIR_WORDS } from '../words/onAir.ts';
import { meetingName } from '../../words/names.ts';
import { IncomingStreamPanel } from './IncomingStreamPanel.tsx';
import { anotherSystemLamp, heardOnAir } from './lamps.ts';
import { StreamNotStopped } from './StreamNotStopped.tsx';
import './controls.css';

export type AnotherSystemOnAirProps = {
  broadcast: AnotherSystemBroadcastState;
  /**
   * Read along with the broadcast's own state, to decide what is said about being heard and
   * whether a stream was not stopped.
   */
  publicBroadcast: PublicBroadcast;
  /**
   * Made by the caller and placed once, in the controls or at the foot.
   */
  stop: ReactNode;
  /**
   * Tells the console that the controls hold an open question. It comes from outside, as the stop
   * control does.
   */
  isStopQuestionOpen: boolean;
  onCheckSession: () => void;
};

/** The screen for a meeting on air whose sound comes from another system. */
export function AnotherSystemOnAir(props: AnotherSystemOnAirProps): ReactElement {
  const { broadcast, stop, isStopQuestionOpen, onCheckSession } = props;
  // A problem, or listeners who cannot hear, also marks the controls as needing a look, so it is
  // noticed from the agenda. The agenda's tags are off during a pause and once `onAir` is
  // 'noLongerLive'.
  const { meetingId, meetingTitle, onAir, problem, startedAtVorbelsMs } = broadcast;
  // The lamp and the line about listeners both use this one value, so they cannot contradict each
  // other.
  const heard = heardOnAir(onAir, props.publicBroadcast);
  const isNarrow = useNarrowScreen();
  // No start is given, as the count is used here and the history is not.
  const listeners = useListeners();
  // The agenda's problem is shown above the parts, where it is seen whichever part is open. The
  // panel gets null in its place, or the same message would stand twice.
  const agenda = useLiveAgenda({
    meetingId,
    broadcastStart: startedAtVorbelsMs,
    onCheckSession,
  });
  return (
    <Console
      heading={meetingName(meetingTitle, meetingId)}
      lamp={anotherSystemLamp(heard)}
      keepsItsHeight
      told={
        <>
          <StreamNotStopped of={props.publicBroadcast} />
          {broadcast.listenersCannotHear && (
            <Notice gravity="warning" role="alert">
              {ON_AIR_WORDS.listenersCannotHear}
            </Notice>
          )}
          <FormMessage message={problem} />
          <FormMessage message={agenda.problem?.message ?? null} />
        </>
      }
      parts={{
        tabsOf: ON_AIR_WORDS.parts,
        first: {
          heading: ON_AIR_WORDS.controls,
          needsALook: problem !== null || broadcast.listenersCannotHear,
          isAsking: isStopQuestionOpen,
          content: (
            <>
              {!isNarrow && <div className="controls">{stop}</div>}
              <p>{MESSAGE_STOP_THE_OTHER_SYSTEM_TOO}</p>
              <Facts facts={[[LABEL_LISTENERS, listenersHearingLine(heard, listeners.count)]]} />
              <div className="incoming">
                <IncomingStreamPanel stream={broadcast.stream} />
                <LivePicture />
              </div>
              {broadcast.pausedInTeamsMarked && <Status>{ON_AIR_WORDS.pausedInTeams}</Status>}
            </>
          ),
        },
        others: [
          {
            heading: AGENDA_WORDS.heading,
            content: (
              <LiveAgendaPanel
                agenda={{ ...agenda, problem: null }}
                isPaused={broadcast.paused}
                tagsOff={broadcast.paused || onAir === 'noLongerLive'}
              />
            ),
          },
        ],
      }}
      foot={isNarrow && stop}
    />
  );
}
