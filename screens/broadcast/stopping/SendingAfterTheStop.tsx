import type { ReactElement } from 'react';
import type { DeviceCaptureStatus } from '../../capture/deviceCapture.ts';
import { meetingName } from '../../words/names.ts';
import { Console } from '../console/Console.tsx';
import { ScrollingRegion } from '../console/ScrollingRegion.tsx';
import { JUDGEMENT_IN_WORDS } from '../words/capture.ts';
import { MESSAGE_KEEP_THIS_PAGE_OPEN, toSendAfterTheStopLine } from '../words/stopping.ts';
import './summary.css';

/**
 * Shown when a browser was cut off before the stop. Only this page has the sound that is still to
 * be sent.
 */
export function SendingAfterTheStop({ capture }: { capture: DeviceCaptureStatus }): ReactElement {
  const { meetingTitle, meetingId, link, toSendAfterTheStopSeconds = 0 } = capture;
  return (
    <Console
      heading={meetingName(meetingTitle, meetingId)}
      lamp={{ says: toSendAfterTheStopLine(toSendAfterTheStopSeconds) }}
    >
      <ScrollingRegion className="summary">
        {toSendAfterTheStopSeconds > 0 && <p>{MESSAGE_KEEP_THIS_PAGE_OPEN}</p>}
        {link === 'retrying' && <p>{JUDGEMENT_IN_WORDS.notReaching}</p>}
      </ScrollingRegion>
    </Console>
  );
}
