/*
 * Lets the officer pick the council meeting that a recording belongs to. The meetings are read
 * with the session, and the body shows one thing at a time: loading, a failed reading, no
 * meetings, a question, or the list. A meeting without a recording is passed to `onChosen` at once
 * with `release` false. One that already has a recording first opens the question, and a yes there
 * passes `release` true. A refused choice leaves the view as it was and adds a message under it.
 */
import { type ReactElement, useEffect, useEffectEvent, useState } from 'react';
import type { MeetingChosen, Recording } from '../../../protocol/finishProtocol.ts';
import {
  Button,
  CouldNotRead,
  FormMessage,
  Question,
  Status,
  useAction,
  useReading,
} from '../../kit/index.ts';
import { dayInLondon } from '../../words/days.ts';
import { type Meeting, readAllMeetings } from '../../vorbels/meetings/meetings.ts';
import { isSessionLost } from '../../vorbels/client/vorbelsError.ts';
import {
  meetingAndItsDay,
  MESSAGE_MEETING_NOT_KEPT,
  MESSAGE_WHICH_MEETING_FILE,
  RECORDINGS_WORDS as WORDS,
  sendAnywayQuestion,
  thisMeetingLabel,
  whichMeetingQuestion,
} from '../words/recordingsList.ts';
import { sortForChoosing } from './recordingGroups.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';

export type ChooseRecordingsMeetingProps = {
  recording: Recording;
  /** `release` is true if this recording is to replace the one that the meeting has. */
  onChosen: (meeting: MeetingChosen, release: boolean) => Promise<boolean>;
  onCheckSession: () => void;
};

export function ChooseRecordingsMeeting(props: ChooseRecordingsMeetingProps): ReactElement {
  const { recording, onChosen } = props;
  const { beganAt, made } = recording;
  const session = useVorbelsSession();
  const { reading, readAgain } = useReading(() => readAllMeetings(session));
  const [askingAbout, setAskingAbout] = useState<Meeting | null>(null);
  const [problem, setProblem] = useState<string | null>(null);
  const { running, run } = useAction();
  // While a choice is being noted, the list's buttons and the question's second button are
  // disabled, so a second choice can't overtake the first.
  const isNoting = running !== null;

  const isSessionOver = reading.read === 'failed' && isSessionLost(reading.failure);
  // The effect event calls the newest `onCheckSession` without making it a dependency. The effect
  // therefore runs when `isSessionOver` changes, not each time the parent passes a new function.
  const checkSession = useEffectEvent(props.onCheckSession);
  useEffect(() => {
    if (isSessionOver) checkSession();
  }, [isSessionOver]);

  const note = ({ id, title }: Meeting, release: boolean) =>
    run(async () => {
      setProblem(null);
      const isKept = await onChosen({ meetingId: id, meetingTitle: title }, release);
      // A false answer leaves `askingAbout` as it is, so an open question stays and the officer
      // can press again.
      if (isKept) setAskingAbout(null);
      else setProblem(MESSAGE_MEETING_NOT_KEPT);
    });

  function meetings(): ReactElement {
    if (reading.read === 'loading') return <Status>…</Status>;
    if (reading.read === 'failed') {
      return (
        <CouldNotRead
          message={WORDS.meetingsNotRead}
          onTryAgain={readAgain}
          isPending={reading.isReading}
        />
      );
    }
    if (reading.value.length === 0) {
      return (
        <p>{made === 'imported' ? WORDS.noMeetingsForTheFile : WORDS.noMeetingsForTheRecording}</p>
      );
    }
    // The question takes the place of the list, so this test must come before the list is drawn.
    // Setting `askingAbout` back to null brings the list back.
    if (askingAbout) {
      return (
        <Question asks={sendAnywayQuestion(askingAbout.title)}>
          <Button variant="primary" isPending={isNoting} onPress={() => note(askingAbout, true)}>
            {WORDS.sendIt}
          </Button>
          <Button isDisabled={isNoting} onPress={() => setAskingAbout(null)}>
            {WORDS.doNotSendIt}
          </Button>
        </Question>
      );
    }
    // A start of 0 or less counts as not known. The sort then gets null for the day, so no meeting
    // is put first for its date.
    return (
      <ul className="rows recording__meetings">
        {sortForChoosing(reading.value, beganAt > 0 ? dayInLondon(beganAt) : null).map(
          (meeting) => (
            <li key={meeting.id} className="chosen">
              <span>{meetingAndItsDay(meeting)}</span>
              <Button
                aria-label={thisMeetingLabel(meeting)}
                isDisabled={isNoting}
                onPress={() =>
                  meeting.hasRecording ? setAskingAbout(meeting) : note(meeting, false)
                }
              >
                {WORDS.thisMeeting}
              </Button>
            </li>
          ),
        )}
      </ul>
    );
  }

  return (
    <div className="recording__choice">
      <h4>
        {made === 'imported' || beganAt <= 0
          ? MESSAGE_WHICH_MEETING_FILE
          : whichMeetingQuestion(beganAt)}
      </h4>
      {meetings()}
      <FormMessage message={problem} />
    </div>
  );
}
