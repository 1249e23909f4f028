import { type ReactElement, useEffect, useEffectEvent } from 'react';
import { realTimers } from '../../../tools/timers.ts';
import type { KeptPieces } from '../../recording/keptPieces.ts';
import { useController, useStore } from '../../kit/index.ts';
import type { TranscriptMeeting } from '../client/records.ts';
import * as transcripts from '../client/transcripts.ts';
import type { SessionProblem } from '../client/transcriptSession.ts';
import type { OpenTranscriptProps } from './openTranscript.ts';
import { Transcript, TranscriptNotLoaded } from './Transcript.tsx';
import { createTranscriptEditor, type TranscriptEditorState } from './transcriptEditor.ts';
import { TranscriptScreen } from './TranscriptScreen.tsx';
import { useReadingAgain } from '../useReadingAgain.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';
import { vorbelsFor } from '../../vorbels/client/vorbelsSession.ts';

/** What a meeting's page gives to the transcript editor within it. */
export type TranscriptInMeeting = {
  /** Called when a line or the names were saved, or a line was taken out. */
  onChanged: () => void;
  /** Plays the recording from a second of the original. Null while the page has nothing to play. */
  playFrom: ((seconds: number) => void) | null;
  hasRecording: boolean;
  /** The pieces of the original that the played version keeps. */
  kept: KeptPieces;
  /** How often the recording was transcribed while the page was open. */
  timesTranscribed: number;
};

export type TranscriptEditorProps = {
  sessionProblem: SessionProblem;
  meeting: TranscriptMeeting;
  onBack: () => void;
  /** Left out when the editor is a screen of its own. */
  inMeeting?: TranscriptInMeeting;
};

/** The editor in which people correct a transcript's lines and name its speakers. */
export function TranscriptEditor(props: TranscriptEditorProps): ReactElement | null {
  const { meeting, sessionProblem, inMeeting } = props;
  const meetingId = Number(meeting.meetingId);
  const session = useVorbelsSession();
  const editor = useController(
    () =>
      createTranscriptEditor({
        meetingId,
        transcripts: vorbelsFor(session, transcripts),
        sessionProblem,
        timers: realTimers,
      }),
    String(meetingId),
  );
  if (editor === null) return null;
  const given = { meetingId, sessionProblem, editor };
  return inMeeting ? (
    <WithinAPage {...given} inMeeting={inMeeting} />
  ) : (
    <TranscriptScreen {...given} meeting={meeting} onBack={props.onBack} />
  );
}

function WithinAPage(props: OpenTranscriptProps & { inMeeting: TranscriptInMeeting }) {
  const { editor, inMeeting } = props;
  const { playFrom, hasRecording, kept } = inMeeting;
  const state = useStore(editor);
  const { read } = state;
  useTellOfChanges(state, inMeeting);
  useReadingAgain(editor.transcribed, inMeeting.timesTranscribed);
  if (read.is !== 'loaded') return <TranscriptNotLoaded read={read} editor={editor} />;
  return (
    <Transcript
      {...props}
      state={state}
      loaded={read}
      playing={{
        recording: hasRecording ? 'found' : 'none',
        kept,
        playFrom: playFrom && (({ start }) => playFrom(start)),
      }}
    />
  );
}

function useTellOfChanges({ done }: TranscriptEditorState, inMeeting: TranscriptInMeeting): void {
  const tellOfAChange = useEffectEvent(inMeeting.onChanged);
  useEffect(() => {
    if (done > 0) tellOfAChange();
  }, [done]);
}
