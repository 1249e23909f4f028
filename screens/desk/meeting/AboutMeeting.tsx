/*
 * Shows a meeting's facts in a fold and offers to edit its details or to delete it. What is
 * offered follows from meetingPermissions and from whether the meeting is on air, and the buttons
 * wait while another change runs. Deleting goes through the change runner that is handed in as
 * changes, whose working and outcome come back here as the pending button and the message. Editing
 * is left to the caller through onEdit.
 */
import type { ReactElement, ReactNode } from 'react';
import { meetingWhenInWords } from '../../words/days.ts';
import {
  AskFirstButton,
  Button,
  Fold,
  FormMessage,
  Reserved,
  isolated,
  useNarrowScreen,
} from '../../kit/index.ts';
import { EventIdLine } from './EventIdLine.tsx';
import {
  hasARecording,
  ListIsBehind,
  meetingPermissions,
  MESSAGE_ASKED_TO_BE_TRANSCRIBED,
} from './meetingPermissions.ts';
import { deleteTheMeeting } from './meetingSaves.ts';
import {
  MEETING_SOURCES_IN_WORDS,
  publishedInWords,
  recordedInWords,
  venueInWords,
} from './meetingWords.ts';
import type { OpenMeetingProps } from './openMeeting.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';

/**
 * Names the deletion in the shared change runner. The same value starts the run, marks the button
 * as pending and picks out the outcome to show, so a message about another change doesn't appear
 * here.
 */
const DELETE = 'delete';

export type AboutMeetingProps = OpenMeetingProps & {
  /**
   * Opens the form for the details. Null while the agenda, which the form also has, isn't known.
   */
  onEdit: (() => void) | null;
  /** True when something typed elsewhere on the page would be lost. */
  isUnsaved: boolean;
  /**
   * Called once the deletion has succeeded, and not when it fails.
   */
  onDeleted: () => void;
  /**
   * Called when a deletion fails with ListIsBehind, before the failure is passed on.
   */
  onReadListAgain: () => void;
};

/** The meeting's facts, and the buttons that concern it as a whole. */
export function AboutMeeting(props: AboutMeetingProps): ReactElement {
  const isNarrow = useNarrowScreen();
  return (
    <section className="about" aria-label="About this meeting">
      <Fold line={meetingWhenInWords(props.meeting)} hasRoom={!isNarrow}>
        <About {...props} />
      </Fold>
    </section>
  );
}

function About(props: AboutMeetingProps): ReactElement {
  const { meeting, isOnAir, changes } = props;
  const may = meetingPermissions(meeting);
  const { outcome } = changes;
  // Falsy when lockedBy is null, so the notes beside the title, the time and the venue are all
  // left out together. Otherwise each of the three names the system where the change has to be
  // made.
  const fromTheSystem = may.lockedBy && `From ${may.lockedBy}: change it there`;
  const isLocked = fromTheSystem && <span className="small">{fromTheSystem}</span>;
  return (
    <>
      {fromTheSystem && <p className="small">Title: {fromTheSystem}</p>}
      <dl className="facts">
        <Fact name="Day and time">
          {meetingWhenInWords(meeting)} {isLocked}
        </Fact>
        <Fact name="Venue">
          {venueInWords(meeting)} {isLocked}
        </Fact>
      </dl>
      {may.details && <UnlessOnAir isOnAir={isOnAir}>{<EditDetails {...props} />}</UnlessOnAir>}
      {may.delete && <UnlessOnAir isOnAir={isOnAir}>{<DeleteMeeting {...props} />}</UnlessOnAir>}
      <Fold line="Further details">
        <FurtherDetails meeting={meeting} />
      </Fold>
      {/* This stands last in the row, as it grows by a word when the id was copied. */}
      <EventIdLine id={meeting.id} />
      {outcome?.change === DELETE && <FormMessage message={outcome.text} />}
    </>
  );
}

