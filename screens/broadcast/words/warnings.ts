/** Words for the capture's warnings and for microphones. A tablet's differ from a computer's. */
import type { CaptureWarning, OfferedInput } from '../../../protocol/captureProtocol.ts';
import { forEachDeviceKind, type DeviceKind } from '../../capture/deviceKind.ts';

const ON_A_COMPUTER: Readonly<Record<CaptureWarning, string>> = {
  noInputChosen:
    'Choose the microphone to broadcast from. This device has more than one, so nothing from the room is being sent until one is chosen.',
  inputUnplugged:
    'The microphone that was chosen is not connected, so nothing from the room is being sent. Connect it again and this device will go back to it, or choose another microphone.',
  microphoneBlocked:
    "Windows will not open the microphone for Ondraval. In Windows' microphone privacy settings, check that microphone access, and Let desktop apps access your microphone, are on, and, if Ondraval has a switch of its own in the list of apps, that it is on too.",
  silenced:
    'No sound is coming from the microphone. Something else on this device may be using it, or it may be muted. Close the other programs, and check that the microphone is switched on and not muted.',
  lowLevel:
    'Very little sound has been coming from the microphone for some time. If someone is speaking, check that the microphone is switched on, connected and close enough.',
  notRecording:
    'This device is not keeping its own recording of the meeting. Anything that does not reach Ondraval while this lasts cannot be sent afterwards. Call support.',
  storageLow:
    'This device has little storage left, and it keeps its own recording of each meeting there. Delete files the device does not need, such as downloads, photographs and videos.',
  batteryLow: 'This device is running on its battery, and the battery is low. Plug in its charger.',
  hot: 'This device is very hot, and may slow down or stop. Move it out of the sun and away from anything warm.',
};

const WARNINGS_IN_WORDS = forEachDeviceKind((kind) =>
  kind === 'computer'
    ? ON_A_COMPUTER
    : {
        ...ON_A_COMPUTER,
        inputUnplugged:
          'The microphone that was chosen is no longer connected, so this device is choosing for itself. Connect it again and this device will go back to it, or choose another microphone.',
        silenced:
          'Something else on this device has the microphone, or microphone access is switched off, so Ondraval is being given silence. Close the other apps, and check that microphone access is on in the quick settings.',
      },
);

/** What differs for a broadcast that the web browser makes itself. */
const IN_A_BROWSER: Partial<Record<CaptureWarning, string>> = {
  silenced:
    'No sound is coming from the microphone. Check that this browser is allowed to use it, from the icon in the address bar, that it is connected and not muted, and that no other program is using it.',
  notRecording:
    'Ondraval has stopped keeping its own copy of the sound from this browser. Listeners still hear the meeting, and it is still being recorded. Carry on with the meeting, and call support.',
};

/** Gives null for a warning from a newer capture, for which there are no words here. */
export function warningInWords(
  warning: CaptureWarning,
  kind: DeviceKind,
  broadcastFromThisBrowser: boolean,
): string | null {
  const inABrowser = broadcastFromThisBrowser ? IN_A_BROWSER[warning] : undefined;
  return inABrowser ?? WARNINGS_IN_WORDS[kind][warning] ?? null;
}

/** A computer knows its microphones by name, and a tablet only by kind. */
function microphoneName(
  { kind, name }: Pick<OfferedInput, 'kind' | 'name'>,
  deviceKind: DeviceKind,
): string {
  if (deviceKind === 'computer') return name;
  switch (kind) {
    case 'builtIn':
      return "This device's microphone";
    case 'wired':
      return name ? `Wired microphone or headset: ${name}` : 'Wired microphone or headset';
    case 'usb':
      return name ? `USB: ${name}` : 'USB microphone';
    case 'bluetooth':
      return name ? `Bluetooth: ${name}` : 'Bluetooth microphone';
    default:
      return name ? `Other: ${name}` : 'Another microphone';
  }
}

/** Gives the names in the same order. If two are alike, the second ends in "2". */
export function microphoneNames(
  inputs: readonly Pick<OfferedInput, 'kind' | 'name'>[],
  deviceKind: DeviceKind,
): string[] {
  const timesMet = new Map<string, number>();
  return inputs.map((input) => {
    const name = microphoneName(input, deviceKind);
    const times = (timesMet.get(name) ?? 0) + 1;
    timesMet.set(name, times);
    return times === 1 ? name : `${name} ${times}`;
  });
}
