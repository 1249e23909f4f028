/** Tells people of updates: of one that a reload brings, and of one that vorbels asks for. */
import { type ReactElement, type ReactNode, useEffect } from 'react';
import {
  DownloadLink,
  STORE_LINKS,
  type Store,
  StoreLink,
  UpdateFromStoreWords,
  whichStore,
} from '../../council/links.tsx';
import { longDateInWords } from '../../words/days.ts';
import { desktopBridge } from '../../device/desktop.ts';
import { isWebPage, reloadThePage } from '../../device/view.ts';
import { Button, Notice } from '../../kit/index.ts';
import { useUpdateReady } from '../../kit/updates/holdTheUpdate.ts';
import type { UpdateRecord } from '../../vorbels/account/sessionDetails.ts';
import { watchForPageUpdates } from './webPage.ts';

/**
 * Exported, so that other code can say the same about a web page as the notices here.
 */
export const MESSAGE_RELOAD_FOR_THE_NEW_VERSION =
  'Reload this page to use the new version. There is nothing to download.';
const MESSAGE_WEB_UPDATE_DUE_AFTER_THE_MEETING =
  "An update is due. This version can be used until today's meeting is over, then reload this page.";
const MESSAGE_APP_UPDATE_DUE_AFTER_THE_MEETING =
  "An update is due. This version can be used until today's meeting is over, then it must be updated.";

/**
 * The effect stands before the early return, so the watch begins while there is still nothing to
 * show. It has no cleanup: once begun, the watch outlives this component, and a later mount does
 * not begin a second one.
 */
export function UpdateReadyNotice(): ReactElement | null {
  useEffect(watchForPageUpdates, []);
  if (!useUpdateReady()) return null;
  return (
    <div className="notice" role="status">
      <p>A new version of Ondraval is ready. Reload to use it.</p>
      <div>
        <Button onPress={reloadThePage}>Reload</Button>
      </div>
    </div>
  );
}

/**
 * Shows nothing unless the state is "warn" and there is a deadline. On a meeting day the sentence
 * leaves the date out and speaks of the end of the meeting instead. A web page is told to reload,
 * so it returns before any store or download is considered.
 */
export function UpdateDueNotice({ update }: { update: UpdateRecord }): ReactElement | null {
  const { state, deadline, meetingDay } = update;
  if (state !== 'warn' || deadline === null) return null;
  const date = longDateInWords(deadline);
  if (isWebPage()) {
    return due(
      meetingDay
        ? MESSAGE_WEB_UPDATE_DUE_AFTER_THE_MEETING
        : `An update is due. Reload this page by the end of ${date}, when this version stops working.`,
    );
  }
  const store = whichStore();
  // A known store takes precedence over the download page, which is offered only in the desktop
  // app without a store. With neither, the first sentence stands alone.
  return due(
    <>
      {meetingDay
        ? MESSAGE_APP_UPDATE_DUE_AFTER_THE_MEETING
        : `An update is due. Update the app by the end of ${date}, when this version stops working.`}
      {store && <UpdateFromStoreWords store={store} />}
      {!store && desktopBridge() && (
        <>
          {' '}
          Get the new version from the <DownloadLink>download page</DownloadLink>.
        </>
      )}
    </>,
  );
}

function due(sentence: ReactNode): ReactElement {
  return (
    <Notice gravity="warning" role="status">
      <span>{sentence}</span>
    </Notice>
  );
}

/**
 * The Microsoft Store has its own sentence and returns first, so the check of the address below
 * concerns the other stores only.
 */
export function UpdateItFromWords({ store }: { store: Store }): ReactElement {
  const link = <StoreLink store={store} />;
  if (store === 'microsoftStore') {
    return (
      <>
        Windows updates Ondraval from the Microsoft Store by itself. To update it now, open {link}{' '}
        or ask your IT team, then open Ondraval again.
      </>
    );
  }
  // Without an address there is nothing to link to, so the words name the stores in plain text.
  if (!STORE_LINKS[store].address) {
    return <>Update it from the Play Store, the App Store or your IT team, then open it again.</>;
  }
  return <>Update it from {link} or your IT team, then open it again.</>;
}
