import type { ReactElement } from 'react';
import { SETTINGS } from '../../../protocol/settings.ts';
import { Button, ModalDialog, Notice, OutsideLink } from '../../kit/index.ts';
import {
  BROWSER_BANNER,
  BROWSER_BANNER_ADVICE,
  BROWSER_WARNING_HEADING,
  BROWSER_WARNING_LEAD,
  BROWSER_WARNING_LEAD_STRONG,
  INSTALLED_APP_EXPLAINED,
  LABEL_BROADCAST_FROM_THIS_BROWSER,
  LABEL_CANCEL,
  LABEL_DOWNLOAD_THE_APP,
  LABEL_GET_THE_APP,
  LABEL_THE_INSTALLED_APP,
  LABEL_THIS_BROWSER,
  MESSAGE_IT_MAY_INSTALL_IT,
  THIS_BROWSER_EXPLAINED,
} from '../words/browserWarning.ts';
import './page.css';

/** The notice while the browser itself broadcasts. */
export function BrowserBroadcastBanner(): ReactElement {
  return (
    <Notice gravity="warning">
      <p>
        <strong>{BROWSER_BANNER}</strong> {BROWSER_BANNER_ADVICE}{' '}
        <OutsideLink address={SETTINGS.downloadUrl}>{LABEL_GET_THE_APP}</OutsideLink>
      </p>
    </Notice>
  );
}

export type BrowserBroadcastWarningProps = { onCancel: () => void; onBroadcast: () => void };

/** The warning before the browser itself broadcasts. */
export function BrowserBroadcastWarning(props: BrowserBroadcastWarningProps): ReactElement {
  const { onCancel, onBroadcast } = props;
  return (
    <ModalDialog title={BROWSER_WARNING_HEADING} onClose={onCancel}>
      <p>
        {BROWSER_WARNING_LEAD} <strong>{BROWSER_WARNING_LEAD_STRONG}</strong>
      </p>
      <div className="ways">
        <div>
          <h3>{LABEL_THE_INSTALLED_APP}</h3>
          <p>{INSTALLED_APP_EXPLAINED}</p>
        </div>
        <Notice gravity="warning">
          <h3>{LABEL_THIS_BROWSER}</h3>
          <p>{THIS_BROWSER_EXPLAINED}</p>
        </Notice>
      </div>
      <div className="download">
        <OutsideLink address={SETTINGS.downloadUrl} asButton="primary">
          {LABEL_DOWNLOAD_THE_APP}
        </OutsideLink>
        <p className="small">{MESSAGE_IT_MAY_INSTALL_IT}</p>
      </div>
      <div className="buttons">
        <Button onPress={onCancel}>{LABEL_CANCEL}</Button>
        <Button onPress={onBroadcast}>{LABEL_BROADCAST_FROM_THIS_BROWSER}</Button>
      </div>
    </ModalDialog>
  );
}
