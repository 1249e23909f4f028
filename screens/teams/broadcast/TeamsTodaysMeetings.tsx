import { type ReactElement, useRef } from 'react';
import { meetingWhen } from '../../broadcast/meetings/meetingDays.ts';
import { TODAYS_MEETINGS_WORDS as WORDS } from '../../broadcast/words/todaysMeetings.ts';
import { Button, CouldNotRead, FormMessage, Status } from '../../kit/index.ts';
import { councilTitle } from '../../vorbels/account/sessionDetails.ts';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import { TeamsFrame } from '../TeamsFrame.tsx';
import { BroadcastInstead } from './BroadcastInstead.tsx';
import type { TeamsPageProps } from './teamsPage.ts';
import '../../broadcast/meetings/meetings.css';

export function TeamsTodaysMeetings(props: TeamsPageProps): ReactElement {
  const { council, state, actions } = props;
  const area = useRef<HTMLDivElement>(null);
  function lookAgain(): void {
    actions.lookAgain();
    // The button that was pressed disappears while the meetings are read, so the focus moves here.
    area.current?.focus();
  }
  return (
    <TeamsFrame title={WORDS.heading} council={councilTitle(council)}>
      <div ref={area} className="stack" tabIndex={-1}>
        <Meetings {...props} onLookAgain={lookAgain} />
        <BroadcastInstead state={state} actions={actions} />
        <FormMessage message={state.problem} />
      </div>
    </TeamsFrame>
  );
}

type MeetingsProps = TeamsPageProps & { onLookAgain: () => void };

function Meetings({ state, actions, onLookAgain }: MeetingsProps): ReactElement {
  const { meetings, busy } = state;
  switch (meetings.read) {
    case 'loading':
      return <Status>{WORDS.reading}</Status>;
    case 'failed':
      return <CouldNotRead message={meetings.message} onTryAgain={onLookAgain} />;
    default:
      if (meetings.meetings.length === 0) {
        return (
          <>
            <p>{WORDS.none}</p>
            <Button onPress={onLookAgain}>{WORDS.lookAgain}</Button>
          </>
        );
      }
      return (
        <ul className="rows">
          {meetings.meetings.map((meeting) => (
            <li key={meeting.id} className="today">
              <TeamsMeetingLine meeting={meeting} />
              <Button
                variant="primary"
                size="live"
                aria-label={`${WORDS.broadcast}: ${meeting.title}`}
                isDisabled={busy !== null}
                onPress={() => actions.broadcast(meeting)}
              >
                {WORDS.broadcast}
              </Button>
            </li>
          ))}
        </ul>
      );
  }
}

function TeamsMeetingLine({ meeting }: { meeting: WindowMeeting }): ReactElement {
  return (
    <div>
      <h2 className="today__title">{meeting.title}</h2>
      <p>{meetingWhen(meeting)}</p>
    </div>
  );
}
