/*
 * Shows a live broadcast in the Teams tab: what arrives from Teams, the pause and stop controls,
 * the streaming details and the agenda. The page builds these pieces once from the controller's
 * state, then places them in a narrow or a wide layout. Presses go to the controller's actions,
 * and their results come back as new state. The agenda and the listener count have hooks of their
 * own, both given the start time that the state holds.
 */
import { type ReactElement, useState } from 'react';
import { LiveAgendaPanel } from '../../broadcast/agenda/LiveAgendaPanel.tsx';
import { useLiveAgenda } from '../../broadcast/agenda/useLiveAgenda.ts';
import type { PublishDetails } from '../../broadcast/anotherSystem/publishDetails.ts';
import { Console } from '../../broadcast/console/Console.tsx';
import { ScrollingRegion } from '../../broadcast/console/ScrollingRegion.tsx';
import { PinnedFoot } from '../../broadcast/console/PinnedFoot.tsx';
import { useListeners } from '../../broadcast/listeners/useListeners.ts';
import { IncomingStreamPanel } from '../../broadcast/onAir/IncomingStreamPanel.tsx';
import { heardOnAir, lampOf } from '../../broadcast/onAir/lamps.ts';
import { StreamNotStopped } from '../../broadcast/onAir/StreamNotStopped.tsx';
import { LABEL_LISTENERS, listenersHearingLine } from '../../broadcast/words/capture.ts';
import { ON_AIR_WORDS } from '../../broadcast/words/onAir.ts';
import { LABEL_PAUSE, LABEL_RESUME } from '../../broadcast/words/pausing.ts';
import { STOP_WORDS } from '../../broadcast/words/stopping.ts';
import {
  AskFirstButton,
  Button,
  Facts,
  FormMessage,
  Notice,
  useNarrowScreen,
} from '../../kit/index.ts';
import { councilTitle } from '../../vorbels/account/sessionDetails.ts';
import { TeamsFrame } from '../TeamsFrame.tsx';
import { TEAMS_JUDGEMENT_IN_WORDS, TEAMS_ON_AIR_WORDS as WORDS } from '../teamsWords.ts';
import { stepButton, type TeamsPageProps } from './teamsPage.ts';
import { TeamsPublishDetails } from './TeamsPublishDetails.tsx';

export function TeamsOnAirPage(props: TeamsPageProps): ReactElement {
  const { council, state, actions, onSessionLost } = props;
  const { meetingId, onAir, paused, notSilenced, busy, publishDetails, startedAtVorbelsMs } = state;
  const agenda = useLiveAgenda({
    meetingId,
    broadcastStart: startedAtVorbelsMs,
    // The session is checked only after a press, and so the officer is told that the press was
    // lost.
    onCheckSession: () => onSessionLost(true),
  });
  const listeners = useListeners(startedAtVorbelsMs);
  // Judged once from the stream and the public broadcast together. The listeners line and the lamp
  // both use this value, so they cannot contradict each other.
  const heard = heardOnAir(onAir, state.publicBroadcast);
  const isNarrow = useNarrowScreen();
  // The notices stand above the facts, so that a stream that did not stop, or listeners who cannot
  // hear, is the first thing in this part.
  const whatArrives = (
    <>
      <StreamNotStopped of={state.publicBroadcast} />
      {state.resumeNotice && <Notice role="status">{state.resumeNotice}</Notice>}
      {state.listenersCannotHear && (
        <Notice gravity="warning" role="alert">
          {WORDS.listenersCannotHear}
        </Notice>
      )}
      <Facts facts={[[LABEL_LISTENERS, listenersHearingLine(heard, listeners.count)]]} />
      <IncomingStreamPanel stream={state.stream} />
    </>
  );
  // Which buttons show depends on two flags. Not paused: only Pause. Paused and silenced: only
  // Resume, as the primary button. Paused but notSilenced: both, so the officer can press Pause
  // again, and Resume loses its primary look so that it does not draw the press. Stop asks first
  // in every case, and a problem from the state appears below the buttons.
  const controls = (
    <div className="teams__controls">
      <div className="teams__pausing">
        {(!paused || notSilenced) && (
          <Button size="live" {...stepButton(busy, 'pausing')} onPress={actions.pause}>
            {LABEL_PAUSE}
          </Button>
        )}
        {paused && (
          <Button
            {...(!notSilenced && { variant: 'primary' })}
            size="live"
            {...stepButton(busy, 'resuming')}
            onPress={actions.resume}
          >
            {LABEL_RESUME}
          </Button>
        )}
      </div>
      <AskFirstButton
        variant="danger"
        ask={STOP_WORDS.button}
        question={WORDS.stopQuestion}
        yes={STOP_WORDS.yes}
        no={STOP_WORDS.no}
        {...stepButton(busy, 'stopping')}
        onYes={actions.stop}
      />
      <FormMessage message={state.problem} />
    </div>
  );
  // Without publish details there is nothing to give Teams again, so the button that opens them is
  // left out too.
  const streaming = publishDetails && <TeamsStreamingDetails details={publishDetails} />;
  // The tags are off during a pause and also once the stream is noLongerLive. That second test
  // uses onAir itself, not the combined judgement in heard.
  const agendaPanel = (
    <LiveAgendaPanel
      agenda={agenda}
      isPaused={paused}
      tagsOff={paused || onAir === 'noLongerLive'}
    />
  );
  // The agenda panel is the second child in both layouts, so React keeps it, with its state, when
  // the width crosses the limit. Moving it in one layout only would build it afresh. The other
  // pieces have different parents in the two layouts and do start again: opened streaming details,
  // for example, close. On a narrow screen the controls are in the pinned foot; on a wide one they
  // scroll with the rest of their panel.
  return (
    <TeamsFrame title={state.meetingTitle ?? WORDS.heading} council={councilTitle(council)}>
      <Console lamp={lampOf(heard, TEAMS_JUDGEMENT_IN_WORDS[heard], 'phrase')} keepsItsHeight>
        {isNarrow ? (
          <div className="panels teams">
            <div className="teams__part">{whatArrives}</div>
            {agendaPanel}
            <PinnedFoot>{controls}</PinnedFoot>
            <div className="teams__part">{streaming}</div>
          </div>
        ) : (
          <div className="panels teams">
            <section className="panel">
              <ScrollingRegion label={ON_AIR_WORDS.controls}>
                {whatArrives}
                {controls}
                {streaming}
              </ScrollingRegion>
            </section>
            {agendaPanel}
          </div>
        )}
      </Console>
    </TeamsFrame>
  );
}

/** The address and key stay at hand, as Teams forgets them when its streaming stops. */
function TeamsStreamingDetails({ details }: { details: PublishDetails }): ReactElement {
  // Closed at first and on each new mount. The details are rendered only while this is true, so
  // closing removes them, and opening mounts them anew instead of bringing back fields that were
  // revealed before.
  const [isOpen, setOpen] = useState(false);
  return (
    <div className="teams__streaming">
      <Button aria-expanded={isOpen} onPress={() => setOpen(!isOpen)}>
        {isOpen ? WORDS.hideTheDetails : WORDS.startStreamingAgain}
      </Button>
      {isOpen && (
        <>
          <p>{WORDS.streamingStopped}</p>
          <TeamsPublishDetails details={details} />
        </>
      )}
    </div>
  );
}
