import type { ReactElement } from 'react';
import { Button, TextField } from '../../../kit/index.ts';
import type { TimeField as Field } from '../editor/changesMade.ts';
import type { RecordingEditor } from '../editor/recordingEditor.ts';
import type { Mark } from '../../../recording/editingTimes.ts';

export type TimeFieldProps = {
  editor: RecordingEditor;
  field: Field | 'splitAt';
  mark: Mark;
  label: string;
  /** An example of a time that can be typed. */
  example: string;
  /** What a screen reader says for the button, which names the time that it sets. */
  setToNowLabel: string;
  isDisabled?: boolean;
  /** True while the player plays a preview, whose times are not those of the version in use. */
  isPreviewing: boolean;
  onEnter?: () => void;
};

/**
 * A field for a time in the recording. The officer types it, or takes it from where the player is.
 */
export function TimeField(props: TimeFieldProps): ReactElement {
  const { editor, field, mark, onEnter, isDisabled = false } = props;
  return (
    <TextField
      label={props.label}
      description={`Hours, minutes and seconds, such as ${props.example}.`}
      plainText
      value={mark.text}
      onChange={(text) => editor.actions.typeTime(field, text)}
      isDisabled={isDisabled}
      {...(onEnter && {
        onKeyDown(event) {
          if (event.key !== 'Enter') return;
          // Without this, Enter would also submit the form and save a new version.
          event.preventDefault();
          onEnter();
        },
      })}
      button={
        <Button
          aria-label={props.setToNowLabel}
          isDisabled={isDisabled || props.isPreviewing}
          onPress={() => editor.actions.setToNow(field)}
        >
          Set to now
        </Button>
      }
    />
  );
}
