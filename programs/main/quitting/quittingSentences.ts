/** What the officer reads when they quit, close the window, or look at the tray icon. */
import type { CapturePhase } from '../../../protocol/captureProtocol.ts';
import type { DesktopPlatform } from '../../../protocol/bridge.ts';

/**
 * The first button goes ahead. The second is the default, and the answer when the question is
 * dismissed.
 */
export type QuitQuestion = {
  readonly message: string;
  readonly detail: string;
  readonly buttons: readonly [string, string];
};

export type TrayAction = 'open' | 'stop' | 'quit';
export type TrayItem = { readonly label: string; readonly action: TrayAction };

export const STILL_BROADCASTING = 'Ondraval is still broadcasting';
export const STILL_SENDING = 'Ondraval is still sending a recording';
export const SENDING_TOOL_TIP = 'Ondraval is sending a recording';

const OPEN_ONDRAVAL: TrayItem = { label: 'Open Ondraval', action: 'open' };
export const BROADCAST_TRAY_ITEMS: readonly TrayItem[] = [
  OPEN_ONDRAVAL,
  { label: 'Stop the broadcast…', action: 'stop' },
];
export const SENDING_TRAY_ITEMS: readonly TrayItem[] = [
  OPEN_ONDRAVAL,
  { label: 'Quit…', action: 'quit' },
];

export const SENDING_QUIT_QUESTION: QuitQuestion = {
  message:
    'A recording is being sent to Ondraval. Keep sending, or quit and send the rest next time?',
  detail: 'Ondraval carries on from where it got to the next time it is opened.',
  buttons: ['Quit and send the rest next time', 'Keep sending'],
};

export const UNSAVED_WORK_QUESTION: QuitQuestion = {
  message: 'Close Ondraval without saving?',
  detail: 'What you have changed here is not saved.',
  buttons: ['Close without saving', 'Stay here'],
};

export function broadcastQuitQuestion(phase: CapturePhase): QuitQuestion {
  return {
    message: `${doingInWords(phase)} Stop the broadcast and quit?`,
    detail: 'The Broadcast page asks first, and Ondraval quits once the broadcast has stopped.',
    buttons: ['Stop the broadcast and quit', 'Do not quit'],
  };
}

function doingInWords(phase: CapturePhase): string {
  if (phase === 'live') return 'A meeting is being broadcast from this device.';
  if (phase === 'recordingOnly') {
    return 'A meeting is being recorded on this device, and nobody is hearing it.';
  }
  return 'This device is connected to Ondraval, ready to broadcast a meeting.';
}

export function broadcastToolTip(phase: CapturePhase): string {
  if (phase === 'live') return 'Ondraval is broadcasting a meeting';
  if (phase === 'recordingOnly') return 'Ondraval is recording a meeting';
  return 'Ondraval is connected, ready to broadcast a meeting';
}

export function stillBroadcastingBody(platform: DesktopPlatform | null): string {
  return `Closing the window does not stop the broadcast. To open Ondraval again, or stop the broadcast, use ${whereTheIconIs(platform)}.`;
}

export function stillSendingBody(platform: DesktopPlatform | null): string {
  return `Closing the window does not stop the recording being sent. To open Ondraval again, or quit it, use ${whereTheIconIs(platform)}.`;
}

function whereTheIconIs(platform: DesktopPlatform | null): string {
  return platform === 'mac'
    ? 'its icon in the menu bar, at the top right of the screen'
    : 'its icon in the notification area, at the right of the taskbar. It may be under the arrow there';
}
