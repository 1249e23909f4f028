/** Says below the editor's buttons what it is doing, and how the last change went. */
import type { ReactElement } from 'react';
import { Button, FormMessage, isolated } from '../../../kit/index.ts';
import { meetingWhenInWords, londonNow } from '../../../words/days.ts';
import { MESSAGE_ON_AIR } from '../editor/editor.ts';
import type { RecordingEditorState } from '../editor/editorState.ts';
import type { AvailableRecording } from '../../../recording/service/records.ts';
import type { OpenEditorProps } from './openEditor.ts';

/**
 * Both messages are exported because SplitDialog says them too, and the words should stay the same
 * in both places.
 */
export const MESSAGE_PREVIEWING_THE_SPLIT = 'Playing 5 seconds either side of the split.';
export const MESSAGE_FINDING_KEY_FRAMES = 'Finding where the picture can be cut…';

export function EditingStatus({
  editor,
  state,
  recording,
}: Pick<OpenEditorProps, 'editor' | 'state' | 'recording'>): ReactElement {
  // This problem is shown apart from the status lines, since it comes with a button and stays
  // until the state no longer holds it.
  const problem = state.readAgainProblem;
  return (
    <>
      <div className="status editing-status" role="status">
        {statusLines(state, recording).map((line) => (
          <p key={line}>{line}</p>
        ))}
      </div>
      {problem !== null && (
        <div className="stack">
          <FormMessage message={problem} />
          <Button onPress={editor.actions.readTheVersionsAgain}>Read them again</Button>
        </div>
      )}
    </>
  );
}

/**
 * The order here is the order on the page. Each line's text also serves as its key, so two lines
 * must not have the same words.
 */
function statusLines(state: RecordingEditorState, recording: AvailableRecording): string[] {
  const { preview, isMaking, successNote, outcome } = state;
  // An old failure is told only when there is nothing newer: a change under way, its outcome or a
  // success note each hide it.
  const isQuiet = successNote === null && outcome === null && !isMaking;
  // The comparisons with false and true are strict because there are three cases. With no preview,
  // ofSplit is undefined and neither line is said; a plain "not" would announce a preview that is
  // not playing.
  const lines = [
    preview?.ofSplit === false && 'Playing the preview. It stops at the end mark.',
    preview?.ofSplit === true && MESSAGE_PREVIEWING_THE_SPLIT,
    state.sentenceNote,
    state.isOnAir && MESSAGE_ON_AIR,
    state.isFindingKeyFrames && MESSAGE_FINDING_KEY_FRAMES,
    state.pausesRun.working !== null && 'Looking for pauses. This can take a minute or two…',
    isQuiet && recording.lastFailure !== null && lastFailureLine(recording.lastFailure),
  ];
  // Lines that do not apply are false or null at this point, and the check on the type drops both.
  return lines.filter((line) => typeof line === 'string');
}

function lastFailureLine({
  failure,
  atMs,
  by,
}: NonNullable<AvailableRecording['lastFailure']>): string {
  // The time and the name each bring their own comma or space, so either can be missing and the
  // sentence still reads well. The test is for null, so a time of 0 would still be told.
  const when = atMs === null ? '' : `, on ${meetingWhenInWords(londonNow(atMs))}`;
  const who = by === null ? '' : ` (asked for by ${isolated(by)})`;
  return `The last change to this recording did not go through${when}${who}. ${failure}`;
}
