/** Remembers whether meetings were last broadcast with this device's sound or another system's. */
import { preferences } from '../device/storage/textStore.ts';
import type { SoundFrom } from './anotherSystem/anotherSystemBroadcast.ts';

const SOUND_FROM = 'sound-from';

export async function readSoundFrom(): Promise<SoundFrom> {
  const kept = await preferences().read(SOUND_FROM);
  return kept === 'anotherSystem' ? 'anotherSystem' : 'thisDevice';
}

export function keepSoundFrom(soundFrom: SoundFrom): Promise<void> {
  return preferences().keep(SOUND_FROM, soundFrom);
}
