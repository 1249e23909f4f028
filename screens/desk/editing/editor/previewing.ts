/** Begins and ends a preview, which may need the original in the player. */
import type { Editor } from './editor.ts';
import { recordingIn } from './editorState.ts';
import { runThePreview, type PreviewPlan } from './preview.ts';

export type PreviewToPlay = PreviewPlan & {
  /** Where the player stands afterwards, in the time of the version in use. */
  returnToMs: number;
  ofSplit: boolean;
};

/** At the press itself, before anything is waited for. */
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

/** `seek` is where the version in use then plays from, when that is asked. */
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

/** Another version comes into use: what the preview told of the one before is no longer so. */
export function forgetThePreview({ memory, playing, set }: Editor): void {
  if (memory.preview === null) return;
  memory.preview.end();
  memory.preview = null;
  playing.player()?.pause();
  set({ preview: null, sentenceIsPlaying: false });
}

const MESSAGE_SENTENCE_NOT_PLAYED =
  'The spoken sentence could not be played here, so the preview carries on without it.';
