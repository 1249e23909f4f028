/** Actions on the recording as a whole: split it, put an earlier version back, report it. */
import { useId, type ReactElement } from 'react';
import { Button, ReportThis, isolated } from '../../../kit/index.ts';
import { isSessionLost } from '../../../vorbels/client/vorbelsError.ts';
import type { OpenEditorProps } from './openEditor.ts';
import { SplitDialog } from './SplitDialog.tsx';
import { VersionsDialog } from './VersionsDialog.tsx';

export function OtherActions(props: OpenEditorProps): ReactElement {
  // The props are kept whole as well as taken apart, because both dialogs are given all of them.
  const { meeting, editor, state, recording } = props;
  const heading = useId();
  const { open } = editor.actions;
  // The number is used twice below: the aria-label replaces the button's text for screen readers,
  // so both must carry it.
  const versions = recording.versions.length;
  // The state holds one dialog's name at a time, so the two are never open together. A dialog
  // exists only while it is named, and anything it kept for itself is gone once it closes. A
  // failed report asks for a check of the session only if the session was lost.
  return (
    <section aria-labelledby={heading}>
      <h3 id={heading}>Other actions</h3>
      <div className="buttons other-actions">
        <Button onPress={() => open('split')}>Split into two meetings…</Button>
        <Button aria-label={`Earlier versions, ${versions}`} onPress={() => open('versions')}>
          Earlier versions ({versions})
        </Button>
        <ReportThis
          ask="Report this recording"
          shown={`The recording of ${isolated(meeting.title)}.`}
          report={() => ({ what: 'recording', meeting: meeting.id })}
          onSessionProblem={(failure) => isSessionLost(failure) && props.onCheckSession(null)}
        />
      </div>
      {state.dialog === 'split' && <SplitDialog {...props} />}
      {state.dialog === 'versions' && <VersionsDialog {...props} />}
    </section>
  );
}
