/** Plays a meeting's recording from a line, on screens without another player. */
import { createStore, type Readable } from '../../../kit/state/store.ts';

export type LinePlayer = Readable<{ hasFailed: boolean }> & {
  /** The player to show below the selected line. It can be moved to another line while it plays. */
  readonly element: HTMLAudioElement;
  playFrom(seconds: number): void;
  end(): void;
};

export function createLinePlayer(element: HTMLAudioElement, address: string | null): LinePlayer {
  const { state, subscribe, set } = createStore({ hasFailed: false });
  let goesTo: number | null = null;
  const failed = () => set({ hasFailed: true });

  element.controls = true;
  // Nothing is loaded before somebody presses Play, as many transcripts are corrected without
  // listening.
  element.preload = 'none';
  if (address !== null) element.src = address;
  element.addEventListener('loadedmetadata', () => {
    if (goesTo !== null) element.currentTime = goesTo;
    goesTo = null;
  });
  element.addEventListener('error', failed);

  return {
    element,
    state,
    subscribe,
    playFrom(seconds) {
      set({ hasFailed: false });
      if (element.error) element.load();
      if (Number.isFinite(element.duration)) element.currentTime = seconds;
      else goesTo = seconds;
      element.play().catch((refusal: unknown) => {
        // AbortError only means that it was paused before it had begun.
        if (!(refusal instanceof DOMException && refusal.name === 'AbortError')) failed();
      });
    },
    end() {
      element.removeEventListener('error', failed);
      element.pause();
      // Without this, a download under way would go on.
      element.removeAttribute('src');
      element.load();
    },
  };
}
