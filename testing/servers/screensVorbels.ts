/** A practice vorbels that the screens' modules ask as they would in a window. */
import { onTestFinished, vi } from 'vitest';
import { exampleStore } from '../../practice/council/example.ts';
import type { VorbelsSession } from '../../screens/vorbels/client/vorbelsSession.ts';
import { type Vorbels, startVorbels } from '../../practice/vorbels/vorbels.ts';

/** Signed in to the example council. */
export const TOKEN = 'token';
export const SESSION = signedInWith(TOKEN);

export function signedInWith(token: string): VorbelsSession {
  return { council: 'ferncombe', token: async () => token };
}

export async function startScreensVorbels(): Promise<Vorbels> {
  const vorbels = await startVorbels({ store: exampleStore() });
  vorbels.signedIn.set(TOKEN, { id: 1, council: 'ferncombe' });
  vi.stubGlobal('window', {
    location: { href: 'http://localhost/' },
    ondravalDesktop: { vorbelsUrl: vorbels.address },
  });
  onTestFinished(async () => {
    vi.unstubAllGlobals();
    await vorbels.close();
  });
  return vorbels;
}
