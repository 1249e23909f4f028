import type { ReactElement } from 'react';
import { Scale } from './Scale.tsx';
import { useCaptureLevel } from './useCaptureLevel.ts';

/** The level in the title of a phone's tab, so that it is in view whichever tab is open. */
export function TabMeter(): ReactElement {
  const level = useCaptureLevel();
  return (
    <span aria-hidden="true">
      <Scale peak={level?.peak ?? null} />
    </span>
  );
}
