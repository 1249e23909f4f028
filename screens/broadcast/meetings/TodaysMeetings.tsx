/*
 * Shows today's meetings, each with its agenda and a button to broadcast it. The reading decides
 * between a waiting line, a failure with another try, and the list. The list also holds the
 * request to refresh the council's committee system. That request does not bring new meetings by
 * itself, so "Look again" is offered after it. Choosing a meeting and reading the list again are
 * left to the caller's callbacks.
 */
import type { ReactElement, ReactNode } from 'react';
import { Button, CouldNotRead, FormMessage, isolated, Status } from '../../kit/index.ts';
import type { CouncilFeatures } from '../../vorbels/councilFacts.ts';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import type { MeetingsRead } from '../controller/controllerState.ts';
import {
  refreshAskedLine,
  refreshFromLabel,
  TODAYS_MEETINGS_WORDS,
} from '../words/todaysMeetings.ts';
import { MeetingAgenda } from './MeetingAgenda.tsx';
import { meetingWhen } from './meetingDays.ts';
import { OtherDays } from './OtherDays.tsx';
import { useCommitteeSystemRefresh } from './useCommitteeSystemRefresh.ts';
import './meetings.css';

const WORDS = TODAYS_MEETINGS_WORDS;

export type TodaysMeetingsProps = {
  /**
   * Null when there is none or it is not known yet; the refresh button is then left out.
   */
  committeeSystem: CouncilFeatures['committeeSystem'];
  meetings: MeetingsRead;
  isDisabled: boolean;
  onBroadcast: (meeting: WindowMeeting) => void;
  onLookAgain: () => void;
  /**
   * Called when a refresh finds that the session is lost.
   */
  onCheckSession: () => void;
  /** Stands below the meetings. */
  after?: ReactNode;
};

/**
 * What stands in `after` is shown below a failure too, but not while the meetings are first being
 * read.
 */
export function TodaysMeetings(props: TodaysMeetingsProps): ReactElement {
  const { meetings, onLookAgain, after } = props;
  switch (meetings.read) {
    case 'loading':
      return <Status>{WORDS.reading}</Status>;
    case 'failed':
      return (
        <>
          <CouldNotRead message={meetings.message} onTryAgain={onLookAgain} />
          {after}
        </>
      );
    default:
      // The spread passes on the callbacks, and the reading is replaced by its bare list, so the
      // part below has no other states to deal with.
      return <MeetingsList {...props} meetings={meetings.meetings} />;
  }
}

type MeetingsListProps = Omit<TodaysMeetingsProps, 'meetings'> & {
  meetings: readonly WindowMeeting[];
};

/** "Look again" makes a new list, so that a question about the old one closes. */
function MeetingsList(props: MeetingsListProps): ReactElement {
  const { committeeSystem, meetings, isDisabled, onBroadcast, onLookAgain } = props;
  // The answer is kept in this component, so it goes together with the list.
  const { answer, isAsking, refresh } = useCommitteeSystemRefresh(props.onCheckSession);
  const isEmpty = meetings.length === 0;
  // With no meetings this button works even when the rest is disabled, as looking again is then
  // the way forward.
  const lookAgain = (
    <Button onPress={onLookAgain} isDisabled={isDisabled && !isEmpty}>
      {WORDS.lookAgain}
    </Button>
  );
  // The button is pending while the request runs, and it names the system that is asked.
  const refreshButton = committeeSystem && (
    <Button onPress={refresh} isPending={isAsking} isDisabled={isDisabled}>
      {refreshFromLabel(committeeSystem)}
    </Button>
  );
  // "Look again" has two places and is in one of them at a time: beside the refresh button when
  // there are no meetings, or under the answer once a refresh has been asked for. A problem, or a
  // council without a committee system, brings no new meetings, so with a filled list neither adds
  // the button.
  return (
    <>
      {isEmpty ? (
        <>
          <p>{WORDS.none}</p>
          <div className="buttons">
            {lookAgain}
            {refreshButton}
          </div>
        </>
      ) : (
        <>
          <div className="heading-line">
            <h2>{WORDS.heading}</h2>
            {refreshButton}
          </div>
          <ul className="rows">
            {meetings.map((meeting) => (
              <li key={meeting.id} className="today">
                <div>
                  <h3 className="today__title">{meeting.title}</h3>
                  <p>{meetingWhen(meeting)}</p>
                </div>
                <MeetingAgenda meeting={meeting} />
                <Button
                  variant="primary"
                  size="live"
                  aria-label={`${WORDS.broadcast}: ${isolated(meeting.title)}`}
                  isDisabled={isDisabled}
                  onPress={() => onBroadcast(meeting)}
                >
                  {WORDS.broadcast}
                </Button>
              </li>
            ))}
          </ul>
        </>
      )}
      {answer.is === 'asked' && committeeSystem && (
        <>
          <Status>{refreshAskedLine(committeeSystem)}</Status>
          {!isEmpty && lookAgain}
        </>
      )}
      {answer.is === 'noCommitteeSystem' && <Status>{WORDS.nothingToRefresh}</Status>}
      {answer.is === 'problem' && <FormMessage message={answer.message} />}
      <OtherDays isDisabled={isDisabled} onBroadcast={onBroadcast} />
      {props.after}
    </>
  );
}
