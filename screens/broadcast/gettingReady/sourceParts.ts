import type { ReactNode } from 'react';
import type { CaptureWarning } from '../../../protocol/captureProtocol.ts';
import type { ShownCheck } from '../checks/ChecksList.tsx';
import type { SignedInBroadcast } from '../signedInBroadcast.ts';

/** What the screen before going live shows of where the sound comes from: this device, or another system. */
export type SourceParts = {
  checks: readonly ShownCheck[];
  /** A phone says them above its tabs. */
  warnings: readonly CaptureWarning[];
  sound: ReactNode;
  checksPart: ReactNode;
};

export type SourcePartsNeeds = {
  broadcast: SignedInBroadcast;
  isNarrow: boolean;
  /** Go live was pressed. */
  isGoingLive: boolean;
  /** Where the sound comes from is chosen beside it. */
  soundFrom: ReactNode;
};
