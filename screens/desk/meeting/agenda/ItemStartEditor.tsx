import { type FormEvent, type ReactElement, useState } from 'react';
import { Button, FormMessage, TextField, useUnsavedWork } from '../../../kit/index.ts';
import { hoursMinutesSeconds, readHoursMinutesSeconds } from '../../../recording/editingTimes.ts';

export type ItemStartEditorProps = {
  /** The item's place in the agenda, counted from 1. */
  number: number;
  storedStartSeconds: number | null;
  isSaving: boolean;
  /** True while any change is under way. */
  isDisabled: boolean;
  refusal: string | null;
  /** Null removes the start. */
  onSave: (startSeconds: number | null) => void;
  onCancel: () => void;
};

/** The field for where an agenda item starts in the recording. */
export function ItemStartEditor(props: ItemStartEditorProps): ReactElement {
  const { number, storedStartSeconds, isSaving, isDisabled, refusal, onSave, onCancel } = props;
  const stored = storedStartSeconds === null ? '' : hoursMinutesSeconds(storedStartSeconds);
  const [text, setText] = useState(stored);
  const [isUnreadable, setUnreadable] = useState(false);
  useUnsavedWork(text !== stored);

  function submit(event: FormEvent): void {
    event.preventDefault();
    const seconds = readHoursMinutesSeconds(text);
    setUnreadable(seconds === null);
    if (seconds !== null) onSave(seconds);
  }

  return (
    <form className="agenda-row__editor" onSubmit={submit} noValidate>
      <TextField
        label={`Start of item ${number}`}
        description="Hours, minutes and seconds into the recording, such as 0:12:30."
        plainText
        autoFocus
        value={text}
        onChange={(typed) => {
          setText(typed);
          setUnreadable(false);
        }}
        isReadOnly={isSaving}
        validationBehavior="aria"
        errorMessage={
          isUnreadable ? 'Give the start as hours, minutes and seconds, such as 0:12:30.' : null
        }
      />
      <FormMessage message={refusal} />
      <div className="buttons">
        <Button
          type="submit"
          variant="primary"
          isPending={isSaving}
          isDisabled={isDisabled && !isSaving}
        >
          Save start
        </Button>
        {storedStartSeconds !== null && (
          <Button isDisabled={isDisabled} onPress={() => onSave(null)}>
            Clear start
          </Button>
        )}
        <Button isDisabled={isSaving} onPress={onCancel}>
          Cancel
        </Button>
      </div>
    </form>
  );
}
