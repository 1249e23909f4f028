/** Splits the recording between this meeting and another. */
import type { ReactElement } from 'react';
import {
  Button,
  FormMessage,
  ModalDialog,
  Question,
  SelectField,
  isolated,
  useFocusBack,
} from '../../../kit/index.ts';
import { meetingWhenInWords } from '../../../words/days.ts';
import type { Meeting } from '../../../vorbels/meetings/meetings.ts';
import { whatIsAllowed } from '../editor/editorState.ts';
import { isTitleCut, secondPartTitle, type SplitToMake } from '../editor/splitting.ts';
import { timeShown } from '../../../recording/editingTimes.ts';
import type { OpenEditorProps } from './openEditor.ts';
import { MESSAGE_FINDING_KEY_FRAMES, MESSAGE_PREVIEWING_THE_SPLIT } from './EditingStatus.tsx';
import { TimeField } from './TimeField.tsx';

/**
 * Stands for no meeting in the list of choices. The other ids are numbers written as text, so none
 * of them can be the same as this word.
 */
const A_NEW_MEETING = 'new';
/**
 * The changes whose outcomes are told in this dialog. The outcomes of "preview" and "save" come
 * through the same versionsRun and are shown under the bar in EditingTools.
 */
const CHANGES = ['split check', 'split preview', 'split'];

type DialogProps = Pick<OpenEditorProps, 'editor' | 'meeting' | 'state'>;

export function SplitDialog(props: DialogProps): ReactElement {
  const { editor, meeting, state } = props;
  // Once checked is set, the question is being asked, and both the time and the second meeting are
  // locked. The question names them, so they must not change between asking and splitting.
  const { checked, meetings, movedNote, secondMeeting, splitAt } = state.split;
  const { outcome } = state.versionsRun;
  // Opening null closes whichever dialog is open, and OtherActions then stops drawing this one.
  // The time, the meeting and the check are in the editor's state, so closing does not clear them
  // by itself.
  const close = () => editor.actions.open(null);
  // Two of the status lines are also said by EditingStatus, but that stands on the page behind
  // this dialog, so they are repeated here.
  return (
    <ModalDialog title="Split into two meetings" onClose={close} closesOutside>
      <TimeField
        editor={editor}
        field="splitAt"
        mark={splitAt}
        label="Split at"
        example="0:32:10"
        setToNowLabel="Set to now, for Split at"
        isDisabled={checked !== null}
        isPreviewing={state.preview !== null}
      />
      {movedNote !== null && <p role="status">{movedNote}</p>}
      <SecondMeeting {...props} />
      {secondMeeting === null && isTitleCut(meeting.title) && (
        <p>
          This meeting's title is longer than a new meeting's title can be, so the new meeting's
          title is cut to 255 characters.
        </p>
      )}
      {meetings.read === 'reading' && <p role="status">Getting the meetings…</p>}
      {meetings.read === 'failed' && (
        <p role="status">The other meetings could not be read, so only a new meeting is offered.</p>
      )}
      <p className="small">
        Agenda items that start after the split are copied to a new meeting, without their
        documents; a meeting already listed keeps its own agenda. On this meeting they stay, and
        show at the end of the first part. The transcript stays with this meeting.
      </p>
      {outcome?.change && CHANGES.includes(outcome.change) && (
        <FormMessage message={outcome.text} />
      )}
      {state.isFindingKeyFrames && <p role="status">{MESSAGE_FINDING_KEY_FRAMES}</p>}
      {state.preview?.ofSplit === true && <p role="status">{MESSAGE_PREVIEWING_THE_SPLIT}</p>}
      <SplitButtons {...props} />
      <div className="buttons">
        <Button onPress={close}>Close</Button>
      </div>
    </ModalDialog>
  );
}

