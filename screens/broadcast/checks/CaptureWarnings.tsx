import type { ReactElement } from 'react';
import type { CaptureWarning } from '../../../protocol/captureProtocol.ts';
import { broadcastsFromABrowser } from '../../capture/browserSupport.ts';
import { deviceKind } from '../../capture/nativeCapture.ts';
import { Notice } from '../../kit/index.ts';
import { warningInWords } from '../words/warnings.ts';

/** Shows each warning as a sentence for the officer. */
export function CaptureWarnings({
  warnings,
}: {
  warnings: readonly CaptureWarning[];
}): ReactElement {
  return (
    <>
      {warningsInWords(warnings).map((words) => (
        <Notice key={words} gravity="warning" role="alert">
          {words}
        </Notice>
      ))}
    </>
  );
}

/** Leaves out warnings of a newer capture, for which there are no words. */
export function warningsInWords(warnings: readonly CaptureWarning[]): string[] {
  return warnings
    .map((warning) => warningInWords(warning, deviceKind(), broadcastsFromABrowser()))
    .filter((words) => words !== null);
}
