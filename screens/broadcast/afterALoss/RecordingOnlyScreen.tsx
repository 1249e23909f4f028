import type { ReactElement } from 'react';
import { AskFirstButton } from '../../kit/index.ts';
import { Console } from '../console/Console.tsx';
import type { OtherPart } from '../console/ConsoleParts.tsx';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { recordingForLine, WHILE_RECORDING_ONLY_WORDS as WORDS } from '../words/afterALoss.ts';
import { STOP_WORDS } from '../words/stopping.ts';
import { recordingStatus } from './recordingStatus.ts';

export type RecordingOnlyScreenProps = {
  councilTitle: string;
  state: BroadcastControllerState;
  actions: BroadcastControllerActions;
  sound: OtherPart;
};

/** Shown when vorbels could not be reached, and this device only records the room. */
export function RecordingOnlyScreen(props: RecordingOnlyScreenProps): ReactElement {
  const { councilTitle, state, actions, sound } = props;
  return (
    <Console
      heading={councilTitle}
      lamp={{ says: recordingStatus(state, WORDS.status) }}
      lines={<p className="band__line">{recordingForLine(state.capture.recordedSeconds)}</p>}
      parts={{
        first: {
          isWide: true,
          content: (
            <AskFirstButton
              ask={WORDS.stop}
              variant="danger"
              question={WORDS.question}
              yes={STOP_WORDS.yes}
              no={WORDS.no}
              alreadyAsked={state.stopAsked}
              isPending={state.busy === 'stopping'}
              onYes={actions.stop}
              onNo={actions.stopNotWanted}
            />
          ),
        },
        others: [sound],
      }}
    />
  );
}
