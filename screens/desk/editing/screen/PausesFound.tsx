/** The list of long pauses that vorbels found, in which the officer ticks those to cut out. */
import { useId, type ReactElement } from 'react';
import { Button, FormMessage, TickBox } from '../../../kit/index.ts';
import { isTicked, keyOf } from '../editor/changesMade.ts';
import { whatIsAllowed } from '../editor/editorState.ts';
import { millisecondsOf, timeShown } from '../../../recording/editingTimes.ts';
import type { Stretch } from '../../../recording/keptPieces.ts';
import { pausesInTheVersion, untickItSentence, whatThePauseRunsInto } from '../model/pauses.ts';
import type { OpenEditorProps } from './openEditor.ts';

export function PausesFound({
  editor,
  state,
  recording,
}: Pick<OpenEditorProps, 'editor' | 'state' | 'recording'>): ReactElement {
  const heading = useId();
  const { changes, pausesFound, pausesRun, versionLengthMs } = state;
  const { kept } = recording.current;
  const may = whatIsAllowed(state);
  const isLooking = pausesRun.working !== null;
  // Null means that nobody has looked yet, and an empty list that none were found. A third case is
  // told apart below: pauses were found, but none is left in this version.
  const listed = pausesInTheVersion(pausesFound ?? [], kept);
  const start = millisecondsOf(changes.startsAt) ?? 0;
  // Without a readable end mark the version's own length is the end. If that is not known either,
  // Infinity makes sure that no pause counts as running past the end.
  const end = millisecondsOf(changes.endsAt) ?? versionLengthMs ?? Infinity;

  // Only a ticked pause can be in the way of the marks, so the others get null and no note. The
  // marks are read again on every render, so a note comes or goes as soon as one is moved.
  const runsInto = (pause: Stretch) =>
    isTicked(changes, pause) ? whatThePauseRunsInto(pause, kept, start, end) : null;
  // The button is there only until there is a result, even an empty one. While the search runs it
  // stays pending and is not disabled.
  return (
    <section aria-labelledby={heading}>
      <h3 id={heading}>Pauses found{pausesFound !== null && ` (${listed.length})`}</h3>
      <p className="small">A minute or more with no sound. Tick one to cut it out.</p>
      {pausesFound === null && (
        <div>
          <Button
            isPending={isLooking}
            isDisabled={!may.lookForPauses && !isLooking}
            onPress={editor.actions.lookForPauses}
          >
            Find the pauses
          </Button>
        </div>
      )}
      <FormMessage message={pausesRun.outcome?.text ?? null} />
      {pausesFound?.length === 0 && <p>No pauses were found.</p>}
      {pausesFound !== null && pausesFound.length > 0 && listed.length === 0 && (
        <p>The pauses found are already cut out of this version.</p>
      )}
      <ul>
        {listed.map((pause) => {
          const [from, to] = [timeShown(pause.from), timeShown(pause.to)];
          const word = runsInto(pause);
          // The box's new value is not passed on. Ticking and unticking run the same action with
          // the pause, and the box then shows what the editor's changes hold.
          return (
            <li key={keyOf(pause)}>
              <TickBox
                label={`Cut the pause from ${from} to ${to}`}
                isSelected={isTicked(changes, pause)}
                isDisabled={!may.tickPauses}
                onChange={() => editor.actions.tickThePause(pause)}
              >
                {from} to {to}, {lengthOf(pause)}
              </TickBox>
              {word !== null && <p className="tools__note">{untickItSentence(word)}</p>}
            </li>
          );
        })}
      </ul>
    </section>
  );
}

/**
 * Whole seconds are taken first and then split, so the seconds never come out as 60: 119900 ms
 * gives 119, shown as "1 min 59 s". Minutes are not turned into hours: 3700000 ms gives "61 min 40
 * s".
 */
function lengthOf({ from, to }: Stretch): string {
  const seconds = Math.floor((to - from) / 1000);
  return `${Math.floor(seconds / 60)} min ${seconds % 60} s`;
}
