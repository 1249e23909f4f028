import { type ReactElement, useEffect, useId } from 'react';
import { realTimers } from '../../../tools/timers.ts';
import {
  AskFirstButton,
  Button,
  CouldNotRead,
  Notice,
  OutcomeSaid,
  ReportThis,
  Status,
  TextField,
  useController,
  useUnsavedWork,
  useStore,
} from '../../kit/index.ts';
import type { TranscriptSummary } from '../client/records.ts';
import * as transcripts from '../client/transcripts.ts';
import type { SessionProblem } from '../client/transcriptSession.ts';
import {
  createSummaryEditor,
  isSummaryUnsaved,
  type SummaryEditor as Editor,
  type SummaryEditorState,
} from './summaryEditor.ts';
import { useReadingAgain } from '../useReadingAgain.ts';
import '../transcript.css';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';
import { vorbelsFor } from '../../vorbels/client/vorbelsSession.ts';

const ROWS = 5;

export type SummaryEditorProps = {
  sessionProblem: SessionProblem;
  meetingId: number;
  /** True while the meeting is on air. */
  live: boolean;
  /** With each new number, the summary is read again. */
  reads: number;
};

/** The meeting's summary, which the public reads unless it is held back. */
export function SummaryEditor(props: SummaryEditorProps): ReactElement | null {
  const { meetingId, sessionProblem } = props;
  const session = useVorbelsSession();
  const editor = useController(
    () =>
      createSummaryEditor({
        meetingId,
        transcripts: vorbelsFor(session, transcripts),
        sessionProblem,
        timers: realTimers,
        isLive: props.live,
      }),
    String(meetingId),
  );
  return editor && <Summary {...props} editor={editor} />;
}

function Summary(props: SummaryEditorProps & { editor: Editor }): ReactElement {
  const { editor, live } = props;
  const heading = useId();
  const state = useStore(editor);
  const { read } = state;
  useFollowing(props);
  useUnsavedWork(isSummaryUnsaved(state));
  return (
    <section className="stack" aria-labelledby={heading}>
      <h2 id={heading}>Summary</h2>
      {read.is === 'loading' && <Status>Getting the summary…</Status>}
      {read.is === 'failed' && (
        <CouldNotRead message={read.message} onTryAgain={editor.readAgain} />
      )}
      {read.is === 'loaded' && read.summary === null && (
        <p>
          {live ? 'The summary is written when the meeting ends.' : 'This meeting has no summary.'}
        </p>
      )}
      {read.is === 'loaded' && read.summary === null && state.outcome?.isRefusal && (
        <OutcomeSaid outcome={state.outcome} />
      )}
      {read.is === 'loaded' && read.summary !== null && (
        <WithASummary {...props} state={state} summary={read.summary} />
      )}
    </section>
  );
}

type WithASummaryProps = SummaryEditorProps & {
  editor: Editor;
  state: SummaryEditorState;
  summary: TranscriptSummary;
};

function WithASummary(props: WithASummaryProps): ReactElement {
  const { meetingId, sessionProblem, editor, state, summary } = props;
  const { typed, working, outcome } = state;
  const isUnsaved = isSummaryUnsaved(state);
  return (
    <div className="beside summary">
      {summary.held && (
        <Notice>
          This summary is held back from the public, as a line was taken out. Read it first: if it
          repeats what the line said, change it and save. If not, publish it as it is.
        </Notice>
      )}
      <div className="stack">
        <TextField
          label="The meeting's summary"
          rows={ROWS}
          value={typed ?? summary.text}
          onChange={editor.type}
          isDisabled={working !== null}
        />
        <div className="buttons">
          <Button
            variant="primary"
            isPending={working === 'save'}
            isDisabled={working === 'publish' || (!isUnsaved && working === null)}
            onPress={editor.save}
          >
            Save the summary
          </Button>
          {summary.held && !isUnsaved && (
            <AskFirstButton
              ask="Publish this summary"
              question="Publish this summary as it is? The public can then read it on the council's pages."
              yes="Publish it"
              no="Not yet"
              isDisabled={working !== null && working !== 'publish'}
              isPending={working === 'publish'}
              onYes={editor.publish}
            />
          )}
        </div>
        {outcome && <OutcomeSaid outcome={outcome} />}
        <ReportThis
          ask="Report the summary"
          shown="The meeting's summary, as it was last saved."
          report={() => ({ what: 'summary', meeting: meetingId, summary: summary.text })}
          onSessionProblem={sessionProblem}
        />
      </div>
    </div>
  );
}

function useFollowing({ editor, live, reads }: SummaryEditorProps & { editor: Editor }): void {
  useEffect(() => editor.setLive(live), [editor, live]);
  useReadingAgain(editor.readAgain, reads);
}
