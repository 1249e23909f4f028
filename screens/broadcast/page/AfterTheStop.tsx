/*
 * Fills the summary of a stopped broadcast and decides where its buttons lead. The facts of the
 * stop arrive as props, while the recording itself is looked up by id in this device's state, so
 * it is null until `afterRecordings` holds it. `BroadcastingElsewhere` is handed to the summary as
 * its child and works on the same state and actions.
 */
import type { ReactElement } from 'react';
import type { MeetingTab } from '../../vorbels/meetings/meetingTabs.ts';
import { useStore } from '../../kit/index.ts';
import type { StoppedSummaryFacts } from '../controller/controllerState.ts';
import type { SignedInBroadcast } from '../signedInBroadcast.ts';
import { StoppedSummary } from '../stopping/StoppedSummary.tsx';
import { BroadcastingElsewhere } from './BroadcastingElsewhere.tsx';

export type AfterTheStopProps = {
  stopped: StoppedSummaryFacts;
  broadcast: SignedInBroadcast;
  onOpenMeeting: (meetingId: number, tab: MeetingTab) => void;
  onCheckSession: () => void;
};

/** The summary after a stop, with the buttons that lead on from it. */
export function AfterTheStop(props: AfterTheStopProps): ReactElement {
  const { stopped, broadcast, onOpenMeeting, onCheckSession } = props;
  const { actions } = broadcast.thisDevice;
  const state = useStore(broadcast.thisDevice);
  const { meetingId, recording } = stopped;

  function approveAndPublish(): void {
    // Without a positive id there is no meeting to open, so the recordings are shown instead.
    if (meetingId > 0) {
      onOpenMeeting(meetingId, 'publishing');
      return;
    }
    // The officer must choose the recording's meeting first.
    actions.showTheRecordings(recording);
    // When the stop left no recording, there is nothing to choose a meeting for.
    if (recording !== null) actions.chooseItsMeeting(recording);
  }

  return (
    <StoppedSummary
      stopped={stopped}
      recording={state.afterRecordings.find(({ id }) => id === recording) ?? null}
      holdsNoRecording={state.fromABrowser}
      onApproveAndPublish={approveAndPublish}
      onBackToTheMeetings={actions.backToTheMeetings}
      onCheckSession={onCheckSession}
    >
      <BroadcastingElsewhere state={state} actions={actions} />
    </StoppedSummary>
  );
}
