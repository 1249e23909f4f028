/**
 * The recording editor within a meeting's page. Its player stands at the top of the page, and its
 * tools in the tab "Edit the recording". The page decides where both go.
 */
import {
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
  type ReactElement,
  type ReactNode,
} from 'react';
import {
  CouldNotRead,
  Status,
  useController,
  useHoldTheUpdate,
  useUnsavedWork,
  useStore,
} from '../../../kit/index.ts';
import { realTimers } from '../../../../tools/timers.ts';
import type { AgendaItem } from '../../../vorbels/meetings/agenda.ts';
import { readControlRow } from '../../../vorbels/broadcasts/broadcastReads.ts';
import { callVorbels } from '../../../vorbels/client/callVorbels.ts';
import { readAllMeetings, type Meeting } from '../../../vorbels/meetings/meetings.ts';
import { fetchPeaks } from '../../../vorbels/meetings/peaks.ts';
import {
  holdsUnsavedChanges,
  recordingIn,
  type RecordingEditorState,
} from '../editor/editorState.ts';
import {
  createRecordingEditor,
  type RecordingEditor as Editor,
  type VersionInUse,
} from '../editor/recordingEditor.ts';
import type { KeptPieces } from '../../../recording/keptPieces.ts';
import { MESSAGE_NO_RECORDING_TO_PLAY } from '../model/planTheVersion.ts';
import { createEditingService } from '../../../recording/service/editingService.ts';
import { EditingTools } from './EditingTools.tsx';
import { PlayerArea, PlayersPlace } from './PlayerArea.tsx';
import { createSentencePlayer } from './sentencePlayer.ts';
import { VersionNews } from './VersionNews.tsx';
import { useVorbelsSession } from '../../../vorbels/useVorbelsSession.ts';
import { vorbelsFor } from '../../../vorbels/client/vorbelsSession.ts';

/** What a meeting's page and the editor tell each other. */
export type InlineEditor = {
  /** True once the tab "Edit the recording" has been opened. */
  editingShown: boolean;
  /**
   * Draws the page with the editor's player, its tools, and news of a new version. Each can be
   * empty.
   */
  layout: (player: ReactNode, tools: ReactNode, news: ReactNode) => ReactNode;
  /** The agenda, or null until it has been read. */
  agenda: readonly AgendaItem[] | null;
  /**
   * Given a function that plays from a second of the version in use; null when the editor closes.
   */
  setPlayFrom: (playFrom: PlayFrom | null) => void;
  /** The same with seconds of the original. */
  setPlayFromOriginal: (playFrom: PlayFrom | null) => void;
  setVersionInUse: (version: VersionInUse | null) => void;
  onKeptInUse: (kept: KeptPieces) => void;
};

export type PlayFrom = (seconds: number) => void;

export type RecordingEditorProps = {
  meeting: Meeting;
  /** Called when a new version or a split is in use, or an earlier version was put back. */
  onChanged: () => void;
  onCheckSession: (note: string | null) => void;
  inline: InlineEditor;
};

export function RecordingEditor(props: RecordingEditorProps): ReactElement {
  const { meeting, inline } = props;
  const latest = useRef(props);
  useLayoutEffect(() => {
    latest.current = props;
  });
  const session = useVorbelsSession();
  const editor = useController(
    () =>
      createRecordingEditor({
        council: session.council,
        meeting,
        service: createEditingService(callVorbels, session, meeting.id),
        vorbels: {
          ...vorbelsFor(session, { readControlRow, readAllMeetings }),
          fetchPeaks,
        },
        makeSentencePlayer: createSentencePlayer,
        timers: realTimers,
        now: Date.now,
        checkSession: () => latest.current.onCheckSession(null),
        recordingChanged: () => latest.current.onChanged(),
      }),
    String(meeting.id),
  );
  const [video, setVideo] = useState<HTMLMediaElement | null>(null);
  const state = useStore<RecordingEditorState | null>(editor ?? NOT_OPEN);
  useLinks(editor, state, inline);
  // The page is always the same element here. Otherwise React would build it anew and lose what
  // people did in it.
  return <>{inline.layout(...whatThePageShows(props, editor, state, [video, setVideo]))}</>;
}

const NOT_OPEN = { state: () => null, subscribe: () => () => {} };

function whatThePageShows(
  { meeting, inline, onCheckSession }: RecordingEditorProps,
  editor: Editor | null,
  state: RecordingEditorState | null,
  [video, onVideo]: [HTMLMediaElement | null, (video: HTMLMediaElement | null) => void],
): [player: ReactNode, tools: ReactNode, news: ReactNode] {
  if (editor === null || state === null || state.versions.read === 'reading') {
    return [<PlayersPlace />, <Status>Getting the recording…</Status>, null];
  }
  if (state.versions.read === 'failed') {
    const { message } = state.versions;
    const tryAgain = editor.actions.readTheVersionsAgain;
    return [null, <CouldNotRead message={message} onTryAgain={tryAgain} />, null];
  }
  const recording = recordingIn(state);
  if (recording === null) return [null, <p>{MESSAGE_NO_RECORDING_TO_PLAY}</p>, null];
  const shown = { meeting, editor, state, recording, video, onCheckSession };
  return [
    <PlayerArea {...shown} agenda={inline.agenda} onVideo={onVideo} />,
    <EditingTools {...shown} />,
    <VersionNews state={state} />,
  ];
}

/** Tells the page what it needs to know of the editor, and the editor what the page shows. */
function useLinks(
  editor: Editor | null,
  state: RecordingEditorState | null,
  inline: InlineEditor,
): void {
  const { editingShown } = inline;
  const kept = (state && recordingIn(state)?.current.kept) ?? null;
  const tellOfTheKept = useEffectEvent(inline.onKeptInUse);
  const give = useEffectEvent((open: Editor | null) => {
    inline.setPlayFrom(open?.actions.playFrom ?? null);
    inline.setPlayFromOriginal(open?.actions.playFromOriginal ?? null);
    inline.setVersionInUse(open?.versionInUse ?? null);
  });
  useUnsavedWork(state !== null && holdsUnsavedChanges(state));
  // Saved changes hold the update too, until the new version has been read.
  useHoldTheUpdate(
    state !== null && state.changes.cuts.length + state.changes.pausesTicked.length > 0,
  );
  useEffect(() => {
    if (editor !== null && editingShown) editor.actions.showEditing();
  }, [editor, editingShown]);
  useEffect(() => tellOfTheKept(kept), [kept]);
  useEffect(() => {
    if (editor === null) return undefined;
    give(editor);
    return () => give(null);
  }, [editor]);
}
