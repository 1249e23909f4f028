/*
 * Fills the wait for Microsoft's sign-in and offers a way to cancel it. The advice about a browser
 * that did not open is left out when this page itself is leaving, as the person then stays in the
 * same window.
 */
import type { ReactElement } from 'react';
import { Button, Screen, Status } from '../../kit/index.ts';

export function MicrosoftWaitingScreen({
  leaving,
  onCancel,
}: {
  /** True when the page itself goes to Microsoft. */
  leaving: boolean;
  onCancel: () => void;
}): ReactElement {
  return (
    <Screen alone title="Sign in with Microsoft">
      <div className="form">
        <Status>
          {leaving
            ? 'Taking you to Microsoft…'
            : "Microsoft's sign-in has opened. Sign in there, then come back to Ondraval."}
        </Status>
        {!leaving && (
          <p className="small">If no browser opened, or you closed it, cancel and try again.</p>
        )}
        <Button onPress={onCancel}>Cancel</Button>
      </div>
    </Screen>
  );
}
