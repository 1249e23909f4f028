import type { ReactElement } from 'react';
import type { CaptureWarning } from '../../../protocol/captureProtocol.ts';
import { broadcastsFromABrowser } from '../../capture/browserSupport.ts';
import { deviceKind } from '../../capture/nativeCapture.ts';
import { Notice } from '../../kit/index.ts';
import { warningInWords } from '../words/warnings.ts';

/** Each in a sentence for the officer, beside what it is about. */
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

/** Without those of a newer capture, for which there are no words. */
export function warningsInWords(warnings: readonly CaptureWarning[]): string[] {
  return warnings
    .map((warning) => warningInWords(warning, deviceKind(), broadcastsFromABrowser()))
    .filter((words) => words !== null);
}
