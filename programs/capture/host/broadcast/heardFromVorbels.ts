/** What vorbels has answered about the broadcast, and which of its answers still hold. */
import { QuietConnectionRule } from '../../onAir/quietConnectionRule.ts';
import { isForARunningMeeting, type VorbelsStreamAnswer } from '../../onAir/streamAnswer.ts';
import type { Clocks } from '../losses/clocks.ts';

export type StreamQuestion = { readonly askedAt: Clocks; readonly ticksMissedBefore: number };

type Written = {
  /** The question that still waits for its answer. */
  streamQuestion: StreamQuestion | null;
  lastStreamAnswer: { readonly answer: VorbelsStreamAnswer; readonly cameAt: Clocks } | null;
  ticksSinceLastStreamAnswer: number;
  /** The log has said that the last answer is older by the clocks than by the ticks. */
  lateTicksSaid: boolean;
  stillHasTheMeeting: boolean;
  /** Another device has paused the meeting. */
  isPausedElsewhere: boolean;
  /** Questions for the control row up to these numbers were asked before that moment. */
  rowQuestionsBeforeGoingLive: number;
  rowQuestionsBeforeThePauseEnded: number;
  /** The broadcast's start time is still to be learnt. Each pause that ends gives a new one. */
  startIsWanted: boolean;
  /** Until vorbels is asked again when it started the broadcast. */
  ticksUntilTheStartIsAskedAgain: number | null;
  readonly quietConnectionRule: QuietConnectionRule;
};

export type HeardFromVorbels = Readonly<Written>;

export function nothingHeardYet(): HeardFromVorbels {
  return {
    streamQuestion: null,
    lastStreamAnswer: null,
    ticksSinceLastStreamAnswer: 0,
    lateTicksSaid: false,
    stillHasTheMeeting: true,
    isPausedElsewhere: false,
    rowQuestionsBeforeGoingLive: 0,
    rowQuestionsBeforeThePauseEnded: 0,
    startIsWanted: true,
    ticksUntilTheStartIsAskedAgain: null,
    quietConnectionRule: new QuietConnectionRule(),
  };
}

export function countTheTickSinceTheAnswer(heard: Written): void {
  heard.ticksSinceLastStreamAnswer += 1;
}

export function keepTheStreamQuestion(heard: Written, question: StreamQuestion): void {
  heard.streamQuestion = question;
}

export function takeTheStreamQuestion(heard: Written): StreamQuestion | null {
  const question = heard.streamQuestion;
  heard.streamQuestion = null;
  return question;
}

export function hearOfTheStream(heard: Written, answer: VorbelsStreamAnswer, cameAt: Clocks): void {
  heard.lastStreamAnswer = { answer, cameAt };
  heard.ticksSinceLastStreamAnswer = 0;
  heard.lateTicksSaid = false;
  // This shows the end of a pause, but never whose meeting runs: only the control row says that.
  if (heard.isPausedElsewhere && isForARunningMeeting(answer)) heard.stillHasTheMeeting = true;
}

export function lateTicksAreSaid(heard: Written): void {
  heard.lateTicksSaid = true;
}

export function hearOfTheRow(
  heard: Written,
  { showsTheMeeting, isPausedElsewhere }: { showsTheMeeting: boolean; isPausedElsewhere: boolean },
): void {
  heard.stillHasTheMeeting = showsTheMeeting;
  heard.isPausedElsewhere = isPausedElsewhere;
  // The end of that pause will give the broadcast a new start, as that of this device's does.
  if (isPausedElsewhere) heard.startIsWanted = true;
}

/** The rule wants two checks in a row that find nothing arriving, with no gap between them. */
export function forgetTheAnswers(heard: Written): void {
  heard.lastStreamAnswer = null;
  heard.quietConnectionRule.forget();
}

/** The last answer, and the one still awaited, speak of the connection before. */
export function listenForANewConnection(heard: Written): void {
  forgetTheAnswers(heard);
  heard.streamQuestion = null;
}

export function listenWhileLive(heard: Written, rowQuestionsAsked: number): void {
  forgetTheAnswers(heard);
  heard.stillHasTheMeeting = true;
  heard.rowQuestionsBeforeGoingLive = rowQuestionsAsked;
}

/** On air comes back only on what vorbels says from now on. */
export function listenAfterThePause(heard: Written, rowQuestionsAsked: number): void {
  heard.lastStreamAnswer = null;
  heard.rowQuestionsBeforeThePauseEnded = rowQuestionsAsked;
  heard.startIsWanted = true;
}

export function hearOfTheStart(heard: Written): void {
  heard.startIsWanted = false;
}

/** Null when vorbels need not be asked again. */
export function askForTheStartAgainIn(heard: Written, ticks: number | null): void {
  heard.ticksUntilTheStartIsAskedAgain = ticks;
}

/** True when the start is to be asked for again now. */
export function countATickToTheNextAsking(heard: Written): boolean {
  if (heard.ticksUntilTheStartIsAskedAgain === null) return false;
  heard.ticksUntilTheStartIsAskedAgain -= 1;
  return heard.ticksUntilTheStartIsAskedAgain <= 0;
}
