import { type ReactElement, useRef, useState } from 'react';
import { Button, CouldNotRead, Screen, Status } from '../../kit/index.ts';
import { dayInLondon } from '../../vorbels/londonMoment.ts';
import type { MeetingDetails } from '../../vorbels/meetingChanges.ts';
import type { DeskSectionProps, MeetingTab } from '../deskSection.ts';
import { MeetingPage } from '../meeting/MeetingPage.tsx';
import { MeetingForm } from '../meetingForm/MeetingForm.tsx';
import type { FormFor } from '../meetingForm/meetingDraft.ts';
import { ListNotReadAgain } from './ListNotReadAgain.tsx';
import { type ListShown, MeetingLists } from './MeetingLists.tsx';
import { MeetingNotFound } from './MeetingNotFound.tsx';
import {
  type CouncilMeetings,
  useCouncilMeetings,
  withChange,
  withDetails,
  without,
} from './useCouncilMeetings.ts';

type View =
  | { is: 'lists' }
  | { is: 'form'; formFor: FormFor }
  | { is: 'meeting'; meetingId: number; openOn: MeetingTab };

const LISTS: View = { is: 'lists' };

/** The council's meetings: their lists, and whichever of them is open. */
export default function MeetingsDesk(props: DeskSectionProps): ReactElement {
  const { details, opensMeeting, onCheckSession } = props;
  const council = details.account.uid;
  const list = useCouncilMeetings(council, onCheckSession);
  const [view, setView] = useState<View>(() =>
    opensMeeting
      ? { is: 'meeting', meetingId: opensMeeting.meetingId, openOn: opensMeeting.tab }
      : LISTS,
  );
  const [listShown, setListShown] = useState<ListShown>('upcoming');
  const [search, setSearch] = useState('');
  const toTheLists = () => setView(LISTS);
  const open = (meetingId: number, openOn: MeetingTab = 'agenda') =>
    setView({ is: 'meeting', meetingId, openOn });

  function formDone(meetingId: number, saved: MeetingDetails | null): void {
    list.changed(meetingId, saved ? withDetails(meetingId, saved) : undefined);
    open(meetingId);
  }

  if (view.is === 'form') {
    const { formFor } = view;
    return (
      <MeetingForm
        council={council}
        formFor={formFor}
        onDone={formDone}
        onCancel={() => (formFor.is === 'edit' ? open(formFor.meeting.id) : toTheLists())}
        onBackToTheList={() => {
          list.readAgain();
          toTheLists();
        }}
        onCheckSession={onCheckSession}
      />
    );
  }
  if (view.is === 'meeting') {
    const { meetingId, openOn } = view;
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
    return (
      <MeetingPage
        key={meetingId}
        council={council}
        meeting={meeting}
        openOn={openOn}
        onBack={toTheLists}
        onEdit={(agenda) => setView({ is: 'form', formFor: { is: 'edit', meeting, agenda } })}
        onRecordingChanged={list.readAgain}
        onChanged={(changed) => list.changed(meetingId, withChange(meetingId, changed))}
        onDeleted={() => {
          list.changed(meetingId, without(meetingId));
          toTheLists();
        }}
        listProblem={list.lastChanged === meetingId ? list.problem : null}
        onReadListAgain={list.readAgain}
        onCheckSession={onCheckSession}
      />
    );
  }
  return (
    <Lists
      list={list}
      onBack={props.onBack}
      onNewMeeting={() => setView({ is: 'form', formFor: formForANewMeeting(list) })}
    >
      {list.meetings && (
        <MeetingLists
          meetings={list.meetings}
          shown={listShown}
          onShow={setListShown}
          search={search}
          onSearch={setSearch}
          onOpen={open}
        />
      )}
    </Lists>
  );
}

type ListsProps = {
  list: CouncilMeetings;
  onBack: () => void;
  onNewMeeting: () => void;
  children: ReactElement | null;
};

function Lists({ list, onBack, onNewMeeting, children }: ListsProps): ReactElement {
  const { isReading, meetings, problem, readAgain } = list;
  const lists = useRef<HTMLDivElement>(null);
  return (
    <Screen title="Meetings" footer={<Button onPress={onBack}>Back</Button>}>
      <div ref={lists} className="stack" tabIndex={-1} role="group" aria-label="Lists of meetings">
        <Button variant="primary" onPress={onNewMeeting}>
          New meeting
        </Button>
        {meetings === null && isReading && <Status>Getting the council's meetings…</Status>}
        {meetings === null && !isReading && problem !== null && (
          <CouldNotRead
            message={problem}
            onTryAgain={() => {
              readAgain();
              lists.current?.focus();
            }}
          />
        )}
        {meetings !== null && problem !== null && (
          <ListNotReadAgain problem={problem} onReadAgain={readAgain} />
        )}
        {children}
      </div>
    </Screen>
  );
}

function formForANewMeeting({ isReading, meetings }: CouncilMeetings): FormFor {
  // A list that is being read may lack a meeting that is there: none could be told to be new.
  const knownIds = isReading || meetings === null ? [] : meetings.map(({ id }) => id);
  return { is: 'new', today: dayInLondon(Date.now()), knownIds };
}
