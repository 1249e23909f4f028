import type { ReactElement } from 'react';
import { APP_BUILD, APP_VERSION } from '../../../protocol/appVersion.ts';
import { SETTINGS } from '../../../protocol/settings.ts';
import {
  BackAskingFirst,
  Facts,
  Notice,
  ReportThis,
  Screen,
  isolated,
  useReading,
} from '../../kit/index.ts';
import { microsoftTenantNote } from '../../microsoft/registration.ts';
import { describeThisClient } from '../../vorbels/account/clientInfo.ts';
import { vorbelsBaseAddress } from '../../vorbels/client/address.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import { PRIVACY_POLICY_LINK, TERMS_OF_USE_LINK } from '../links.tsx';
import { OutboundLinks } from '../OutboundLinks.tsx';
import { SendTheLog } from '../SendTheLog.tsx';
import { platformInWords } from '../words.ts';
import { DeleteMyAccount, type DeleteMyAccountProps } from './DeleteMyAccount.tsx';
import { LicenceList } from './LicenceList.tsx';
import './about.css';

export type AboutScreenProps = DeleteMyAccountProps & { onBack: () => void };

export default function AboutScreen(props: AboutScreenProps): ReactElement {
  const { councilName, onTokenChanged } = props;
  const { reading } = useReading(describeThisClient);
  const client = reading.read === 'loaded' ? reading.value : null;
  const tenantNote = microsoftTenantNote();
  return (
    <Screen title="About Ondraval" footer={<BackAskingFirst onBack={props.onBack} />}>
      <div className="beside">
        <div className="stack">
          <Facts
            facts={[
              ['Version', `${APP_VERSION} (build ${APP_BUILD})`],
              ['Running on', client ? platformInWords(client.platform) : '…'],
              ['This device', client ? client.device : '…'],
              ['Server', vorbelsBaseAddress()],
            ]}
          />
          {tenantNote && <Notice gravity="warning">{tenantNote}</Notice>}
          <p className="small">Ondraval support may ask you for these details.</p>
          <SendTheLog />
        </div>
        <div className="stack">
          <p>{SETTINGS.copyrightLine}</p>
          <OutboundLinks links={[PRIVACY_POLICY_LINK, TERMS_OF_USE_LINK]} />
        </div>
      </div>
      <div className="tools tools--two">
        <section aria-labelledby="someone">
          <h2 id="someone">Report someone</h2>
          <p>
            If someone at {isolated(councilName)} has put anything abusive, harassing,
            discriminatory, misleading or unlawful into Ondraval, or has behaved that way towards
            you in it, report them to Ondraval support. To report a transcript line, a summary or a
            recording, use Report on its page.
          </p>
          <ReportThis
            ask="Report someone"
            shown={null}
            report={(person) => ({ what: 'person', person })}
            onSessionProblem={(failure) => {
              if (failure instanceof VorbelsError && failure.status === 401) onTokenChanged();
            }}
          />
        </section>
        <DeleteMyAccount {...props} />
        <section aria-labelledby="open-source">
          <h2 id="open-source">Open-source software</h2>
          <p>Ondraval is built with these open-source packages, each used under its licence.</p>
          <LicenceList />
        </section>
      </div>
    </Screen>
  );
}
