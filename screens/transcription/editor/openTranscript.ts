/** What the parts of the transcript editor's screen are given. */
import type { ReactNode } from 'react';
import type { KeptPieces } from '../../recording/keptPieces.ts';
import type { TranscriptLine } from '../client/records.ts';
import type { SessionProblem } from '../client/transcriptSession.ts';
import type {
  LoadedTranscript,
  TranscriptEditor,
  TranscriptEditorState,
} from './transcriptEditor.ts';

export type OpenTranscriptProps = {
  sessionProblem: SessionProblem;
  meetingId: number;
  editor: TranscriptEditor;
};

/** Once it has been read. */
export type TranscriptProps = OpenTranscriptProps & {
  state: TranscriptEditorState;
  loaded: LoadedTranscript;
  playing: Playing;
};

/** How the recording can be heard from a line, once the meeting is over. */
export type Playing = {
  recording: 'loading' | 'found' | 'none' | 'failed';
  /** Of the version that is played. */
  kept: KeptPieces;
  playFrom: ((line: TranscriptLine) => void) | null;
  /** Stands below the selected line, where the page has none. */
  player?: ReactNode;
  hasFailed?: boolean;
};