function SecondMeeting({ editor, meeting, state }: DialogProps): ReactElement {
  const { checked, meetings, secondMeeting } = state.split;
  // While the meetings are being read, or after that failed, the list is empty and only the new
  // meeting can be chosen. The dialog says which of the two it is.
  const offered = meetings.read === 'read' ? meetings.meetings : [];
  const choices = [
    { id: A_NEW_MEETING, text: `A new meeting: ${isolated(secondPartTitle(meeting.title))}` },
    ...offered.map((other) => ({
      id: String(other.id),
      text: `${isolated(other.title)}, ${meetingWhenInWords(other)}`,
    })),
  ];
  // The field works with text and the editor with numbers or null, so ids are turned both ways:
  // "12" becomes 12, and the word for a new meeting becomes null. The other meetings are asked for
  // when the list is opened, not when the dialog is; closing the list asks for nothing.
  return (
    <SelectField
      label="The second part goes to"
      choices={choices}
      selected={secondMeeting === null ? A_NEW_MEETING : String(secondMeeting.id)}
      onChange={(id) =>
        editor.actions.chooseTheSecondMeeting(id === A_NEW_MEETING ? null : Number(id))
      }
      onOpenChange={(isOpen) => isOpen && editor.actions.readTheMeetingsOffered()}
      isDisabled={checked !== null}
    />
  );
}

/**
 * Splitting takes two steps. Split only has the point checked; when the state then holds a checked
 * point, the question takes that button's place, and "Split it" does the work. "Keep it whole"
 * cannot be pressed once the splitting has begun.
 */
function SplitButtons({ editor, meeting, state }: DialogProps): ReactElement {
  const { preview, split, versionsRun } = state;
  const { actions } = editor;
  const may = whatIsAllowed(state);
  const isPreparing = versionsRun.working === 'split preview';
  const isSplitting = versionsRun.working === 'split';
  // Used for both Split and "Split it". The exception keeps the second one pending, not disabled,
  // while the split is being made.
  const isDisabled = !may.split && !isSplitting;
  const isAsking = split.checked !== null;
  // The button Split is taken off the page while the question is shown, and a button that is gone
  // cannot hold the focus. The ref is put on the one that is drawn again when the question goes
  // away.
  const askButton = useFocusBack(isAsking);
  // Only a preview of the split turns the first button into one that stops it. If a preview of the
  // whole version is playing, ofSplit is false and the button Preview stays.
  return (
    <div className="buttons">
      {preview?.ofSplit === true ? (
        <Button onPress={actions.stopThePreview}>
          <span>
            Stop <span className="visually-hidden">the </span>preview
            <span className="visually-hidden"> of the split</span>
          </span>
        </Button>
      ) : (
        <Button
          aria-label="Preview the split"
          isPending={isPreparing}
          isDisabled={!may.previewTheSplit && !isPreparing}
          onPress={actions.previewTheSplit}
        >
          Preview
        </Button>
      )}
      {isAsking ? (
        <Question asks={questionOf(split, meeting)}>
          <Button
            variant="primary"
            isPending={isSplitting}
            isDisabled={isDisabled}
            onPress={actions.split}
          >
            Split it
          </Button>
          <Button isDisabled={isSplitting} onPress={actions.keepItWhole}>
            Keep it whole
          </Button>
        </Question>
      ) : (
        <Button ref={askButton} isDisabled={isDisabled} onPress={actions.checkTheSplitPoint}>
          Split
        </Button>
      )}
    </div>
  );
}

/**
 * Asked only while there is a checked point, so the 0 is there for the type alone. The time comes
 * from the check and not from the field "Split at", so people agree to the point that was checked.
 * The ending depends on the second meeting: a new one starts unpublished, while one already listed
 * may be public, and then the second part is seen there.
 */
function questionOf({ checked, secondMeeting }: SplitToMake, meeting: Meeting): string {
  const first = `This meeting will keep the recording up to ${timeShown(checked?.atMs ?? 0)}, and if it is published the public sees only that first part at once. The rest goes to `;
  return secondMeeting === null
    ? `${first}a new meeting, ${isolated(secondPartTitle(meeting.title))}, which is not published until someone publishes it.`
    : `${first}${isolated(secondMeeting.title)}, and the public sees it there if that meeting is published.`;
}
