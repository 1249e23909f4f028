/** The props that the parts of the transcript editor share. */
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

/** The props of parts that are shown only once the transcript has been read. */
export type TranscriptProps = OpenTranscriptProps & {
  state: TranscriptEditorState;
  loaded: LoadedTranscript;
  playing: Playing;
};

/** How people can hear the recording from a line, once the meeting is over. */
export type Playing = {
  recording: 'loading' | 'found' | 'none' | 'failed';
  /** The pieces of the original that the played version keeps. */
  kept: KeptPieces;
  playFrom: ((line: TranscriptLine) => void) | null;
  /** The player below the selected line, where the page has no player of its own. */
  player?: ReactNode;
  hasFailed?: boolean;
};
