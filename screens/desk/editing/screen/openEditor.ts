/** The props that all parts of the editor's screen share, once there is a recording. */
import type { Meeting } from '../../../vorbels/meetings/meetings.ts';
import type { RecordingEditorState } from '../editor/editorState.ts';
import type { RecordingEditor } from '../editor/recordingEditor.ts';
import type { AvailableRecording } from '../../../recording/service/records.ts';

export type OpenEditorProps = {
  meeting: Meeting;
  editor: RecordingEditor;
  state: RecordingEditorState;
  recording: AvailableRecording;
  video: HTMLMediaElement | null;
  onCheckSession: (note: string | null) => void;
};
