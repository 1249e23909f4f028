import type { ReactElement } from 'react';
import { AskFirstButton, Status } from '../../kit/index.ts';
import { isStreamingOrPaused } from '../../../protocol/controlRow.ts';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { BROADCASTING_ELSEWHERE_WORDS as WORDS } from '../words/page.ts';

export type BroadcastingElsewhereProps = {
  state: BroadcastControllerState;
  actions: BroadcastControllerActions;
};

/** Shown when vorbels has a broadcast on air that doesn't come from this device. */
export function BroadcastingElsewhere(props: BroadcastingElsewhereProps): ReactElement | null {
  const { row, busy, fromABrowser, isStopOwed } = props.state;
  if (row === null || !isStreamingOrPaused(row)) return null;
  // vorbels may still show what was stopped here.
  const mayBeInAnotherTab = fromABrowser && !isStopOwed;
  return (
    <div className="elsewhere">
      <Status>{mayBeInAnotherTab ? WORDS.statusInABrowser : WORDS.status}</Status>
      <AskFirstButton
        ask={WORDS.stop}
        variant="danger"
        question={mayBeInAnotherTab ? WORDS.questionInABrowser : WORDS.question}
        yes={WORDS.yes}
        no={WORDS.no}
        isPending={busy === 'stoppingElsewhere'}
        onYes={props.actions.stopElsewhere}
      />
    </div>
  );
}