/** Shows its children unless the meeting is on air. Their room is kept until that is known. */
function UnlessOnAir({ isOnAir, children }: { isOnAir: boolean | null; children: ReactNode }) {
  // Null and false differ here: null means not known yet and keeps the room, false shows the
  // children. Testing for mere falsiness would show the buttons before the answer has come.
  if (isOnAir === true) return null;
  return isOnAir === null ? <Reserved>{children}</Reserved> : children;
}

/**
 * The button is disabled while any change runs and while onEdit is null, which is how the page
 * says that the agenda can't be handed to the form yet.
 */
function EditDetails({ changes, onEdit, isUnsaved }: AboutMeetingProps): ReactElement {
  const isDisabled = changes.working !== null || onEdit === null;
  const edit = () => onEdit?.();
  if (!isUnsaved) {
    return (
      <Button isDisabled={isDisabled} onPress={edit}>
        Edit details
      </Button>
    );
  }
  // Something typed elsewhere on the page would be lost by leaving, so the officer is asked first,
  // and edit runs only on yes.
  return (
    <AskFirstButton
      ask="Edit details"
      isDisabled={isDisabled}
      question="Leave this page without saving? What you have changed here is not saved."
      yes="Leave without saving"
      no="Stay here"
      onYes={edit}
    />
  );
}

/**
 * Asks, then deletes. While the deletion itself runs the button is pending but not disabled; while
 * a different change runs it is disabled, so the two don't overlap from here.
 */
function DeleteMeeting(props: AboutMeetingProps): ReactElement {
  const { meeting, changes, onDeleted, onReadListAgain } = props;
  const session = useVorbelsSession();
  const { working, run, forget } = changes;

  function deleteIt(): void {
    run(DELETE, async () => {
      try {
        await deleteTheMeeting(session, meeting.id);
      } catch (failure) {
        // The failure is thrown on after the list is asked for again. Without that, the code would
        // go on to onDeleted and run would take the deletion for a success.
        if (failure instanceof ListIsBehind) onReadListAgain();
        throw failure;
      }
      // The desk's list is told even if the officer has left this page meanwhile.
      onDeleted();
    });
  }

  return (
    <AskFirstButton
      ask="Delete"
      aria-label="Delete this meeting"
      variant="danger"
      question={`Delete “${isolated(meeting.title)}”? The meeting, its agenda items and their documents, and its transcript if it has one, are deleted, and cannot be had back.`}
      yes="Delete the meeting"
      no="Keep it"
      isPending={working === DELETE}
      isDisabled={working !== null && working !== DELETE}
      onYes={deleteIt}
      onNo={forget}
    />
  );
}

/**
 * Gives the facts that are needed less often, and says why a meeting made by hand can't be
 * deleted. Having a recording is tested first, so a meeting that has one and also transcribes gets
 * the note on recordings alone. A meeting that is locked by another system gets neither note.
 */
function FurtherDetails({ meeting }: Pick<AboutMeetingProps, 'meeting'>): ReactElement {
  const isByHand = meetingPermissions(meeting).lockedBy === null;
  return (
    <>
      <dl className="facts">
        <Fact name="Where it came from">{MEETING_SOURCES_IN_WORDS[meeting.source]}</Fact>
        <Fact name="Published">{publishedInWords(meeting)}</Fact>
        <Fact name="Recording">{recordedInWords(meeting)}</Fact>
      </dl>
      {isByHand && hasARecording(meeting) && (
        <p className="small">
          A meeting with a recording is not deleted: a recording a meeting points at is never
          deleted, and one no meeting points at is removed after a month. To take it off the
          council's player, unpublish it.
        </p>
      )}
      {isByHand && !hasARecording(meeting) && meeting.transcribes && (
        <p className="small">{MESSAGE_ASKED_TO_BE_TRANSCRIBED}</p>
      )}
    </>
  );
}

/** Facts stand side by side, as many in a line as fit. */
function Fact({ name, children }: { name: string; children: ReactNode }): ReactElement {
  return (
    <div>
      <dt>{name}</dt>
      <dd>{children}</dd>
    </div>
  );
}
