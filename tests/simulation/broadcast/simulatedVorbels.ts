/** A simulated vorbels: its two public answers, and how well it gives them. */
import {
  STATE_INTERRUPTED,
  STATE_LIVE,
  type VorbelsStreamAnswer,
} from '../../../programs/capture/onAir/streamAnswer.ts';
import {
  THE_WATCHS_OWN_TIMINGS,
  type VorbelsWatch,
  type VorbelsWatchListener,
} from '../../../programs/capture/onAir/vorbelsWatch.ts';
import type { ControlRow } from '../../../protocol/controlRow.ts';
import type { Random } from '../../../testing/random.ts';
import type { SimulatedTime } from './simulatedTime.ts';
import type { SimulatedWowza } from './simulatedWowza.ts';

/**
 * The caller steers this by assigning to answers and meeting, which are read afresh whenever a
 * question needs them.
 */
export type SimulatedVorbels = {
  /**
   * Delay and loss are drawn when a question is asked, so a change here leaves the questions
   * already in hand as they were.
   */
  answers: 'well' | 'slowly' | 'not';
  meeting: { id: number; action: 'idle' | 'streaming' | 'paused'; startedAtMs: number };
  /** When the last answer was asked for, and came, that says that listeners hear the meeting. */
  lastSaidOnAir(): { readonly askedAt: number; readonly cameAt: number };
  watchFor(process: { isAlive: boolean }, listener: VorbelsWatchListener): VorbelsWatch;
};

/** vorbels looks at Wowza now and then, and shows what it saw last. */
const CHECKED_EVERY_MILLISECONDS = 5000;

export function createSimulatedVorbels(
  time: SimulatedTime,
  random: Random,
  wowza: SimulatedWowza,
): SimulatedVorbels {
  // Until a first answer says on air, both lie infinitely long ago. The record is shared by all
  // watches made here, so it outlives a process.
  let lastSaidOnAir = { askedAt: -Infinity, cameAt: -Infinity };

  // Only a streaming meeting depends on the sound: without it the answer is interrupted. Even with
  // sound, the push is said to be unconnected one time in fifty.
  function streamAnswer(): VorbelsStreamAnswer {
    const arrives = wowza.soundArrives();
    const { action } = vorbels.meeting;
    const whileStreaming = arrives ? STATE_LIVE : STATE_INTERRUPTED;
    // checkedAt changes only every five seconds of simulated time: at 12,300 ms it is "2", and so
    // it stays until 15,000 ms makes it "3".
    return {
      state: action === 'streaming' ? whileStreaming : action === 'paused' ? 'paused' : 'offline',
      checkedAt: String(Math.floor(time.now() / CHECKED_EVERY_MILLISECONDS)),
      bytesInRate: arrives ? 8000 : 0,
      pushConnected: arrives && !random.chance(0.02),
    };
  }

  function row(): ControlRow {
    const { id, action, startedAtMs } = vorbels.meeting;
    return { action, meetingId: id, lastMeetingId: null, public: true, startedAtMs };
  }

  const vorbels: SimulatedVorbels = {
    answers: 'well',
    meeting: { id: 0, action: 'idle', startedAtMs: 0 },
    lastSaidOnAir: () => lastSaidOnAir,

    watchFor(process, listener) {
      const { streamAskedEveryMilliseconds, controlAskedEveryMilliseconds } =
        THE_WATCHS_OWN_TIMINGS;
      let isShutDown = false;
      let watched: 'stream' | 'row' | null = null;
      let cancelTheNext: (() => void) | null = null;
      let rowsAsked = 0;
      const inHand = { stream: false, row: false, start: false };

      // Looks at one moment and hands over at a later one, so an answer can be out of date when it
      // comes. With 'well', a look at 15 ms handed over at 300 ms is 285 ms old.
      function ask<Answer>(
        kind: keyof typeof inHand,
        look: () => Answer,
        handOver: (answer: Answer | null) => void,
      ): void {
        // One question of a kind at a time: a second is dropped along with its handOver, and the
        // first one's handOver still runs.
        if (isShutDown || inHand[kind]) return;
        inHand[kind] = true;
        const howLong = { well: [20, 400], slowly: [1000, 11_000], not: [6000, 6000] } as const;
        const [least, most] = howLong[vorbels.answers];
        const isLost = vorbels.answers === 'not' || random.chance(0.03);
        // The look falls within the least delay, so it is never later than the answer. If both are
        // due at the same moment, the look runs first, as it was registered first.
        const seenAfter = random.between(0, least);
        let seen: Answer | null = null;
        time.after(seenAfter, () => void (seen = look()));
        time.after(random.between(least, most), () => {
          // Freed before the answer is handed over, or a listener that asks again at once would be
          // turned away.
          inHand[kind] = false;
          if (!isShutDown && process.isAlive) handOver(isLost ? null : seen);
        });
      }

      // Keeps the asking going only while this kind is still watched. A row asked for once during
      // a stream watch therefore does not repeat.
      function askAgainAfter(kind: typeof watched, milliseconds: number, again: () => void): void {
        if (watched !== kind) return;
        cancelTheNext?.();
        cancelTheNext = time.after(milliseconds, () => {
          if (process.isAlive && watched === kind) again();
        });
      }

      function askForTheStream(): void {
        const askedAt = time.now();
        // Repeats the test that ask makes, so that the listener hears only of questions that
        // really go out.
        if (!isShutDown && !inHand.stream) listener.onStreamAsked();
        ask('stream', streamAnswer, (answer) => {
          const saysOnAir =
            answer?.state === STATE_LIVE && answer.bytesInRate !== 0 && answer.pushConnected;
          if (saysOnAir) lastSaidOnAir = { askedAt, cameAt: time.now() };
          listener.onStreamAnswer(answer);
          askAgainAfter('stream', streamAskedEveryMilliseconds, askForTheStream);
        });
      }

      function askForTheRow(): void {
        // The number belongs to the question, not to the answer: it is fixed here and handed back
        // with the row.
        if (!isShutDown && !inHand.row) rowsAsked += 1;
        const number = rowsAsked;
        ask('row', row, (answer) => {
          listener.onControlRow(answer, number);
          askAgainAfter('row', controlAskedEveryMilliseconds, askForTheRow);
        });
      }

      // The kind is set before the asking begins. If a question of that kind is still in hand,
      // begin asks nothing, and the answer to the earlier one carries the watch on.
      function watch(kind: 'stream' | 'row', begin: () => void): void {
        stopWatching();
        watched = kind;
        begin();
      }

      // Cancels the next question only. One in hand is still answered to the listener, unless
      // shutDown was called.
      function stopWatching(): void {
        watched = null;
        cancelTheNext?.();
      }

      return {
        watchTheControlRow: () => watch('row', askForTheRow),
        watchTheStream: () => watch('stream', askForTheStream),
        askForTheControlRowOnce: askForTheRow,
        // A kind of its own, so this question can be in hand beside one for the control row.
        askWhenTheBroadcastStarted: () =>
          ask('start', row, (answer) => listener.onAnswerAboutTheStart(answer)),
        stopWatching,
        shutDown() {
          isShutDown = true;
          stopWatching();
        },
        rowQuestionsAsked: () => rowsAsked,
      };
    },
  };
  return vorbels;
}
