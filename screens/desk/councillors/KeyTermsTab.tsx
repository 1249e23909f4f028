import type { ReactElement } from 'react';
import { Button, isolated, useStore } from '../../kit/index.ts';
import { ReadArea } from '../reading/ReadArea.tsx';
import type { CouncillorsController, KeyTerms } from './councillors.ts';
import { KEY_TERMS_EXPLAINED } from './councillorsWords.ts';
import { KeyTermAdder } from './KeyTermAdder.tsx';

export function KeyTermsTab({ controller }: { controller: CouncillorsController }): ReactElement {
  const { keyTerms } = useStore(controller);
  return (
    <div className="stack">
      <h2>Key terms</h2>
      <p className="parts__lead">{KEY_TERMS_EXPLAINED}</p>
      <ReadArea
        state={keyTerms}
        loading="Getting the key terms…"
        onTryAgain={controller.readTheKeyTerms}
      >
        {(read) => <Terms keyTerms={read} controller={controller} />}
      </ReadArea>
    </div>
  );
}

function Terms({
  keyTerms,
  controller,
}: {
  keyTerms: KeyTerms;
  controller: CouncillorsController;
}): ReactElement {
  const { working } = useStore(controller);
  const { edited } = keyTerms;
  return (
    <>
      {edited.length === 0 ? (
        <p>There are no key terms.</p>
      ) : (
        <ul className="terms" aria-label="The key terms">
          {edited.map((term, at) => (
            <li key={`${at} ${term.term}`}>
              <p>
                {term.term}
                {!term.on && (
                  <span className="small">
                    Switched off: kept, but transcription does not listen out for it.
                  </span>
                )}
              </p>
              <Button
                variant="quiet"
                aria-label={`Remove ${isolated(term.term)}`}
                isDisabled={working !== null}
                onPress={() => controller.removeKeyTerm(term)}
              >
                Remove
              </Button>
            </li>
          ))}
        </ul>
      )}
      <KeyTermAdder listed={edited} isDisabled={working !== null} onAdd={controller.addKeyTerm} />
    </>
  );
}
