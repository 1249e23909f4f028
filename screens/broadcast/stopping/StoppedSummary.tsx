/*
 * Lays out the page after a stop: the buttons, then the list of what was achieved, then whatever
 * the caller adds. The lines are worked out from the facts in each render, so a witness that
 * changes also changes its line. The YouTube line is a component of its own because it reads its
 * state itself, and it is left out when the meeting was only recorded.
 */
import type { ReactElement, ReactNode } from 'react';
import type { Recording } from '../../../protocol/finishProtocol.ts';
import { Button } from '../../kit/index.ts';
import { Console } from '../console/Console.tsx';
import { ScrollingRegion } from '../console/ScrollingRegion.tsx';
import type { StoppedSummaryFacts } from '../controller/controllerState.ts';
import { APPROVE_AND_PUBLISH, LABEL_BACK_TO_THE_MEETINGS } from '../words/stopping.ts';
import { stoppedMeetingHeading, summaryLines } from './summaryLines.ts';
import { WitnessLine } from './WitnessLine.tsx';
import { YouTubeAfterTheStop } from './YouTubeAfterTheStop.tsx';

export type StoppedSummaryProps = {
  stopped: StoppedSummaryFacts;
  /** The recording as this device lists it. */
  recording: Recording | null;
  /** True for a browser, which keeps no recording. */
  holdsNoRecording: boolean;
  onApproveAndPublish: () => void;
  onBackToTheMeetings: () => void;
  onCheckSession: () => void;
  /** Stands below the summary's lines. */
  children?: ReactNode;
};

/** Shows what a stop has achieved. Lines are ticked as this device and vorbels confirm them. */
export function StoppedSummary(props: StoppedSummaryProps): ReactElement {
  const { stopped, recording, holdsNoRecording, onCheckSession } = props;
  const { fromAnotherSystem, meetingId } = stopped;
  // A stop on this device can always go on to publishing, but one on another system needs a
  // meeting id above 0. With an id of 0 the publish button is left out and the way back becomes
  // the primary button.
  const canBePublished = !fromAnotherSystem || meetingId > 0;
  return (
    <Console heading={stoppedMeetingHeading(stopped)}>
      <ScrollingRegion className="summary">
        <div className="buttons">
          {canBePublished && (
            <Button variant="primary" size="live" onPress={props.onApproveAndPublish}>
              {APPROVE_AND_PUBLISH}
            </Button>
          )}
          <Button
            {...(!canBePublished && { variant: 'primary' })}
            size="live"
            onPress={props.onBackToTheMeetings}
          >
            {LABEL_BACK_TO_THE_MEETINGS}
          </Button>
        </div>
        <ul>
          {summaryLines(stopped, recording, holdsNoRecording).map((line) => (
            <WitnessLine key={line.says} {...line} />
          ))}
          {!stopped.recordedOnly && (
            <YouTubeAfterTheStop stopped={stopped} onCheckSession={onCheckSession} />
          )}
        </ul>
        {props.children}
      </ScrollingRegion>
    </Console>
  );
}
