/*
 * Decides what the officer sees of the council's meetings: the lists, a form, one meeting or a
 * lone transcript. One list, read by useCouncilMeetings, serves them all, and the view says which
 * is open. Changes made in a form or on a meeting's page go into that list at once and have it
 * read again. The lists stay mounted in an Activity while something else is open; hiding them runs
 * their effects' cleanups, which is when ListsScreen notes the place to come back to.
 */
import { Activity, type ReactElement, useCallback, useState } from 'react';
import type { TranscriptMeeting } from '../../transcription/client/records.ts';
import { tellingOfTheSession } from '../../transcription/client/transcriptSession.ts';
import { TranscriptEditor } from '../../transcription/editor/TranscriptEditor.tsx';
import { dayInLondon } from '../../words/days.ts';
import type { MeetingDetails } from '../../vorbels/meetings/meetingChanges.ts';
import type { DeskSectionProps } from '../deskSection.ts';
import type { MeetingTab } from '../../vorbels/meetings/meetingTabs.ts';
import { MeetingPage } from '../meeting/MeetingPage.tsx';
import { MeetingForm } from '../meetingForm/MeetingForm.tsx';
import type { FormFor } from '../meetingForm/meetingDraft.ts';
import { ListsScreen } from './ListsScreen.tsx';
import { MeetingLists } from './MeetingLists.tsx';
import { MeetingNotFound } from './MeetingNotFound.tsx';
import {
  type CouncilMeetings,
  useCouncilMeetings,
  withChange,
  withDetails,
  without,
} from './useCouncilMeetings.ts';

/**
 * An open meeting is kept by its id and looked up at each drawing, so its page follows the list
 * when that changes. The form and the transcript carry the meeting as it was when they were
 * opened.
 */
type View =
  | { is: 'lists' }
  | { is: 'form'; formFor: FormFor }
  | { is: 'meeting'; meetingId: number; openOn: MeetingTab }
  /** The transcript of a meeting that vorbels no longer lists. */
  | { is: 'transcript'; meeting: TranscriptMeeting };

const LISTS: View = { is: 'lists' };

/** The council's meetings: the lists, and the meeting that is open. */
export default function MeetingsDesk(props: DeskSectionProps): ReactElement {
  const { opensMeeting, onCheckSession } = props;
  const list = useCouncilMeetings(onCheckSession);
  // Worked out at the first drawing only: a later opensMeeting doesn't move an officer who is
  // already somewhere else.
  const [view, setView] = useState<View>(() =>
    opensMeeting
      ? { is: 'meeting', meetingId: opensMeeting.meetingId, openOn: opensMeeting.tab }
      : LISTS,
  );
  const toTheLists = () => setView(LISTS);
  function toTheListsReadAgain(): void {
    list.readAgain();
    toTheLists();
  }
  // Stays the same function from one drawing to the next, as the memoised rows would otherwise all
  // be drawn again. The rows give no tab, so they open the agenda.
  const open = useCallback(
    (meetingId: number, openOn: MeetingTab = 'agenda') =>
      setView({ is: 'meeting', meetingId, openOn }),
    [],
  );

  function formDone(meetingId: number, saved: MeetingDetails | null): void {
    // With details, the list shows them before the new reading ends, and a meeting just made is
    // there for its page to find. With null, the list keeps its meetings, but notes this one as
    // changed and is read again.
    list.changed(meetingId, saved ? withDetails(meetingId, saved) : undefined);
    open(meetingId);
  }

  function openTheTranscript(meeting: TranscriptMeeting): void {
    // The list's ids are numbers and a transcript's are strings: 12 is compared as "12". A listed
    // meeting opens on its own page, and the transcript stands alone only when none is found.
    const listed = list.meetings?.find(({ id }) => String(id) === meeting.meetingId);
    if (listed) open(listed.id, 'transcript');
    else setView({ is: 'transcript', meeting });
  }

  function whatIsOpen(): ReactElement | null {
    if (view.is === 'form') {
      const { formFor } = view;
      return (
        <MeetingForm
          formFor={formFor}
          onDone={formDone}
          onCancel={() => {
            // Leaving a new meeting's form goes to the lists without a reading; leaving an edit
            // goes back to the meeting.
            if (formFor.is === 'new') {
              toTheLists();
              return;
            }
            // Even when the answer to a save was lost, it may have been made.
            list.readAgain();
            open(formFor.meeting.id);
          }}
          onBackToTheList={toTheListsReadAgain}
          onCheckSession={onCheckSession}
        />
      );
    }
    if (view.is === 'meeting') {
      const { meetingId, openOn } = view;
      // Undefined while the list is still null as well as when the meeting isn't in it;
      // MeetingNotFound tells these apart by isReading and problem.
      const meeting = list.meetings?.find(({ id }) => id === meetingId);
      if (!meeting) {
        return (
          <MeetingNotFound
            isReading={list.isReading}
            problem={list.problem}
            onBack={toTheLists}
            onTryAgain={list.readAgain}
          />
        );
      }
      // The key starts a fresh page for another meeting, so no state carries over between two. The
      // list's problem is handed on only if this meeting was the last one changed; for any other,
      // the page gets null.
      return (
        <MeetingPage
          key={meetingId}
          meeting={meeting}
          openOn={openOn}
          // The meeting's recording may have arrived since the list was read.
          onBack={toTheListsReadAgain}
          onEdit={(agenda) => setView({ is: 'form', formFor: { is: 'edit', meeting, agenda } })}
          onRecordingChanged={list.readAgain}
          onChanged={(changed) => list.changed(meetingId, withChange(meetingId, changed))}
          onDeleted={() => {
            // Once out of the list, the meeting would be shown as not found, so the view changes
            // too. It is set from its current value, as the officer may have moved on before the
            // answer came.
            list.changed(meetingId, without(meetingId));
            // Goes to the lists only if the officer is still on this meeting.
            setView((now) => (now.is === 'meeting' && now.meetingId === meetingId ? LISTS : now));
          }}
          listProblem={list.lastChanged === meetingId ? list.problem : null}
          onReadListAgain={list.readAgain}
          onCheckSession={onCheckSession}
        />
      );
    }
    if (view.is === 'transcript') {
      return (
        <TranscriptEditor
          sessionProblem={tellingOfTheSession(onCheckSession)}
          meeting={view.meeting}
          onBack={toTheLists}
        />
      );
    }
    // The lists need nothing here, as they are drawn in the Activity.
    return null;
  }

  return (
    <>
      {/* Only hidden behind what is open, the lists stay as they are: searched, scrolled and read. */}
      <Activity mode={view.is === 'lists' ? 'visible' : 'hidden'}>
        <ListsScreen
          list={list}
          onBack={props.onBack}
          onNewMeeting={() => setView({ is: 'form', formFor: formForANewMeeting(list) })}
        >
          {list.meetings && (
            <MeetingLists
              meetings={list.meetings}
              onOpen={open}
              onOpenTranscript={openTheTranscript}
              onCheckSession={onCheckSession}
            />
          )}
        </ListsScreen>
      </Activity>
      {whatIsOpen()}
    </>
  );
}

function formForANewMeeting({ isReading, meetings }: CouncilMeetings): FormFor {
  // An incomplete list would make a meeting that has long been there look new.
  const knownIds = isReading || meetings === null ? [] : meetings.map(({ id }) => id);
  // With meetings 4 and 7 read, knownIds is [4, 7]; during a reading it is empty, even if an
  // earlier list is still shown.
  return { is: 'new', today: dayInLondon(Date.now()), knownIds };
}
