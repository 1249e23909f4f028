/** The contents of the tab "Edit the recording". */
import { useCallback, type ReactElement, type SyntheticEvent } from 'react';
import { Button, FormMessage } from '../../../kit/index.ts';
import { ChangesBar } from '../drawing/ChangesBar.tsx';
import { inVersionTime } from '../editor/changesMade.ts';
import { waveformShown, whatIsAllowed } from '../editor/editorState.ts';
import { millisecondsOf, timeShown } from '../../../recording/editingTimes.ts';
import { toVersionTime } from '../../../recording/keptPieces.ts';
import { CutPieces, TrimTheEnds } from './CutSections.tsx';
import { EditingStatus } from './EditingStatus.tsx';
import { OtherActions } from './OtherActions.tsx';
import type { OpenEditorProps } from './openEditor.ts';
import { PausesFound } from './PausesFound.tsx';
import './editingTools.css';

export function EditingTools(props: OpenEditorProps): ReactElement {
  const { editor } = props;

  // Runs for the submit button in Changes and for any other way the form is submitted. Without
  // preventDefault the browser would send the form itself and load the page again, and unsaved
  // changes would be lost.
  function save(event: SyntheticEvent): void {
    event.preventDefault();
    editor.actions.save();
  }

  // The button that saves is inside Changes, so Changes has to stay within this form. With
  // noValidate the browser's own checks cannot hold a submit back, and the editor's save action is
  // always reached.
  return (
    <form onSubmit={save} noValidate>
      <Changes {...props} />
      <EditingStatus {...props} />
      <div className="tools">
        <TrimTheEnds {...props} />
        <CutPieces {...props} />
        <PausesFound {...props} />
        <OtherActions {...props} />
      </div>
    </form>
  );
}

function Changes({ editor, state, recording, video }: OpenEditorProps): ReactElement {
  const { changes, played, preview, versionLengthMs, versionsRun } = state;
  const { actions } = editor;
  const { kept } = recording.current;
  const may = whatIsAllowed(state);
  // While this is true the player runs on the original's time, whereas the bar's marks and spans
  // are in the version's.
  const isOriginalTime = played.isTheOriginalForAPreview;
  // Turns the player's time into a place on the bar. In a preview of the original it has to be
  // converted; otherwise the two clocks agree. The function stays the same between renders until
  // the clock or the kept pieces change, so anything that depends on it is not set up again each
  // time.
  const placeOf = useCallback(
    (milliseconds: number) => (isOriginalTime ? toVersionTime(milliseconds, kept) : milliseconds),
    [isOriginalTime, kept],
  );
  // A button whose own work is running is shown as pending and not as disabled, whatever
  // whatIsAllowed says of it meanwhile. The same goes for Preview.
  const isSaving = versionsRun.working === 'save';
  const isPreparing = versionsRun.working === 'preview';
  const { outcome } = versionsRun;
  // The splitting actions report through the same versionsRun, and SplitDialog shows their
  // outcomes. Without this test a message about a split would appear under the bar as well. As
  // both names are constants, TypeScript also knows from it that the outcome is there when its
  // text is read.
  const isOfThese = outcome?.change === 'preview' || outcome?.change === 'save';
  // Both kinds end up in the version's time, as in the list of pieces to cut out, but here they
  // are not sorted.
  const spans = [
    ...changes.cuts.map((cut) => ({ ...cut, isPause: false })),
    ...changes.pausesTicked.map((pause) => ({ ...inVersionTime(pause, kept), isPause: true })),
  ];
  // A start mark that gives no time counts as 0, while an end mark that gives none is passed on as
  // null. No waveform is passed while the original plays for a preview.
  return (
    <>
      <ChangesBar
        lengthMs={versionLengthMs}
        startMs={millisecondsOf(changes.startsAt) ?? 0}
        endMs={millisecondsOf(changes.endsAt)}
        spans={spans}
        waveform={isOriginalTime ? null : waveformShown(state)}
        video={video}
        placeOf={placeOf}
        clock={timeShown}
        buttons={
          <div className="buttons">
            {preview === null ? (
              <Button
                isPending={isPreparing}
                isDisabled={!may.preview && !isPreparing}
                onPress={actions.preview}
              >
                Preview
              </Button>
            ) : (
              <Button onPress={actions.stopThePreview}>Stop preview</Button>
            )}
            <Button
              type="submit"
              variant="primary"
              isPending={isSaving}
              isDisabled={!may.save && !isSaving}
            >
              Save as a new version
            </Button>
          </div>
        }
      />
      {isOfThese && <FormMessage message={outcome.text} />}
    </>
  );
}
