/**
 * Says how the making of a new version goes, at the foot of the page. There it can be seen on every
 * tab, and moves nothing.
 */
import type { ReactElement } from 'react';
import { FormMessage, Notice, Status } from '../../../kit/index.ts';
import type { RecordingEditorState } from '../editor/editorState.ts';

const MESSAGE_MAKING =
  'Making the new version. For a long meeting this can take a while, and it carries on if you leave this page. This page says when it is in use.';

export function VersionNews({ state }: { state: RecordingEditorState }): ReactElement | null {
  const { isMaking, outcome, successNote } = state;
  if (isMaking) return <Status>{MESSAGE_MAKING}</Status>;
  if (outcome?.failed === true) return <FormMessage message={outcome.text} />;
  const news = outcome?.text ?? successNote;
  return news === null ? null : <Notice role="status">{news}</Notice>;
}
