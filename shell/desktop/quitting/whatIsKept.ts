/**
 * What the application is kept running for, and what follows from it outside the window: the
 * computer stays awake, and the tray icon shows.
 */
import type { CapturePhase } from '../../../protocol/captureProtocol.ts';
import {
  BROADCAST_TRAY_ITEMS,
  broadcastToolTip,
  SENDING_TOOL_TIP,
  SENDING_TRAY_ITEMS,
  type TrayItem,
} from './quittingSentences.ts';

export type KeptFor = 'broadcast' | 'sending';

/** The screen's staying awake keeps the computer awake too. */
export type StayAwake = 'screen' | 'computer';

export type FollowerParts = {
  /** Gives what lets the request go. */
  readonly stayAwake: (what: StayAwake) => () => void;
  readonly showTray: (items: readonly TrayItem[], toolTip: string) => void;
  readonly removeTray: () => void;
  readonly log: (line: string) => void;
};

const STAY_AWAKE_FOR: Readonly<Record<KeptFor, StayAwake>> = {
  broadcast: 'screen',
  sending: 'computer',
};
const ASKED_TO_STAY_AWAKE: Readonly<Record<StayAwake, string>> = {
  screen: 'asked the system to keep the computer and its screen awake',
  computer:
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

/** Gives what is to be called at every change of either. */
export function createFollowerOfWhatIsKept(
  parts: FollowerParts,
): (phase: CapturePhase, isSending: boolean) => void {
  let awake: { readonly what: StayAwake; readonly letGo: () => void } | null = null;
  let trayShownFor: CapturePhase | 'sending' | null = null;

  function stayAwakeFor(kept: KeptFor | null): void {
    const what = kept && STAY_AWAKE_FOR[kept];
    if (what === (awake?.what ?? null)) return;
    const before = awake;
    // The new request comes first: between the two, the computer could go to sleep.
    awake = what && { what, letGo: parts.stayAwake(what) };
    before?.letGo();
    parts.log(
      what ? ASKED_TO_STAY_AWAKE[what] : 'no longer asking the system to keep the computer awake',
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
