/**
 * Puts two public questions about a council to vorbels, again and again while a broadcast is under
 * way, and hands each answer over. It judges nothing, logs nothing and never fails: whatever goes
 * wrong with a question is an answer of null. Each broadcast has a watch of its own, so that no
 * answer reaches a broadcast that did not ask.
 */
import type { VorbelsControlRow, VorbelsStreamAnswer } from './vorbelsAnswers.ts';

export type VorbelsWatch = {
  /** At once, and then again a while after each answer. Ends the watch of the stream. */
  watchTheControlRow(): void;
  /** At once, and then again a while after each answer. Ends the watch of the control row. */
  watchTheStream(): void;
  askForTheControlRowOnce(): void;
  askWhenTheBroadcastStarted(): void;
  /** A question already in hand still gets its answer handed over. */
  stopWatching(): void;
  /** Final: nothing is asked or handed over after it. */
  shutDown(): void;
  /** An ask that joined a question in hand is not counted. */
  rowQuestionsAsked(): number;
};

export type VorbelsWatchListener = {
  /** Just before a stream question goes out. */
  onStreamAsked(): void;
  onStreamAnswer(answer: VorbelsStreamAnswer | null): void;
  /** Questions are numbered from 1, as `rowQuestionsAsked` counts them. */
  onControlRow(row: VorbelsControlRow | null, questionNumber: number): void;
  onAnswerAboutTheStart(row: VorbelsControlRow | null): void;
};
