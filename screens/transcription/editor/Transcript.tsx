import type { ReactElement, ReactNode } from 'react';
import {
  Button,
  CouldNotRead,
  Fold,
  FormMessage,
  Notice,
  OutcomeSaid,
  Status,
  useNarrowScreen,
  useUnsavedWork,
} from '../../kit/index.ts';
import { isUnsaved } from './editedTranscript.ts';
import { SpeakerNames } from './SpeakerNames.tsx';
import { ReportTheLine } from './ReportTheLine.tsx';
import type { TranscriptProps } from './openTranscript.ts';
import { TranscriptLines } from './TranscriptLines.tsx';
import type {
  LoadedTranscript,
  TranscriptEditor as Editor,
  TranscriptEditorState,
} from './transcriptEditor.ts';

/** A transcript's lines, with the speakers' names beside them. */
export function Transcript(props: TranscriptProps & { summary?: ReactNode }): ReactElement {
  const { state, loaded, summary } = props;
  const { outcome } = state;
  const isNarrow = useNarrowScreen();
  useUnsavedWork(isUnsaved(loaded));
  const isSaidBelow =
    outcome?.change?.what === 'names' || (outcome?.change && loaded.transcript.lines.length > 0);
  return (
    <div className="beside transcript">
      {/* This stands before the lines, as nobody gets past thousands of them by key or by finger. */}
      <div className="speakers">
        <Fold line="Name the speakers" hasRoom={!isNarrow}>
          <SpeakerNames {...props} />
          <p className="small">
            A line taken out goes from the transcript and the council's players at once. It cannot
            be put back from here. The meeting's summary is then held back from the public until you
            publish it here, as it is or changed.
          </p>
        </Fold>
        {summary}
        <ReportTheLine {...props} />
      </div>
      <div className="transcript__main">
        <p>Each correction is recorded against the person who made it.</p>
        {loaded.transcript.live && (
          <Notice>
            This meeting is on air. New lines come in every 15 seconds, and what you have typed here
            is kept until you save it.
          </Notice>
        )}
        <AboutPlaying {...props} />
        {outcome && !isSaidBelow && <OutcomeSaid outcome={outcome} />}
        <TranscriptLines {...props} />
      </div>
    </div>
  );
}

function AboutPlaying({ editor, loaded, playing }: TranscriptProps): ReactElement | null {
  const { recording, hasFailed = false } = playing;
  if (loaded.transcript.live) {
    return <p>You can play it from a line once the meeting has stopped and its recording is in.</p>;
  }
  if (recording === 'none') return <p>This meeting has no recording to play from yet.</p>;
  if (recording === 'failed') {
    return (
      <div className="stack">
        <p>
          Where the meeting's recording is could not be read, so it cannot be played from here just
          now.
        </p>
        <Button onPress={editor.readAgain}>Look again</Button>
      </div>
    );
  }
  if (!hasFailed) return null;
  return (
    <FormMessage message="The recording could not be played. Check the connection and try again." />
  );
}

/** Shown while there is no transcript to show. */
export function TranscriptNotLoaded({
  read,
  editor,
}: {
  read: Exclude<TranscriptEditorState['read'], LoadedTranscript>;
  editor: Editor;
}): ReactElement {
  if (read.is === 'loading') return <Status>Getting the transcript…</Status>;
  return <CouldNotRead message={read.message} onTryAgain={editor.readAgain} />;
}
