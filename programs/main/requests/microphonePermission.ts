/**
 * Whether the system lets the application use the microphone. The system is asked only as a meeting
 * is made ready or a room recorded: nobody who only uses the desk is ever asked, and the officer is
 * told what to switch on before the capture tries in vain.
 */
import type { MicrophonePermission } from '../runtime/desktopRuntime.ts';

export type MicrophoneParts = {
  readonly platform: string;
  readonly isAWindowsStorePackage: boolean;
  readonly microphone: MicrophonePermission;
  /** A line for the capture's log. */
  readonly note: (line: string) => void;
};

/** A Mac applies the change only to an application that is opened again. */
export const MESSAGE_MICROPHONE_REFUSED_ON_A_MAC =
  'Ondraval is not allowed to use the microphone. To allow it, open System Settings, then Privacy & Security, then Microphone, and switch on Ondraval. Then quit Ondraval and open it again.';
export const MESSAGE_MICROPHONE_REFUSED_ON_WINDOWS =
  'Ondraval is not allowed to use the microphone. To allow it, open Settings, then Privacy & security, then Microphone, and switch on all three: Microphone access, Let apps access your microphone, and Let desktop apps access your microphone. Then press Broadcast this meeting again.';
export const MESSAGE_MICROPHONE_REFUSED_IN_THE_STORE_PACKAGE =
  'Ondraval is not allowed to use the microphone. To allow it, open Settings, then Privacy & security, then Microphone, and switch on all four: Microphone access, Let apps access your microphone, Ondraval in the list of apps under it, and Let desktop apps access your microphone. Then press Broadcast this meeting again.';

/** Null when the capture may open the microphone, else a sentence for the officer. */
export async function microphoneBeforePreparing(parts: MicrophoneParts): Promise<string | null> {
  const refusal = await microphoneRefusal(parts);
  const { platform, microphone, note } = parts;
  if (platform === 'darwin' || platform === 'win32') {
    // The log gets the very word that was read, as Windows can say "granted" also when it can't be
    // asked.
    const soRefused = refusal === null ? '' : ', so the broadcast was refused';
    note(`the microphone at Broadcast this meeting: ${microphone.status()}${soRefused}`);
  }
  return refusal;
}

async function microphoneRefusal(parts: MicrophoneParts): Promise<string | null> {
  const { platform, isAWindowsStorePackage, microphone } = parts;
  if (platform === 'darwin') {
    return (await microphone.ask()) ? null : MESSAGE_MICROPHONE_REFUSED_ON_A_MAC;
  }
  if (platform !== 'win32' || microphone.status() === 'granted') return null;
  return isAWindowsStorePackage
    ? MESSAGE_MICROPHONE_REFUSED_IN_THE_STORE_PACKAGE
    : MESSAGE_MICROPHONE_REFUSED_ON_WINDOWS;
}
