/*
 * Blocks the app when its version may no longer be used, leaving only the update or signing out.
 * On a web page a reload brings the new version; elsewhere `HowToUpdate` words the way that fits
 * the device. The deadline, when there is one, only changes the first sentence.
 */
import type { ReactElement } from 'react';
import { deviceKind } from '../../capture/nativeCapture.ts';
import { DownloadLink, whichStore } from '../../council/links.tsx';
import { longDateInWords } from '../../words/days.ts';
import { isWebPage, reloadThePage } from '../../device/view.ts';
import { Button, Screen, useAction } from '../../kit/index.ts';
import { useUpdateHeld } from '../../kit/updates/holdTheUpdate.ts';
import type { UpdateRecord } from '../../vorbels/account/sessionDetails.ts';
import {
  MESSAGE_RELOAD_FOR_THE_NEW_VERSION,
  UpdateItFromWords,
} from '../updates/UpdateNotices.tsx';

export function NeedsUpdatingScreen({
  update,
  onSignOut,
}: {
  update: UpdateRecord;
  onSignOut: () => Promise<void>;
}): ReactElement {
  const { running, run } = useAction();
  // While something holds the update, such as a capture that isn't idle, the reload button is left
  // out, because pressing it would end that work.
  const isHeld = useUpdateHeld();
  return (
    <Screen
      alone
      title="This version needs updating"
      footer={
        <Button isPending={running !== null} onPress={() => run(onSignOut)}>
          {running === null ? 'Sign out' : 'Signing out…'}
        </Button>
      }
    >
      <div className="form">
        <p>
          {update.deadline
            ? `This version of Ondraval could be used until the end of ${longDateInWords(update.deadline)}.`
            : 'This version of Ondraval can no longer be used.'}{' '}
          {isWebPage() ? MESSAGE_RELOAD_FOR_THE_NEW_VERSION : <HowToUpdate />}
        </p>
        {isWebPage() && !isHeld && (
          <Button variant="primary" onPress={reloadThePage}>
            Reload this page
          </Button>
        )}
      </div>
    </Screen>
  );
}

function HowToUpdate(): ReactElement {
  // The most specific advice wins: a known store first, then general words for a tablet, and the
  // download page for everything else.
  const store = whichStore();
  if (store) return <UpdateItFromWords store={store} />;
  if (deviceKind() === 'tablet') {
    return <>Update it from the Play Store, the App Store or your IT team, then open it again.</>;
  }
  return (
    <>
      Get the new version from the <DownloadLink>Ondraval download page</DownloadLink>, then open it
      again.
    </>
  );
}
