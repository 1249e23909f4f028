/** Every version of the recording, each of which can be put back. */
import type { ReactElement } from 'react';
import { AskFirstButton, Button, FormMessage, ModalDialog, isolated } from '../../../kit/index.ts';
import { meetingWhenInWords, londonNow } from '../../../words/days.ts';
import { whatIsAllowed } from '../editor/editorState.ts';
import { putBackChange } from '../editor/versions.ts';
import { versionCutOutInWords, versionMadeInWords, versionName } from '../model/versionWords.ts';
import type { RecordingVersion } from '../../../recording/service/records.ts';
import type { OpenEditorProps } from './openEditor.ts';

type DialogProps = Pick<OpenEditorProps, 'editor' | 'state' | 'recording'>;

/**
 * The place in recording.versions, counted from 0, is what versionName gets, so a different order
 * of that list would give the versions other names. The dialog's own way of closing and the Close
 * button share one close, which has the editor open null.
 */
export function VersionsDialog(props: DialogProps): ReactElement {
  const { editor, recording } = props;
  const close = () => editor.actions.open(null);
  return (
    <ModalDialog title="Earlier versions" onClose={close} closesOutside>
      <ol className="rows versions">
        {recording.versions.map((version, place) => (
          <li key={version.assetId}>
            <Version {...props} version={version} place={place} />
          </li>
        ))}
      </ol>
      <div className="buttons">
        <Button onPress={close}>Close</Button>
      </div>
    </ModalDialog>
  );
}

/**
 * Shows one version. The one whose assetId equals that of recording.current gets the words "In
 * use" instead of a button, so it can't be put back onto itself.
 */
function Version({
  editor,
  state,
  recording,
  version,
  place,
}: DialogProps & { version: RecordingVersion; place: number }): ReactElement {
  const { working, outcome } = state.versionsRun;
  // This value ties a run to its row. It is compared by === with working and with outcome.change,
  // so only the row that was pressed shows as pending or gets the message. That row also stays
  // enabled while its own run makes putBack not allowed.
  const change = putBackChange(version);
  const name = versionName(place);
  const cutOut = versionCutOutInWords(version);
  return (
    <>
      <h3>{name}</h3>
      <p className="small">{whenMade(version)}</p>
      {cutOut !== '' && <p className="small">{cutOut}</p>}
      {version.assetId === recording.current.assetId ? (
        <p>In use</p>
      ) : (
        <AskFirstButton
          ask="Put this version back"
          aria-label={`Put this version back, ${name}`}
          question="The meeting will play this version, for the public too if it is published."
          yes="Put it back"
          no="Keep the one in use"
          onYes={() => editor.actions.putBack(version)}
          onNo={editor.actions.forgetTheRefusal}
          isPending={working === change}
          isDisabled={!whatIsAllowed(state).putBack && working !== change}
        />
      )}
      {outcome?.change === change && <FormMessage message={outcome.text} />}
    </>
  );
}

/**
 * A null madeAtMs means the recording as it was made, and then madeBy is left out even if it is
 * set. With a time but a null madeBy, the line ends after the time.
 */
function whenMade(version: RecordingVersion): string {
  const { madeAtMs, madeBy } = version;
  const by = madeBy === null ? '' : ` by ${isolated(madeBy)}`;
  const made =
    madeAtMs === null
      ? 'The recording as it was made'
      : `Made ${meetingWhenInWords(londonNow(madeAtMs))}${by}`;
  // No space is put between the two, so the words from versionMadeInWords follow directly on the
  // time or name.
  return made + versionMadeInWords(version);
}
