/**
 * The meeting's recording, which stays in sight on every tab. A sound and a picture take the same
 * room, and it is kept from the start, so that nothing below moves when a recording is loaded.
 */
import { useCallback, useState, type ReactElement } from 'react';
import { Button, FormMessage } from '../../../kit/index.ts';
import { archivedFileAddress } from '../../../vorbels/addresses.ts';
import type { AgendaItem } from '../../../vorbels/meetings/agenda.ts';
import { WaveformsPlace, WaveformView, type AgendaMarker } from '../drawing/WaveformView.tsx';
import { waveformShown, waveformUntilTheNext } from '../editor/editorState.ts';
import { toOriginalTime } from '../../../recording/keptPieces.ts';
import type { OpenEditorProps } from './openEditor.ts';
import './player.css';
import { useVorbelsSession } from '../../../vorbels/useVorbelsSession.ts';

const LONGEST_MARKER_LABEL = 3;

export type PlayerAreaProps = OpenEditorProps & {
  agenda: readonly AgendaItem[] | null;
  onVideo: (video: HTMLMediaElement | null) => void;
};

/** Null until the player has read the recording. */
type Shows = 'sound' | 'picture' | null;

export function PlayerArea(props: PlayerAreaProps): ReactElement {
  const { editor, state } = props;
  const { problem } = state.played;
  const [shows, setShows] = useState<Shows>(null);
  return (
    <div className="player">
      <div className="player__media">
        {shows === 'sound' && <Waveform {...props} />}
        <Player {...props} shows={shows} onShows={setShows} />
        {problem !== null && (
          <div className="player__problem">
            <FormMessage message={problem} />
            <Button onPress={editor.player.tryAgain}>Try again</Button>
          </div>
        )}
      </div>
    </div>
  );
}

/** Keeps the player's room until the recording is found. */
export function PlayersPlace(): ReactElement {
  return (
    <div className="player" aria-hidden="true">
      <div className="player__media">
        <div className="player__picture" />
      </div>
    </div>
  );
}

function Waveform({ editor, state, recording, agenda, video }: PlayerAreaProps) {
  const { isTheOriginalForAPreview } = state.played;
  const { actions } = editor;
  const before = waveformUntilTheNext(state);
  const waveform = before ?? waveformShown(state);
  if (waveform === null) return <WaveformsPlace />;
  const lengthSeconds = before ? before.durationMs / 1000 : (state.played.lengthSeconds ?? 0);
  // The agenda's items have their times in the version in use, so a preview of the original needs
  // them turned into its own.
  const { kept } = recording.current;
  const placeOf = (seconds: number) =>
    isTheOriginalForAPreview ? toOriginalTime(seconds * 1000, kept) / 1000 : seconds;
  return (
    <WaveformView
      waveform={waveform}
      isThePreviousVersions={before !== null}
      video={before ? null : video}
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

/**
 * A video element is used for sounds too, as only it can tell whether there is a picture. It is
 * shown once there is one; for sound, an audio element's controls need only their own line.
 */
function Player({
  editor,
  state,
  onVideo,
  shows,
  onShows,
}: PlayerAreaProps & { shows: Shows; onShows: (shows: Shows) => void }) {
  const session = useVorbelsSession();
  const { recording } = state.played;
  const attach = useCallback(
    (element: HTMLMediaElement | null) => {
      editor.player.attach(element);
      onVideo(element);
    },
    [editor, onVideo],
  );
  if (recording === null) return null;

  const player = {
    src: archivedFileAddress(session.council, recording.file),
    controls: true,
    preload: 'metadata',
    onError: editor.player.failed,
    onEnded: editor.player.ended,
  } as const;
  const headRead = () => editor.player.headRead(recording.assetId);
  if (shows === 'sound') return <audio ref={attach} {...player} onLoadedMetadata={headRead} />;
  return (
    <div className="player__picture" data-shown={shows === 'picture' || undefined}>
      <video
        ref={attach}
        {...player}
        playsInline
        onLoadedMetadata={(event) => {
          const hasPicture = event.currentTarget.videoWidth > 0;
          onShows(hasPicture ? 'picture' : 'sound');
          if (hasPicture) headRead();
        }}
      />
      {state.sentenceIsPlaying && (
        <p className="player__card">The meeting resumed after a pause.</p>
      )}
    </div>
  );
}
