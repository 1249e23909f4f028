/**
 * What the application is kept running for, and what follows from it outside the window: the
 * computer stays awake, and the tray icon shows.
 */
import type { CapturePhase } from '../../../protocol/captureProtocol.ts';
import type { KeepAwake, PowerSaveBlocker } from '../runtime/desktopRuntime.ts';
import {
  BROADCAST_TRAY_ITEMS,
  broadcastToolTip,
  SENDING_TOOL_TIP,
  SENDING_TRAY_ITEMS,
  type TrayItem,
} from './quittingSentences.ts';

export type KeptFor = 'broadcast' | 'sending';

export type FollowerParts = {
  readonly powerSaveBlocker: PowerSaveBlocker;
  readonly showTray: (items: readonly TrayItem[], toolTip: string) => void;
  readonly removeTray: () => void;
  readonly log: (line: string) => void;
};

/** While a recording is sent, the screen may sleep. */
const KEEP_AWAKE_FOR: Readonly<Record<KeptFor, KeepAwake>> = {
  broadcast: 'prevent-display-sleep',
  sending: 'prevent-app-suspension',
};
const ASKED_TO_STAY_AWAKE: Readonly<Record<KeptFor, string>> = {
  broadcast: 'asked the system to keep the computer and its screen awake',
  sending:
    'asked the system to keep the computer awake while a recording is sent; the screen may sleep',
};

/** A broadcast is under way from its preparing on, though nobody may hear it yet. */
export function isUnderWay(phase: CapturePhase): boolean {
  return phase !== 'idle';
}

export function keptFor(phase: CapturePhase, isSending: boolean): KeptFor | null {
  if (isUnderWay(phase)) return 'broadcast';
  return isSending ? 'sending' : null;
}

/** Gives a function to call whenever the phase or the sending changes. */
export function createFollowerOfWhatIsKept(
  parts: FollowerParts,
): (phase: CapturePhase, isSending: boolean) => void {
  const { powerSaveBlocker } = parts;
  let awake: { readonly keptFor: KeptFor; readonly request: number } | null = null;
  let trayShownFor: CapturePhase | 'sending' | null = null;

  function stayAwakeFor(kept: KeptFor | null): void {
    if (kept === (awake?.keptFor ?? null)) return;
    const before = awake;
    // The new request comes first: between the two, the computer could go to sleep.
    awake = kept && { keptFor: kept, request: powerSaveBlocker.start(KEEP_AWAKE_FOR[kept]) };
    if (before) powerSaveBlocker.stop(before.request);
    parts.log(
      kept ? ASKED_TO_STAY_AWAKE[kept] : 'no longer asking the system to keep the computer awake',
    );
  }

  function showInTheTray(shownFor: CapturePhase | 'sending' | null): void {
    if (shownFor === trayShownFor) return;
    trayShownFor = shownFor;
    if (shownFor === null) parts.removeTray();
    else if (shownFor === 'sending') parts.showTray(SENDING_TRAY_ITEMS, SENDING_TOOL_TIP);
    else parts.showTray(BROADCAST_TRAY_ITEMS, broadcastToolTip(shownFor));
  }

  return (phase, isSending) => {
    const kept = keptFor(phase, isSending);
    stayAwakeFor(kept);
    showInTheTray(kept === 'broadcast' ? phase : kept);
  };
}
