/** Plays a meeting's recording from its lines, where no other player of it is shown. */
import { createStore, type Readable } from '../../../kit/state/store.ts';

export type LinePlayer = Readable<{ hasFailed: boolean }> & {
  /** To be put below the selected line, and moved to the next: it plays on meanwhile. */
  readonly element: HTMLAudioElement;
  playFrom(seconds: number): void;
  end(): void;
};

export function createLinePlayer(element: HTMLAudioElement, address: string | null): LinePlayer {
  const { state, subscribe, set } = createStore({ hasFailed: false });
  let goesTo: number | null = null;
  const failed = () => set({ hasFailed: true });

  element.controls = true;
  // Many transcripts are put right without hearing them.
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
        // It was paused before it had begun.
        if (!(refusal instanceof DOMException && refusal.name === 'AbortError')) failed();
      });
    },
    end() {
      element.removeEventListener('error', failed);
      element.pause();
      // What it still loads would go on.
      element.removeAttribute('src');
      element.load();
    },
  };
}
