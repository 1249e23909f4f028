import { type ReactElement, useRef, useState } from 'react';
import { Button, CouldNotRead, Screen, Status, useReading } from '../kit/index.ts';
import { type Account, councilTitle } from '../vorbels/account/sessionDetails.ts';
import { councilLogoAddress } from '../vorbels/addresses.ts';
import { councilLinks, readCouncilLinks } from '../vorbels/councilFacts.ts';
import { useVorbelsSession } from '../vorbels/useVorbelsSession.ts';
import { messageOf } from '../vorbels/client/vorbelsError.ts';
import { OutboundLinks } from './OutboundLinks.tsx';
import { SendARecordingFile } from './SendARecordingFile.tsx';

export type CouncilScreenProps = {
  council: Account;
  onBack: () => void;
  /** Called once a recording has been imported from a file. Its meeting must then be chosen. */
  onImported: (recording: string) => void;
};

export function CouncilScreen({ council, onBack, onImported }: CouncilScreenProps): ReactElement {
  const session = useVorbelsSession();
  const { reading, readAgain } = useReading(() => readCouncilLinks(session));
  const [hasLogo, setHasLogo] = useState(true);
  const links = useRef<HTMLElement>(null);

  function tryAgain(): void {
    setHasLogo(true);
    readAgain();
    links.current?.focus();
  }

  return (
    <Screen title={councilTitle(council)} footer={<Button onPress={onBack}>Back</Button>}>
      <div className="beside">
        <div className="stack">
          {hasLogo && (
            <img
              className="crest"
              src={councilLogoAddress(council.uid)}
              alt=""
              onError={() => setHasLogo(false)}
            />
          )}
          <section ref={links} aria-label="Links" tabIndex={-1}>
            {reading.isReading && <Status>Getting the council's links…</Status>}
            {reading.read === 'failed' && !reading.isReading && (
              <CouldNotRead message={messageOf(reading.failure)} onTryAgain={tryAgain} />
            )}
            {reading.read === 'loaded' && <Links links={councilLinks(reading.value)} />}
          </section>
        </div>
        <SendARecordingFile council={council.uid} onImported={onImported} />
      </div>
    </Screen>
  );
}

function Links({ links }: { links: ReturnType<typeof councilLinks> }): ReactElement {
  if (links.length === 0) return <p className="small">Ondraval holds no links for this council.</p>;
  return <OutboundLinks links={links} />;
}
