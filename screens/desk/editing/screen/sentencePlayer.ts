/** Plays the spoken sentence, whose sound file comes with the screens. */
// The sound must stay a file of its own, as the desktop's security policy refuses sounds that are
// written into a script.
import pauseSentence from '../../../../sounds/pause-sentence.mp3?no-inline';
import type { SentencePlayer } from '../editor/spokenSentence.ts';

export function createSentencePlayer(): SentencePlayer {
  const sound = new Audio(pauseSentence);
  return {
    unlock() {
      sound.play().catch(() => {});
      sound.pause();
    },
    async play() {
      sound.currentTime = 0;
      const ended = new Promise<void>((resolve, reject) => {
        sound.addEventListener('ended', () => resolve(), { once: true });
        sound.addEventListener('error', () => reject(new Error('not played')), { once: true });
      });
      await Promise.all([sound.play(), ended]);
    },
    stop: () => sound.pause(),
  };
}
