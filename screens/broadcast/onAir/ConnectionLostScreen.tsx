/*
 * Draws the screen for the time in which the connection is lost and the device tries again. It
 * keeps no state of its own: the capture gives the heading, the line about the loss and the sound
 * panel. The buttons are made by the caller. On a wide screen the problem and the buttons stand at
 * the foot of the controls, and on a narrow one they are pinned below the panels.
 */
import type { ReactElement, ReactNode } from 'react';
import { FormMessage, useNarrowScreen } from '../../kit/index.ts';
import { Console } from '../console/Console.tsx';
import { Panel } from '../console/Panel.tsx';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { SoundPanel } from '../sound/SoundPanel.tsx';
import {
  connectionLostLine,
  LABEL_SOUND_IN_THE_ROOM,
  MESSAGE_CONNECTION_DROPPED,
  MESSAGE_GAP_FILLED_AFTERWARDS,
  MESSAGE_LISTENERS_NOT_HEARING,
  MESSAGE_RECONNECTING,
  MESSAGE_RECONNECTING_BY_ITSELF,
  MESSAGE_STILL_RECORDING,
} from '../words/capture.ts';
import { ON_AIR_WORDS } from '../words/onAir.ts';
import { meetingName } from '../../words/names.ts';
import { PinnedStop } from './PinnedStop.tsx';
import '../afterALoss/lost.css';

/**
 * The whole controller state comes in, though the screen reads just the capture, the problem and
 * `busy`. Of the actions it uses the choice of an input.
 */
export type ConnectionLostScreenProps = {
  state: BroadcastControllerState;
  actions: BroadcastControllerActions;
  stop: ReactNode;
  /**
   * Must be null when starting again is not offered. The sound panel is told whether it is there
   * by a comparison with null, so undefined or false would count as a button.
   */
  startAgain: ReactNode;
};

/** The device reconnects by itself: there is nothing for the officer to do, and that is said first. */
export function ConnectionLostScreen(props: ConnectionLostScreenProps): ReactElement {
  const { state, actions, stop, startAgain } = props;
  // `lostAt` and `attempt` word the line about the loss. `problem` and `busy` also go into the
  // text for `aboveIt`, which thus changes when one of them does.
  const { capture, problem, busy } = state;
  // Decides where the message and the buttons go. The two places exclude each other, so a button
  // is not drawn twice.
  const isNarrow = useNarrowScreen();
  return (
    <Console
      heading={meetingName(capture.meetingTitle, capture.meetingId)}
      lamp={{ says: MESSAGE_RECONNECTING, tally: 'not-heard' }}
    >
      <div className="panels">
        <Panel
          heading={ON_AIR_WORDS.controls}
          isWide
          foot={
            !isNarrow && (
              <>
                {/* What is said grows upwards, away from the button. */}
                <FormMessage message={problem} />
                {startAgain}
                <div>{stop}</div>
              </>
            )
          }
        >
          <div className="lost">
            <p className="lost__first">{MESSAGE_LISTENERS_NOT_HEARING}</p>
            <p>{connectionLostLine(capture.lostAt, capture.attempt)}</p>
            <ul className="bullets">
              <li>{MESSAGE_CONNECTION_DROPPED}</li>
              <li>{MESSAGE_STILL_RECORDING}</li>
              <li>{MESSAGE_RECONNECTING_BY_ITSELF}</li>
            </ul>
            <p>{MESSAGE_GAP_FILLED_AFTERWARDS}</p>
          </div>
        </Panel>
        <SoundPanel
          status={capture}
          heading={LABEL_SOUND_IN_THE_ROOM}
          aboveIt={`${problem} ${busy} ${startAgain !== null}`}
          asAPanel
          onChooseInput={actions.chooseInput}
        />
      </div>
      {isNarrow && (
        <PinnedStop stop={stop}>
          <FormMessage message={problem} />
          {startAgain}
        </PinnedStop>
      )}
    </Console>
  );
}
