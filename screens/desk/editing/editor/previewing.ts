/** Begins and ends a preview, for which the player may need the original. */
import type { Editor } from './editor.ts';
import { recordingIn } from './editorState.ts';
import { runThePreview, type PreviewPlan } from './preview.ts';

export type PreviewToPlay = PreviewPlan & {
  /** Where the player goes after the preview, in the time of the version in use. */
  returnToMs: number;
  ofSplit: boolean;
};

/**
 * Must be called during the press itself, as some devices don't let the page play a sound later.
 */
export function readyTheSentence(editor: Editor): void {
  const sentencePauses = recordingIn(editor.state())?.current.sentencePauses ?? [];
  const { pausesTicked } = editor.state().changes;
  if (pausesTicked.length + sentencePauses.length > 0) editor.sentence.ready();
}

export function startThePreview(editor: Editor, preview: PreviewToPlay): void {
  const { lifetime, memory, playing, sentence } = editor;
  const recording = recordingIn(editor.state());
  const [first] = preview.pieces;
  if (recording === null || first === undefined || lifetime.isOver()) return;
  memory.preview?.end();
  const { original, current } = recording;
  if (original.assetId !== current.assetId) playing.playTheOriginal(original);
  playing.seek(first.from / 1000, true);
  const tellOfTheSentence = () => editor.set({ sentenceIsPlaying: sentence.isPlaying() });
  const parts = {
    timers: lifetime,
    player: () => (playing.isSeekPending() ? null : playing.player()),
    sentence,
    changed: tellOfTheSentence,
    sentenceNotPlayed: () => editor.set({ sentenceNote: MESSAGE_SENTENCE_NOT_PLAYED }),
    reachedTheEnd: () => stopThePreview(editor, null),
  };
  memory.preview = { end: runThePreview(parts, preview), returnToMs: preview.returnToMs };
  editor.set({
    preview: { ofSplit: preview.ofSplit },
    successNote: null,
    outcome: null,
    sentenceNote: null,
  });
}

/** `seek` is where the version in use must go afterwards, or null to leave that to the preview. */
export function stopThePreview(
  editor: Editor,
  seek: { seconds: number; play: boolean } | null,
): void {
  const { memory, playing } = editor;
  const { preview } = memory;
  const recording = recordingIn(editor.state());
  if (preview === null || recording === null) return;
  forgetThePreview(editor);
  if (playing.state().isTheOriginalForAPreview) {
    playing.playVersion(recording.current);
    seek ??= { seconds: preview.returnToMs / 1000, play: false };
  }
  if (seek !== null) playing.seek(seek.seconds, seek.play);
}

/**
 * Ends the preview because another version comes into use, which is not the one that it was based
 * on.
 */
export function forgetThePreview({ memory, playing, set }: Editor): void {
  if (memory.preview === null) return;
  memory.preview.end();
  memory.preview = null;
  playing.player()?.pause();
  set({ preview: null, sentenceIsPlaying: false, sentenceNote: null });
}

const MESSAGE_SENTENCE_NOT_PLAYED =
  'The spoken sentence could not be played here, so the preview carries on without it.';
