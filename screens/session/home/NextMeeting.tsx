/*
 * Shows the council's next meeting and the ways to broadcast. The general button is there whatever
 * the reading says, while a button for the meeting itself needs a loaded meeting, an idle device
 * and a day that is near enough. How many days ahead the meeting is decides whether that button
 * acts at once, asks first or is absent. The meeting is cut down to a WindowMeeting before it is
 * handed to the caller.
 */
import type { ReactElement } from 'react';
import { notTodayQuestion } from '../../broadcast/meetings/meetingDays.ts';
import { meetingWhenInWords, londonNow } from '../../words/days.ts';
import { AskFirstButton, Button, Facts, type Reading, isolated } from '../../kit/index.ts';
import { type Meeting, meetingsOfKind } from '../../vorbels/meetings/meetings.ts';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';

export type NextMeetingProps = {
  meetings: Reading<readonly Meeting[]>;
  /** False while this device broadcasts already. */
  mayBroadcast: boolean;
  onBroadcastThis: (meeting: WindowMeeting) => void;
  onOpenBroadcast: () => void;
};

/** A meeting that is further ahead gets no button, as nobody wants to broadcast it now. */
const BROADCAST_AT_MOST_DAYS_AHEAD = 14;
/**
 * Divides a difference in milliseconds into days.
 */
const ONE_DAY_MILLISECONDS = 86_400_000;

export function NextMeeting(props: NextMeetingProps): ReactElement {
  const { meetings, mayBroadcast, onBroadcastThis, onOpenBroadcast } = props;
  const now = londonNow(Date.now());
  // Takes the first upcoming meeting, so the order that meetingsOfKind returns decides which one
  // is shown. It is undefined while loading, after a failure and when nothing is coming up;
  // WITHOUT_ONE tells those three apart.
  const [meeting] =
    meetings.read === 'loaded' ? meetingsOfKind('upcoming', meetings.value, now) : [];
  return (
    <section className="next" aria-labelledby="next">
      <h2 id="next">Next meeting</h2>
      {meeting ? (
        <div className="next__meeting">
          <p className="next__title">{meeting.title}</p>
          <Facts
            facts={[
              ['Day and time', meetingWhenInWords(meeting)],
              ['Venue', meeting.venue],
            ]}
          />
        </div>
      ) : (
        <p className="next__meeting">{WITHOUT_ONE[meetings.read]}</p>
      )}
      <div className="buttons">
        {/* This button stands first, so that it doesn't move when the meeting is known. */}
        <Button
          {...(!mayBroadcast && { variant: 'primary' })}
          size="live"
          onPress={onOpenBroadcast}
        >
          Broadcast a meeting
        </Button>
        {meeting && mayBroadcast && (
          <BroadcastIt meeting={meeting} today={now.day} onBroadcastThis={onBroadcastThis} />
        )}
      </div>
    </section>
  );
}

/**
 * Keyed by the state of the reading. 'loaded' is reached only when the list was read and held no
 * upcoming meeting.
 */
const WITHOUT_ONE = {
  loading: 'Getting the next meeting…',
  failed: 'The next meeting is not known just now.',
  loaded: 'No meetings coming up.',
};

/**
 * Chooses by days ahead. With today at 2025-03-03, a meeting on 2025-03-18 is 15 days ahead and
 * gets no button, one on 2025-03-17 is 14 ahead and asks first, and one on 2025-03-03 is 0 ahead
 * and broadcasts at once.
 */
function BroadcastIt({
  meeting,
  today,
  onBroadcastThis,
}: {
  meeting: Meeting;
  today: string;
  onBroadcastThis: (meeting: WindowMeeting) => void;
}): ReactElement | null {
  const daysAhead = daysBetween(today, meeting.day);
  const words = 'Broadcast this meeting';
  // The visible words are the same for any meeting, so the label adds the title for people who use
  // a screen reader.
  const label = `${words}: ${isolated(meeting.title)}`;
  const broadcast = () => onBroadcastThis(meetingForTheBroadcast(meeting));
  if (daysAhead > BROADCAST_AT_MOST_DAYS_AHEAD) return null;
  if (daysAhead > 0) {
    return (
      <AskFirstButton
        ask={words}
        aria-label={label}
        size="live"
        question={notTodayQuestion(meeting, today)}
        yes="Broadcast it anyway"
        no="Leave it"
        onYes={broadcast}
      />
    );
  }
  return (
    <Button variant="primary" size="live" aria-label={label} onPress={broadcast}>
      {words}
    </Button>
  );
}

/**
 * Expects days such as 2025-03-28. Date.parse reads those as midnight UTC, so a change of the
 * clocks can't add or drop an hour: from 2025-03-28 to 2025-04-01 is 345,600,000 milliseconds,
 * which gives exactly 4.
 */
function daysBetween(from: string, to: string): number {
  return (Date.parse(to) - Date.parse(from)) / ONE_DAY_MILLISECONDS;
}

/**
 * Copies just the fields that the broadcast takes. Note the change of name: the meeting's
 * transcribes becomes transcribed.
 */
function meetingForTheBroadcast(meeting: Meeting): WindowMeeting {
  const { id, title, venue, day, time, transcribes } = meeting;
  return { id, title, venue, day, time, transcribed: transcribes };
}
