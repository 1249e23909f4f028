/*
 * Shows one recording: when it was made, its length, what became of it, and the decisions that a
 * person can take about it. The row holds two pieces of state, the last problem and the release
 * that still waits for the next try, and `Answers` sets both through callbacks. Which recording is
 * having its meeting chosen is held by the parent and arrives as `choosingFor`. The decisions go
 * out through the `on…` props, and a false answer from one of those that promise a boolean ends as
 * a message in the row or in the meeting chooser. Links to the meeting's tabs follow where they
 * apply.
 */
import { type ReactElement, useState } from 'react';
import type { MeetingChosen, Recording } from '../../../protocol/finishProtocol.ts';
import type { DeviceKind } from '../../capture/deviceKind.ts';
import { type MeetingTab, MEETING_TABS_IN_WORDS } from '../../vorbels/meetings/meetingTabs.ts';
import { AskFirstButton, Button, FormMessage, useAction } from '../../kit/index.ts';
import {
  isItsMeetingMissing,
  isForAPersonToDecide,
} from '../controller/recordings/afterRecordings.ts';
import {
  lengthLine,
  MESSAGE_LENGTH_NOT_KNOWN,
  MESSAGE_NOT_NOTED,
  MESSAGE_SENT_AT_THE_NEXT_TRY,
  MESSAGE_WHEN_RECORDED_NOT_KNOWN,
  recordedOnLine,
  RECORDINGS_WORDS as WORDS,
  sendAnywayQuestion,
  silenceFilledLine,
  takeOffQuestion,
  thisCouncilsQuestion,
  unknownCouncilLine,
} from '../words/recordingsList.ts';
import { recordingFateSentence, sentSoFarLine } from '../words/sending.ts';
import { ChooseRecordingsMeeting } from './ChooseRecordingsMeeting.tsx';

/**
 * The buttons under a recording follow this order. `as const` keeps the exact tab names, so they
 * can index the words and be passed to `onOpenMeeting`.
 */
const AFTER_THE_MEETING_TABS = ['edit', 'publishing', 'transcript'] as const;

export type RecordingRowProps = RecordingAnswers & {
  recording: Recording;
  /** The meeting's name, or words that none is chosen yet. */
  meeting: string;
  /** The recording whose meeting is being chosen. */
  choosingFor: string | null;
  /** The council that the person is signed in to. */
  council: string;
  deviceKind: DeviceKind;
  /** True if it is known who is signed in, and so who decides. */
  canAnswer: boolean;
  onCheckSession: () => void;
  /**
   * Null if meetings can't be opened from here, and the row then shows no tab buttons.
   */
  onOpenMeeting: ((meetingId: number, tab: MeetingTab) => void) | null;
};

/** Each call gives whether this device accepted the decision. */
export type RecordingAnswers = {
  /**
   * Gives no answer, unlike the others. The chooser appears once `choosingFor` comes back as this
   * recording's id.
   */
  onChooseItsMeeting: (recording: string) => void;
  onSendItAnyway: (recording: string) => Promise<boolean>;
  onTakeItOff: (recording: string) => Promise<boolean>;
  /**
   * `release` is true if the officer agreed to send to a meeting that already has a recording.
   */
  onItsMeetingIs: (recording: string, meeting: MeetingChosen, release: boolean) => Promise<boolean>;
  onItsThisCouncils: (recording: string) => Promise<boolean>;
};

export function RecordingRow(props: RecordingRowProps): ReactElement {
  const { recording, council, canAnswer } = props;
  const [problem, setProblem] = useState<string | null>(null);
  /**
   * The state of sending when the recording was released. While it is the same, the recording waits
   * for the next try.
   */
  const [releasedWhile, setReleasedWhile] = useState<string | null>(null);
  // With nothing released this is false, as null never equals a state. If it was released while
  // 'held', it stays true until `sending` is something else.
  const isReleased = releasedWhile === recording.sending;
  // Clears a release that has been overtaken. Without this, a recording that went from 'held' to
  // 'going' and back to 'held' would count as released again, and its question would stay hidden.
  // Setting state during the render is sound here because the condition is false once the value is
  // null, so it can't loop.
  if (releasedWhile !== null && !isReleased) setReleasedWhile(null);
  const isChoosing = props.choosingFor === recording.id;

  return (
    <li className="recording">
      <div>
        <h4>
          {recording.beganAt > 0
            ? recordedOnLine(recording.beganAt)
            : MESSAGE_WHEN_RECORDED_NOT_KNOWN}
        </h4>
        <p className="small">
          {recording.lengthSeconds === null
            ? MESSAGE_LENGTH_NOT_KNOWN
            : lengthLine(recording.lengthSeconds)}
        </p>
      </div>
      <div className="recording__fate">
        {recording.made === 'recordedWithoutOndraval' && <p>{WORDS.madeWithoutOndraval}</p>}
        {recording.made === 'imported' && <p>{WORDS.sentByHand}</p>}
        {recording.council !== council && <p>{unknownCouncilLine(recording.council)}</p>}
        <p>
          {isReleased
            ? MESSAGE_SENT_AT_THE_NEXT_TRY
            : recordingFateSentence(recording, council, props.deviceKind)}
        </p>
        <HowFar recording={recording} />
        <FormMessage message={problem} />
        {canAnswer && (
          <Answers
            {...props}
            isReleased={isReleased}
            isChoosing={isChoosing}
            onReleased={() => setReleasedWhile(recording.sending)}
            onProblem={setProblem}
          />
        )}
        <MeetingsTabs {...props} />
      </div>
    </li>
  );
}

