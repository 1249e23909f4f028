import type { ReactNode } from 'react';
import type { CaptureWarning } from '../../../protocol/captureProtocol.ts';
import type { ShownCheck } from '../checks/ChecksList.tsx';
import type { SignedInBroadcast } from '../signedInBroadcast.ts';

/**
 * What the screen before going live shows about the source of the sound: this device, or another
 * system.
 */
export type SourceParts = {
  checks: readonly ShownCheck[];
  /** The warnings that a phone shows above its tabs. */
  warnings: readonly CaptureWarning[];
  sound: ReactNode;
  checksPart: ReactNode;
};

export type SourcePartsNeeds = {
  broadcast: SignedInBroadcast;
  isNarrow: boolean;
  /** True after Go live was pressed. */
  isGoingLive: boolean;
  /** The choice of where the sound comes from. */
  soundFrom: ReactNode;
};
