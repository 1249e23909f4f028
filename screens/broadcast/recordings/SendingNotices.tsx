/*
 * Shows short notices about sending, and a button that leads to the recordings that need a
 * decision. Both parts are given by the caller and either can be missing.
 */
import type { ReactElement } from 'react';
import { Button } from '../../kit/index.ts';
import type { SendingNotice } from '../words/sending.ts';
import { recordingsToLookAtLine } from '../words/recordingsList.ts';

export type SendingNoticesProps = {
  /**
   * The `recording` of a notice is its key in the list, so two notices at a time must not name the
   * same one.
   */
  notices: readonly SendingNotice[];
  /** The number of recordings that need the officer's attention. */
  toLookAt: number;
  onLookAt: () => void;
};

export function SendingNotices({
  notices,
  toLookAt,
  onLookAt,
}: SendingNoticesProps): ReactElement | null {
  // With neither part to show, nothing is drawn, not even the empty box. With no notices and a
  // `toLookAt` of 2, the button stands alone.
  if (notices.length === 0 && toLookAt === 0) return null;
  return (
    <div className="notices">
      {notices.length > 0 && (
        <ul className="notices" aria-label="This device's recordings">
          {notices.map(({ recording, sentence, sentSoFar, forTheOfficer }) => (
            <li
              key={recording}
              className="notice"
              data-gravity={forTheOfficer ? 'warning' : undefined}
            >
              <p role="status">{sentence}</p>
              {sentSoFar && <p className="small">{sentSoFar}</p>}
            </li>
          ))}
        </ul>
      )}
      {toLookAt > 0 && (
        <div className="buttons">
          <Button variant="quiet" onPress={onLookAt}>
            {recordingsToLookAtLine(toLookAt)}
          </Button>
        </div>
      )}
    </div>
  );
}
