/** The sentence that listeners hear in place of a pause, with half a second of silence on either side. */
import type { Timers } from '../../../../tools/timers.ts';
import { createLifetime, type Lifetime } from './lifetime.ts';

export type SentencePlayer = {
  /**
   * Starts the sound and stops it at once. Some devices later play only a sound that was started by
   * a press.
   */
  unlock(): void;
  /**
   * Plays from the beginning. Settles when the sound has ended, and fails when it can't be played.
   */
  play(): Promise<void>;
  stop(): void;
};

export type SpokenSentence = {
  isPlaying(): boolean;
  /** Must be called during the press that leads to the sentence. */
  ready(): void;
  play(ended: (wasPlayed: boolean) => void): void;
  /** Stops the sentence without calling `ended`. */
  cancel(): void;
};

const SILENCE_MILLISECONDS = 500;

export function createSpokenSentence(
  timers: Timers,
  makePlayer: () => SentencePlayer,
): SpokenSentence {
  let player: SentencePlayer | null = null;
  let playing: Lifetime | null = null;

  function cancel(): void {
    if (playing === null) return;
    playing.end();
    playing = null;
    player?.stop();
  }

  return {
    isPlaying: () => playing !== null,
    ready() {
      player ??= makePlayer();
      player.unlock();
    },
    play(ended) {
      const thisTime = createLifetime(timers);
      playing = thisTime;
      const finish = (wasPlayed: boolean) => {
        if (thisTime.isOver()) return;
        cancel();
        ended(wasPlayed);
      };
      const sentence = player;
      if (sentence === null) {
        finish(false);
        return;
      }
      thisTime.after(SILENCE_MILLISECONDS, () => {
        sentence.play().then(
          () => thisTime.after(SILENCE_MILLISECONDS, () => finish(true)),
          () => finish(false),
        );
      });
    },
    cancel,
  };
}
