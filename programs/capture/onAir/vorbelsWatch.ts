/**
 * Puts two public questions about a council to vorbels, again and again while a broadcast is under
 * way, and hands each answer over. It judges nothing, logs nothing and never fails: whatever goes
 * wrong with a question is an answer of null. Each broadcast has a watch of its own, so that no
 * answer reaches a broadcast that did not ask.
 */
import { Agent as HttpAgent } from 'node:http';
import { Agent as HttpsAgent } from 'node:https';
import type { LookupFunction } from 'node:net';
import { holdConnections } from './connectionsHeld.ts';
import { realTimers, type Timers } from '../../../tools/timers.ts';
import type { ControlRow } from '../../../protocol/controlRow.ts';
import { parseControlRow, type RawAnswer } from '../../shared/servers/vorbelsAnswers.ts';
import type { WaysToAHost } from '../../shared/ways/proxyAnswer.ts';
import { throughTheWays, waysTo } from '../../shared/ways/waysHeld.ts';
import { oneLookupAtATime } from './oneLookupAtATime.ts';
import { parseStreamAnswer, type VorbelsStreamAnswer } from './streamAnswer.ts';
import { askVorbels } from './vorbelsQuestion.ts';

export type VorbelsWatch = {
  /** Asks at once, and again a while after each answer. Ends the watch of the stream. */
  watchTheControlRow(): void;
  /** Asks at once, and again a while after each answer. Ends the watch of the control row. */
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
  onControlRow(row: ControlRow | null, questionNumber: number): void;
  onAnswerAboutTheStart(row: ControlRow | null): void;
};

/** All but the first two are limits. */
export type WatchTimings = {
  /** Both counted from the end of the answer before, so that no two questions pile up. */
  streamAskedEveryMilliseconds: number;
  controlAskedEveryMilliseconds: number;
  /** Any one wait: for the connection, and for each next piece of the answer. */
  timeoutMilliseconds: number;
  headersWithinMilliseconds: number;
  answerBodyWithinMilliseconds: number;
  startQuestionBodyWithinMilliseconds: number;
};

export type VorbelsWatchParts = {
  timings?: WatchTimings;
  lookUp?: LookupFunction;
  ways?: (host: string, port: number) => WaysToAHost;
  timers?: Timers;
};

export const THE_WATCHS_OWN_TIMINGS: WatchTimings = {
  streamAskedEveryMilliseconds: 3000,
  controlAskedEveryMilliseconds: 2000,
  timeoutMilliseconds: 3000,
  headersWithinMilliseconds: 6000,
  answerBodyWithinMilliseconds: 6000,
  // Long, as this question holds up no other, and without its answer the start's time would be
  // lost.
  startQuestionBodyWithinMilliseconds: 60_000,
};

type Kind = 'stream' | 'row' | 'start';

type Question = {
  readonly route: string;
  readonly bodyWithinMilliseconds: number;
  handOver(answer: RawAnswer, number: number): void;
  /** At most one question of a kind is in hand. Whoever asks meanwhile waits for its answer too. */
  isInHand: boolean;
  afterwards: (() => void)[];
  asked: number;
};

/** `vorbelsAddress` has no "/" at its end. */
export function createVorbelsWatch(
  vorbelsAddress: string,
  council: string,
  listener: VorbelsWatchListener,
  parts: VorbelsWatchParts = {},
): VorbelsWatch {
  const { timings = THE_WATCHS_OWN_TIMINGS, lookUp, ways = waysTo, timers = realTimers } = parts;
  let isShutDown = false;
  let repeat: { isOver: boolean; cancel?: () => void } | null = null;

  const lookup = oneLookupAtATime(lookUp);
  const http = new HttpAgent({ keepAlive: true });
  const connections = holdConnections();
  const https = throughTheWays(new HttpsAgent({ keepAlive: true }), ways, {
    lookup,
    connectionMade: connections.add,
    timers,
  });

  const notAskedYet = { isInHand: false, afterwards: [], asked: 0 };
  const questions: Record<Kind, Question> = {
    stream: {
      ...notAskedYet,
      route: '/info/stream/',
      bodyWithinMilliseconds: timings.answerBodyWithinMilliseconds,
      handOver: (answer) => listener.onStreamAnswer(parseStreamAnswer(answer)),
    },
    row: {
      ...notAskedYet,
      route: '/info/ctrl/',
      bodyWithinMilliseconds: timings.answerBodyWithinMilliseconds,
      handOver: (answer, number) => listener.onControlRow(parseControlRow(answer), number),
    },
    start: {
      ...notAskedYet,
      route: '/info/ctrl/',
      bodyWithinMilliseconds: timings.startQuestionBodyWithinMilliseconds,
      handOver: (answer) => listener.onAnswerAboutTheStart(parseControlRow(answer)),
    },
  };

  async function ask(kind: Kind, afterwards: () => void = () => {}): Promise<void> {
    if (isShutDown) return;
    const question = questions[kind];
    question.afterwards = [...question.afterwards, afterwards];
    if (question.isInHand) return;
    question.isInHand = true;
    question.asked += 1;
    const number = question.asked;
    if (kind === 'stream') listener.onStreamAsked();
    const answer = await askVorbels(vorbelsAddress + question.route + council, {
      http,
      https,
      lookup,
      idleMilliseconds: timings.timeoutMilliseconds,
      headersWithinMilliseconds: timings.headersWithinMilliseconds,
      bodyWithinMilliseconds: question.bodyWithinMilliseconds,
      timers,
    });
    question.isInHand = false;
    if (isShutDown) return;
    const waiting = question.afterwards;
    question.afterwards = [];
    question.handOver(answer, number);
    for (const then of waiting) then();
  }

  function watch(kind: Kind, everyMilliseconds: number): void {
    stopWatching();
    const ours: typeof repeat = { isOver: false };
    repeat = ours;
    const turn = (): void =>
      void ask(kind, () => {
        if (!ours.isOver) ours.cancel = timers.after(everyMilliseconds, turn);
      });
    turn();
  }

  function stopWatching(): void {
    if (!repeat) return;
    repeat.isOver = true;
    repeat.cancel?.();
  }

  return {
    watchTheControlRow: () => watch('row', timings.controlAskedEveryMilliseconds),
    watchTheStream: () => watch('stream', timings.streamAskedEveryMilliseconds),
    askForTheControlRowOnce: () => void ask('row'),
    askWhenTheBroadcastStarted: () => void ask('start'),
    stopWatching,
    shutDown() {
      isShutDown = true;
      stopWatching();
      http.destroy();
      https.destroy();
      connections.closeAll();
    },
    rowQuestionsAsked: () => questions.row.asked,
  };
}
