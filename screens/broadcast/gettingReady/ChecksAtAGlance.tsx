import type { ReactElement } from 'react';
import type { CaptureWarning } from '../../../protocol/captureProtocol.ts';
import { CaptureWarnings } from '../checks/CaptureWarnings.tsx';
import type { ShownCheck } from '../checks/ChecksList.tsx';
import './checksAtAGlance.css';

export type ChecksAtAGlanceProps = {
  checks: readonly ShownCheck[];
  warnings: readonly CaptureWarning[];
};

/** The result of each check, above a phone's tabs, so that it is in view whichever tab is open. */
export function ChecksAtAGlance({ checks, warnings }: ChecksAtAGlanceProps): ReactElement {
  return (
    <>
      <p className="pills" aria-hidden="true">
        {checks.map(({ name, mark, word }) => (
          <span key={name} className="pill" data-mark={mark}>
            {[name, word].filter(Boolean).join(' ')}
          </span>
        ))}
      </p>
      {warnings.length > 0 && (
        <div className="pills__warnings">
          <CaptureWarnings warnings={warnings} />
        </div>
      )}
    </>
  );
}
