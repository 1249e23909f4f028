import { type ReactElement, useState } from 'react';
import { Screen, Tabs, useController, useUnsavedWork, useStore } from '../../kit/index.ts';
import { councilTitle } from '../../vorbels/account/sessionDetails.ts';
import type { DeskSectionProps } from '../deskSection.ts';
import {
  areKeyTermsChanged,
  type CouncillorsController,
  createCouncillors,
  isRosterChanged,
} from './councillors.ts';
import { CouncillorsFoot } from './CouncillorsFoot.tsx';
import { CouncillorsTab } from './CouncillorsTab.tsx';
import * as keyTermCalls from './keyTerms.ts';
import { KeyTermsTab } from './KeyTermsTab.tsx';
import { photoAsJpeg } from './photoAsJpeg.ts';
import * as rosterCalls from './roster.ts';
import './councillors.css';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';
import { vorbelsFor } from '../../vorbels/client/vorbelsSession.ts';

/** The names and words that help to transcribe the council's meetings. */
export default function CouncillorsScreen(props: DeskSectionProps): ReactElement | null {
  const { onCheckSession } = props;
  const session = useVorbelsSession();
  const controller = useController(() =>
    createCouncillors({
      vorbels: vorbelsFor(session, { ...rosterCalls, ...keyTermCalls }),
      photoAsJpeg,
      checkSession: onCheckSession,
    }),
  );
  return controller && <Councillors {...props} controller={controller} />;
}

function Councillors({
  details,
  onBack,
  controller,
}: DeskSectionProps & { controller: CouncillorsController }): ReactElement {
  const { roster, keyTerms } = useStore(controller);
  const [tab, setTab] = useState('councillors');
  const isUnsaved =
    (roster.read === 'loaded' && isRosterChanged(roster.value)) ||
    (keyTerms.read === 'loaded' && areKeyTermsChanged(keyTerms.value));
  useUnsavedWork(isUnsaved);
  return (
    <Screen
      title="Councillors and key terms"
      footer={<CouncillorsFoot {...{ controller, onBack }} areKeyTermsOpen={tab === 'terms'} />}
    >
      <div className="stack">
        <p>
          The names Transcripts offers for each speaker, and the words transcription listens out for
          at {councilTitle(details.account)}.
        </p>
        <Tabs
          label="Councillors and key terms"
          selected={tab}
          onChange={setTab}
          keepsAll
          tabs={[
            {
              id: 'councillors',
              title: 'Councillors',
              content: <CouncillorsTab controller={controller} />,
            },
            { id: 'terms', title: 'Key terms', content: <KeyTermsTab controller={controller} /> },
          ]}
        />
      </div>
    </Screen>
  );
}
