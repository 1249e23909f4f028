/** The screens that stand between the officer and the signed-in pages. */
import { type ReactElement, useEffect } from 'react';
import { nativeCapture } from '../../capture/nativeCapture.ts';
import { HELP_LINK } from '../../council/links.tsx';
import { OutboundLinks } from '../../council/OutboundLinks.tsx';
import { SendTheLog } from '../../council/SendTheLog.tsx';
import { readLastCouncil } from '../../device/storage/councils.ts';
import { Button, Screen, Status, useAction, useReading } from '../../kit/index.ts';
import { RecordOnlyPanel } from '../signIn/RecordOnlyPanel.tsx';
import { signInPlace } from '../state/pageSession.ts';
import { STORAGE_BLOCKED_WORDS } from '../state/sessionWords.ts';

export function CheckingScreen(): ReactElement {
  return (
    <Screen alone title="Ondraval">
      <Status>Checking your sign-in…</Status>
    </Screen>
  );
}

export function StorageBlockedScreen({
  onTryAgain,
}: {
  onTryAgain: () => Promise<void>;
}): ReactElement {
  // There is one button here, so its run is given no name and running is only compared with null.
  const { running, run } = useAction();
  // Picks both the title and the paragraph: 'browser' gets the browser's wording, and any other
  // place gets the device's title.
  const place = signInPlace();
  return (
    <Screen
      alone
      title={
        place === 'browser'
          ? 'This browser is blocking Ondraval'
          : 'This device is blocking Ondraval'
      }
    >
      <div className="form">
        <p>{STORAGE_BLOCKED_WORDS[place]}</p>
        <Button variant="primary" isPending={running !== null} onPress={() => run(onTryAgain)}>
          {running === null ? 'Try again' : 'Trying…'}
        </Button>
      </div>
    </Screen>
  );
}

export type UnavailableScreenProps = {
  message: string;
  /**
   * When false, the panel for recording without broadcasting is left out, so that no second
   * capture is offered on top of one under way.
   */
  isCaptureIdle: boolean;
  onTryAgain: () => Promise<void>;
  onSignOut: () => Promise<void>;
};

/**
 * Gives the reason it is handed and the ways on from there. Trying again and signing out share one
 * action under different names: the name in running decides which button shows its progress, and
 * the other is disabled meanwhile.
 */
export function UnavailableScreen(props: UnavailableScreenProps): ReactElement {
  const { running, run } = useAction();
  // The recording panel waits until this reading has settled, so that it doesn't appear without a
  // council and then gain one. A reading that failed, or that found no council, still shows the
  // panel, with null for the council.
  const { reading: lastCouncil } = useReading(readLastCouncil);
  // Null means that there is no native capture here. Both the recording panel and the sending of
  // the log are then left out, whatever the other conditions say.
  const hasItsOwnCapture = nativeCapture() !== null;
  return (
    <Screen
      alone
      title="Ondraval is not available"
      footer={
        <Button
          variant="quiet"
          isPending={running === 'signOut'}
          isDisabled={running === 'tryAgain'}
          onPress={() => run(props.onSignOut, 'signOut')}
        >
          {running === 'signOut' ? 'Signing out…' : 'Sign out on this device'}
        </Button>
      }
    >
      <div className="form">
        <div className="form form--near">
          <p role="alert">{props.message}</p>
          <p className="small">You are still signed in on this device.</p>
        </div>
        <Button
          variant="primary"
          isPending={running === 'tryAgain'}
          isDisabled={running === 'signOut'}
          onPress={() => run(props.onTryAgain, 'tryAgain')}
        >
          {running === 'tryAgain' ? 'Trying…' : 'Try again'}
        </Button>
        {hasItsOwnCapture && props.isCaptureIdle && lastCouncil.read !== 'loading' && (
          <RecordOnlyPanel council={(lastCouncil.read === 'loaded' && lastCouncil.value) || null} />
        )}
        {hasItsOwnCapture && (
          <div className="now">
            <SendTheLog asWideAsItsForm />
          </div>
        )}
        <OutboundLinks links={[HELP_LINK]} />
      </div>
    </Screen>
  );
}

/** For a desktop window whose bridge did not load. The page itself can't do anything about that. */
export function StoppedScreen(): ReactElement {
  // The empty list makes this run when the screen mounts and not after later renders.
  // console.error returns undefined, so React is given no cleanup.
  useEffect(() => console.error('The bridge to the desktop application did not load'), []);
  return (
    <Screen alone title="Ondraval has stopped">
      <p>
        Ondraval did not start properly. Quit it and open it again. If this keeps happening,
        reinstall it or contact your IT team.
      </p>
    </Screen>
  );
}
