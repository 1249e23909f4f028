/*
 * Offers the meetings before and after today inside a fold, so that one of them can be broadcast
 * after a question. The reading gives the meetings and today's date together, and these are split
 * into coming and earlier days, each drawn as a section with its own heading. The yes to a
 * question hands the meeting to `onBroadcast`; nothing is started here.
 */
import { type ReactElement, useId, useRef } from 'react';
import {
  AskFirstButton,
  CouldNotRead,
  Fold,
  isolated,
  Status,
  useReading,
} from '../../kit/index.ts';
import { readMeetingsWindow } from '../../vorbels/meetings/meetings.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';
import { dayInLondon } from '../../words/days.ts';
import { messageOf } from '../../vorbels/client/vorbelsError.ts';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import { TODAYS_MEETINGS_WORDS } from '../words/todaysMeetings.ts';
import { longDayWords, meetingWhen, notTodayQuestion, otherDays } from './meetingDays.ts';

const WORDS = TODAYS_MEETINGS_WORDS;

export type OtherDaysProps = {
  isDisabled: boolean;
  /**
   * Called after the yes, not when the button is first pressed.
   */
  onBroadcast: (meeting: WindowMeeting) => void;
};

/** Offers meetings of other days, as a meeting can be broadcast on another day than planned. */
export function OtherDays(props: OtherDaysProps): ReactElement {
  // This element stays while what is inside it changes, so it can hold the focus after another
  // try. The tabIndex of -1 lets code focus it without adding a stop for the Tab key.
  const area = useRef<HTMLDivElement>(null);
  return (
    <Fold line={WORDS.otherDays}>
      <div ref={area} tabIndex={-1}>
        <MeetingsOfOtherDays {...props} onTriedAgain={() => area.current?.focus()} />
      </div>
    </Fold>
  );
}

/** The meetings are read each time this is opened. */
function MeetingsOfOtherDays({
  onTriedAgain,
  ...offered
}: OtherDaysProps & { onTriedAgain: () => void }): ReactElement {
  const session = useVorbelsSession();
  // Today is worked out when the meetings have arrived, and by London's date, so the device's time
  // zone does not move a meeting to the wrong side.
  const { reading, readAgain } = useReading(async () => {
    const meetings = await readMeetingsWindow(session);
    return { meetings, today: dayInLondon(Date.now()) };
  });
  if (reading.read === 'loading') return <Status>{WORDS.readingOtherDays}</Status>;
  // The failure stays in view during another try, with its button pending.
  if (reading.read === 'failed') {
    return (
      <CouldNotRead
        message={messageOf(reading.failure)}
        onTryAgain={() => {
          readAgain();
          // The button goes once the meetings are there, and the focus would go with it.
          onTriedAgain();
        }}
        isPending={reading.isReading}
      />
    );
  }
  const { meetings, today } = reading.value;
  const { comingUp, earlier } = otherDays(meetings, today);
  // Today's meetings are in neither list, so a window that holds nothing else also ends here.
  if (comingUp.length + earlier.length === 0) return <p>{WORDS.noOtherDays}</p>;
  return (
    <div className="stack">
      <Days heading={WORDS.comingUp} meetings={comingUp} today={today} {...offered} />
      <Days heading={WORDS.earlier} meetings={earlier} today={today} {...offered} />
    </div>
  );
}

/**
 * `today` goes down to the question, which words a past day and a coming day differently.
 */
type DaysProps = OtherDaysProps & {
  heading: string;
  meetings: readonly WindowMeeting[];
  today: string;
};

function Days(props: DaysProps): ReactElement | null {
  const { heading, meetings, today, isDisabled, onBroadcast } = props;
  // Ties the list to its heading for screen readers. Being a hook, it must run before the early
  // return below.
  const id = useId();
  // With meetings on one side of today only, the other heading is left out.
  if (meetings.length === 0) return null;
  return (
    <section>
      <h3 id={id}>{heading}</h3>
      <ul className="rows" aria-labelledby={id}>
        {meetings.map((meeting) => {
          // Used in the visible line and in the button's label, where it tells apart meetings that
          // have the same title.
          const day = longDayWords(meeting.day);
          return (
            <li key={meeting.id} className="other-day">
              <div>
                <p className="other-day__title">{meeting.title}</p>
                <p className="small">{`${day} · ${meetingWhen(meeting)}`}</p>
              </div>
              <AskFirstButton
                ask={WORDS.broadcast}
                aria-label={`${WORDS.broadcast}: ${isolated(meeting.title)}, ${day}, ${meeting.time}`}
                question={notTodayQuestion(meeting, today)}
                yes={WORDS.broadcastAnyway}
                no={WORDS.leaveIt}
                isDisabled={isDisabled}
                onYes={() => onBroadcast(meeting)}
              />
            </li>
          );
        })}
      </ul>
    </section>
  );
}