/**
 * Gives at most one line. While the recording is 'going' it tells how much was sent, if there are
 * words for that. Once it is 'sent' it tells how many seconds were filled with silence, and 0 or
 * null seconds give nothing.
 */
function HowFar({ recording }: { recording: Recording }): ReactElement | null {
  const { sending, sentBytes, totalBytes, silenceFilledSeconds } = recording;
  const sentSoFar = sending === 'going' ? sentSoFarLine(sentBytes, totalBytes) : null;
  if (sentSoFar) return <p className="small">{sentSoFar}</p>;
  if (sending !== 'sent' || !silenceFilledSeconds) return null;
  return <p className="small">{silenceFilledLine(silenceFilledSeconds)}</p>;
}

type AnswersProps = RecordingRowProps & {
  isReleased: boolean;
  isChoosing: boolean;
  onReleased: () => void;
  onProblem: (problem: string | null) => void;
};

/**
 * Offers the decisions that fit the recording's state. The meeting chooser replaces the buttons
 * while it is open. All the buttons share one `useAction`, so one decision is handled at a time.
 */
function Answers(props: AnswersProps): ReactElement | null {
  const { recording, meeting, council, isReleased, isChoosing, onProblem } = props;
  const { id } = recording;
  const { running, run } = useAction();
  const isOfThisCouncil = recording.council === council;
  // A recording of another council isn't asked about its meeting here. The question of whose it is
  // comes first, and its button is shown instead.
  const mustChoose = isOfThisCouncil && isItsMeetingMissing(recording);

  // Runs one decision under a name. The old problem is cleared first, `then` runs only if the
  // device accepted the decision, and a refusal shows a message instead.
  const answer = (name: string, tell: () => Promise<boolean>, then?: () => void) =>
    run(async () => {
      onProblem(null);
      if (await tell()) then?.();
      else onProblem(MESSAGE_NOT_NOTED);
    }, name);
  // With 'send' running, the send button is pending and not disabled, while the 'council' and
  // 'takeOff' buttons are disabled and not pending.
  const whileRunning = (name: string) => ({
    isPending: running === name,
    isDisabled: running !== null && running !== name,
  });

  // This comes before the test below, so an open chooser is shown even if `isForAPersonToDecide`
  // would be false.
  if (mustChoose && isChoosing) {
    return (
      <ChooseRecordingsMeeting
        recording={recording}
        onChosen={(chosen, release) => props.onItsMeetingIs(id, chosen, release)}
        onCheckSession={props.onCheckSession}
      />
    );
  }
  // After a release the row says that the recording goes at the next try, so the buttons are left
  // out until its state changes.
  if (isReleased || !isForAPersonToDecide(recording, council)) return null;
  return (
    <div className="buttons">
      {!isOfThisCouncil && (
        <AskFirstButton
          ask={WORDS.itsThisCouncils}
          question={thisCouncilsQuestion(recording.council, council)}
          yes={WORDS.itsThisCouncils}
          no={WORDS.leaveIt}
          onYes={() => answer('council', () => props.onItsThisCouncils(id))}
          {...whileRunning('council')}
        />
      )}
      {isOfThisCouncil && recording.sending === 'held' && (
        <AskFirstButton
          ask={WORDS.sendItAnyway}
          aria-label={`${WORDS.sendItAnyway}: ${meeting}`}
          question={sendAnywayQuestion(meeting)}
          yes={WORDS.sendIt}
          no={WORDS.doNotSendIt}
          onYes={() => answer('send', () => props.onSendItAnyway(id), props.onReleased)}
          {...whileRunning('send')}
        />
      )}
      {mustChoose && (
        <Button isDisabled={running !== null} onPress={() => props.onChooseItsMeeting(id)}>
          {WORDS.chooseItsMeeting}
        </Button>
      )}
      <AskFirstButton
        ask={WORDS.takeItOff}
        aria-label={`${WORDS.takeItOff}: ${meeting}`}
        question={takeOffQuestion(recording, meeting, Date.now())}
        yes={WORDS.takeItOffYes}
        no={WORDS.keepItOn}
        onYes={() => answer('takeOff', () => props.onTakeItOff(id))}
        {...whileRunning('takeOff')}
      />
    </div>
  );
}

/**
 * Opens the recording's meeting at one of its tabs.
 */
function MeetingsTabs(props: RecordingRowProps): ReactElement | null {
  const { recording, meeting, council, onOpenMeeting } = props;
  const { meetingId } = recording;
  // A meeting's id counts within its own council, so a recording of another council gets no
  // buttons: its id could name a different meeting here. An id of 0 or less means that no meeting
  // is chosen.
  if (!onOpenMeeting || recording.council !== council || meetingId <= 0) return null;
  return (
    <div className="buttons recording__tabs">
      {AFTER_THE_MEETING_TABS.map((tab) => (
        <Button
          key={tab}
          variant="quiet"
          aria-label={`${MEETING_TABS_IN_WORDS[tab]}: ${meeting}`}
          onPress={() => onOpenMeeting(meetingId, tab)}
        >
          {MEETING_TABS_IN_WORDS[tab]}
        </Button>
      ))}
    </div>
  );
}
