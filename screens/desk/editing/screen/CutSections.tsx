/** Where the new version starts and ends, and the pieces cut out of it. */
import { useId, type ReactElement } from 'react';
import { Button, FormMessage } from '../../../kit/index.ts';
import { inVersionTime, keyOf } from '../editor/changesMade.ts';
import { inOrder } from '../model/cutRules.ts';
import { timeShown } from '../../../recording/editingTimes.ts';
import { sentenceStaysLine } from '../model/pauses.ts';
import type { OpenEditorProps } from './openEditor.ts';
import { TimeField } from './TimeField.tsx';

type SectionProps = Pick<OpenEditorProps, 'editor' | 'state' | 'recording'>;

/**
 * Both marks are kept in the editor's changes, not in this component. The bar in EditingTools and
 * the check of ticked pauses in PausesFound read the same two, so a mark changed here moves those
 * as well.
 */
export function TrimTheEnds({ editor, state }: SectionProps): ReactElement {
  const heading = useId();
  const { startsAt, endsAt, marksNote } = state.changes;
  const isPreviewing = state.preview !== null;
  return (
    <section aria-labelledby={heading}>
      <h3 id={heading}>Trim the start and end</h3>
      <TimeField
        {...{ editor, isPreviewing }}
        field="startsAt"
        mark={startsAt}
        label="Starts at"
        example="0:12:30"
        setToNowLabel="Set to now, for Starts at"
      />
      <TimeField
        {...{ editor, isPreviewing }}
        field="endsAt"
        mark={endsAt}
        label="Ends at"
        example="1:02:05"
        setToNowLabel="Set to now, for Ends at"
      />
      {marksNote !== null && <p role="status">{marksNote}</p>}
    </section>
  );
}

/**
 * Enter in either field does the same as the button Add. These fields stand inside the form of
 * EditingTools, where submitting saves a new version, so adding a cut has to stay apart from
 * submitting: it only changes the list below.
 */
export function CutPieces({ editor, state, recording }: SectionProps): ReactElement {
  const heading = useId();
  const { cutFrom, cutTo, cutMessage } = state.changes;
  // Both belong to the version in use, not to the changes being made. The list "Sentences that
  // stay" is therefore about pauses cut in earlier versions, and it needs the kept pieces to place
  // them; with null there is no such list.
  const { kept, sentencePauses } = recording.current;
  const isPreviewing = state.preview !== null;
  // The action is handed over without its object, here and to both fields, so it must not rely on
  // "this".
  const { addTheCut } = editor.actions;
  return (
    <section aria-labelledby={heading}>
      <h3 id={heading}>Cut a piece out</h3>
      <TimeField
        {...{ editor, isPreviewing }}
        field="cutFrom"
        mark={cutFrom}
        label="From"
        example="0:12:30"
        setToNowLabel="Set to now, for the cut's From"
        onEnter={addTheCut}
      />
      <TimeField
        {...{ editor, isPreviewing }}
        field="cutTo"
        mark={cutTo}
        label="To"
        example="0:12:45"
        setToNowLabel="Set to now, for the cut's To"
        onEnter={addTheCut}
      />
      <FormMessage message={cutMessage} />
      <div>
        <Button isDisabled={isPreviewing} onPress={addTheCut}>
          Add
        </Button>
      </div>
      {kept !== null && sentencePauses.length > 0 && (
        <Named name="Sentences that stay">
          {sentencePauses.map((pause) => (
            <li key={keyOf(pause)}>{sentenceStaysLine(pause, kept)}</li>
          ))}
        </Named>
      )}
      <PiecesToCutOut {...{ editor, state, recording }} />
    </section>
  );
}

/**
 * Shows the changes that wait for a save, typed cuts and ticked pauses together. Only a cut has a
 * button to remove it; a pause leaves this list when it is unticked in PausesFound.
 */
function PiecesToCutOut({ editor, state, recording }: SectionProps): ReactElement | null {
  const { cuts, pausesTicked, pauseNotes } = state.changes;
  // Cuts are already in the version's time, but ticked pauses are in the original's, so they are
  // turned into the version's before sorting; sorted first, the two kinds would be compared on
  // different clocks. The note is looked up with the pause as it was ticked, because its key comes
  // from the times before they are turned. The sort works on a new array and leaves the editor's
  // state as it is.
  const pieces = [
    ...cuts.map((cut) => ({ ...cut, isPause: false })),
    ...pausesTicked.map((pause) => ({
      ...inVersionTime(pause, recording.current.kept),
      movedNote: pauseNotes.get(keyOf(pause)) ?? null,
      isPause: true,
    })),
  ].toSorted(inOrder);
  // Without this, the heading would stand over an empty list.
  if (pieces.length === 0) return null;
  return (
    <Named name="Pieces to cut out">
      {pieces.map(({ isPause, movedNote, ...piece }) => {
        // The piece has lost isPause and movedNote by now, so those two do not reach removeTheCut.
        // The key below puts isPause in front, as a cut and a pause may cover the same stretch and
        // would otherwise share one key.
        const [from, to] = [timeShown(piece.from), timeShown(piece.to)];
        return (
          <li key={`${isPause} ${keyOf(piece)}`} className="heading-line">
            <span>
              {isPause ? `Pause from ${from} to ${to}, with the sentence` : `From ${from} to ${to}`}
              {movedNote !== null && <span className="small tools__note">{movedNote}</span>}
            </span>
            {!isPause && (
              <Button
                variant="quiet"
                aria-label={`Remove the cut from ${from} to ${to}`}
                isDisabled={state.preview !== null}
                onPress={() => editor.actions.removeTheCut(piece)}
              >
                Remove
              </Button>
            )}
          </li>
        );
      })}
    </Named>
  );
}

/**
 * The list takes its name from the heading through the id. CutSections can show two of these at
 * once, and useId gives each its own, so neither list is read out under the other's name.
 */
function Named({ name, children }: { name: string; children: React.ReactNode }): ReactElement {
  const heading = useId();
  return (
    <>
      <h4 id={heading}>{name}</h4>
      <ul className="rows" aria-labelledby={heading}>
        {children}
      </ul>
    </>
  );
}
