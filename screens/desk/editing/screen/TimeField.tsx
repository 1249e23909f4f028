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
  /** A time such as may be typed. */
  example: string;
  /** The spoken name of its button, which says what it sets. */
  setToNowLabel: string;
  isDisabled?: boolean;
  /** The player doesn't play the version in use. */
  isPreviewing: boolean;
  onEnter?: () => void;
};

/** A time in the recording: typed, or taken from where the player is. */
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
          // Or it would save a new version.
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
