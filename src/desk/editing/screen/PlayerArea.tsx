/** The meeting's recording, in sight whichever tab is open, and what becomes of its new version. */
import { useCallback, useState, type ReactElement } from 'react';
import { Button, FormMessage, Notice } from '../../../kit/index.ts';
import { archivedFileAddress } from '../../../vorbels/addresses.ts';
import type { AgendaItem } from '../../../vorbels/meetings/agenda.ts';
import { WaveformsPlace, WaveformView, type AgendaMarker } from '../drawing/WaveformView.tsx';
import { waveformIsAwaited, waveformShown } from '../editor/editorState.ts';
import { toOriginalTime } from '../model/keptPieces.ts';
import type { OpenEditorProps } from './openEditor.ts';
import './player.css';

const LONGEST_MARKER_LABEL = 3;

const MESSAGE_MAKING =
  'Making the new version. For a long meeting this can take a while, and it carries on if you leave this page. This page says when it is in use.';

export type PlayerAreaProps = OpenEditorProps & {
  agenda: readonly AgendaItem[] | null;
  onVideo: (video: HTMLMediaElement | null) => void;
};

export function PlayerArea(props: PlayerAreaProps): ReactElement {
  const { editor, state } = props;
  const { isMaking, outcome, played, successNote } = state;
  const news = outcome?.failed === false ? outcome.text : successNote;
  return (
    <div className="player">
      <Waveform {...props} />
      <Player {...props} />
      {isMaking && (
        <p className="player__making" role="status">
          {MESSAGE_MAKING}
        </p>
      )}
      {!isMaking && outcome?.failed === true && <FormMessage message={outcome.text} />}
      {!isMaking && news !== null && <Notice role="status">{news}</Notice>}
      {played.problem !== null && (
        <div className="player__problem">
          <FormMessage message={played.problem} />
          <Button onPress={editor.player.tryAgain}>Try again</Button>
        </div>
      )}
    </div>
  );
}

function Waveform({ editor, state, recording, agenda, video }: PlayerAreaProps) {
  const { isTheOriginalForAPreview, lengthSeconds } = state.played;
  const { actions } = editor;
  const waveform = waveformShown(state);
  if (waveform === null || lengthSeconds === null) {
    return waveformIsAwaited(state) ? <WaveformsPlace hasMarkers={agenda !== null} /> : null;
  }
  // The agenda's times are those of the version in use.
  const { kept } = recording.current;
  const placeOf = (seconds: number) =>
    isTheOriginalForAPreview ? toOriginalTime(seconds * 1000, kept) / 1000 : seconds;
  return (
    <WaveformView
      waveform={waveform}
      video={video}
      lengthSeconds={lengthSeconds}
      items={markersOf(agenda ?? [], placeOf, lengthSeconds)}
      pressable={!isTheOriginalForAPreview}
      onSeek={actions.goTo}
      onPlayFrom={isTheOriginalForAPreview ? actions.playFromOriginal : actions.playFrom}
    />
  );
}

function markersOf(
  agenda: readonly AgendaItem[],
  placeOf: (seconds: number) => number,
  lengthSeconds: number,
): AgendaMarker[] {
  return agenda
    .flatMap(({ id, number, title, storedStartSeconds }) => {
      const startSeconds = storedStartSeconds === null ? null : placeOf(storedStartSeconds);
      if (startSeconds === null || startSeconds >= lengthSeconds) return [];
      return [{ id, number, title, startSeconds }];
    })
    .toSorted((one, other) => one.startSeconds - other.startSeconds)
    .map(({ number, ...item }, index) => {
      const isShort = number !== null && number.length <= LONGEST_MARKER_LABEL;
      return { ...item, label: isShort ? number : String(index + 1) };
    });
}

function Player({ council, editor, state, onVideo }: PlayerAreaProps) {
  const { hasPicture, recording } = state.played;
  // Only a video element can tell whether there is a picture; an audio element's controls need no more
  // than their own line.
  const [isSoundOnly, setIsSoundOnly] = useState(false);
  const attach = useCallback(
    (element: HTMLMediaElement | null) => {
      editor.player.attach(element);
      onVideo(element);
    },
    [editor, onVideo],
  );
  if (recording === null) return null;

  const player = {
    src: archivedFileAddress(council, recording.file),
    controls: true,
    preload: 'metadata',
    onError: editor.player.failed,
    onEnded: editor.player.ended,
  } as const;
  const headRead = () => editor.player.headRead(recording.assetId);
  if (isSoundOnly) return <audio ref={attach} {...player} onLoadedMetadata={headRead} />;
  return (
    <div className="player__picture" data-shown={hasPicture === true || undefined}>
      <video
        ref={attach}
        {...player}
        playsInline
        onLoadedMetadata={(event) => {
          if (event.currentTarget.videoWidth > 0) headRead();
          else setIsSoundOnly(true);
        }}
      />
      {state.sentenceIsPlaying && (
        <p className="player__card">The meeting resumed after a pause.</p>
      )}
    </div>
  );
}
