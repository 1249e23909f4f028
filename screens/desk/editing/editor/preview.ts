/**
 * Plays a version that doesn't exist yet: one kept piece of the original after another, and the
 * spoken sentence in place of each pause that is cut. Times are milliseconds in the file that the
 * player plays.
 */
import { every, type Timers } from '../../../../tools/timers.ts';
import type { Stretch } from '../../../recording/keptPieces.ts';
import type { MediaPlayer } from './playing.ts';
import type { SpokenSentence } from './spokenSentence.ts';

export type PreviewPlan = {
  pieces: readonly Stretch[];
  /** Says for each gap between two pieces whether the sentence plays there. */
  sentenceAfter: readonly boolean[];
};

export type PreviewParts = {
  timers: Timers;
  /** Null while there is no player, or while it has not yet gone to where the preview begins. */
  player(): MediaPlayer | null;
  sentence: SpokenSentence;
  /** Called when the sentence begins and when it has ended. */
  changed(): void;
  sentenceNotPlayed(): void;
  reachedTheEnd(): void;
};

type Jump = { at: number; to: number; sentence: boolean };

const CHECKED_EVERY_MILLISECONDS = 40;

/** Gives the function that ends the preview. */
export function runThePreview(parts: PreviewParts, { pieces, sentenceAfter }: PreviewPlan) {
  const { sentence, timers } = parts;
  const stopAt = pieces.at(-1)?.to ?? 0;
  const jumps = pieces.slice(1).map(({ from }, gap): Jump => {
    return { at: pieces[gap]?.to ?? from, to: from, sentence: sentenceAfter[gap] ?? false };
  });

  function look(): void {
    const player = parts.player();
    if (player === null || sentence.isPlaying()) return;
    // After a seek, the player can report a position slightly before the one that was asked for.
    const position = Math.round(player.currentTime * 1000);
    if (position >= stopAt) {
      parts.reachedTheEnd();
      return;
    }
    const jump = jumps.find(({ at, to }) => at <= position && position < to);
    if (jump?.sentence === true) playTheSentence(player, jump);
    else if (jump) player.currentTime = jump.to / 1000;
  }

  function playTheSentence(player: MediaPlayer, jump: Jump): void {
    player.pause();
    sentence.play((wasPlayed) => {
      if (!wasPlayed) parts.sentenceNotPlayed();
      player.currentTime = jump.to / 1000;
      player.play().catch(() => {});
      parts.changed();
    });
    parts.changed();
  }

  const stopLooking = every(timers, CHECKED_EVERY_MILLISECONDS, look);
  return () => {
    stopLooking();
    sentence.cancel();
  };
}
