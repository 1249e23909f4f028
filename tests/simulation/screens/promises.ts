/** What always holds, whatever happens: checked on each call that goes out, and on each state shown. */
import type { AnotherSystemBroadcast } from '../../../screens/broadcast/anotherSystem/anotherSystemBroadcast.ts';
import type { StoppedSummaryFacts } from '../../../screens/broadcast/controller/controllerState.ts';
import { MESSAGE_STOPPED_UNASKED } from '../../../screens/broadcast/words/capture.ts';
import { isLiveFor, isStreamingOrPaused } from '../../../protocol/controlRow.ts';
import { whichScreen } from '../../../screens/broadcast/page/whichScreen.ts';
import type { TeamsBroadcast } from '../../../screens/teams/broadcast/teamsBroadcast.ts';
import { COUNCIL, type BroadcastBench } from '../../../testing/benches/broadcastBench.ts';

export type Promises = {
  /** Gives what to call once it is done, and once the page has the answer. */
  asked(name: string, given: unknown[]): { noteDone(): void; noteAnswered(): void };
  /** The controller's Stop was called. */
  stopPressed(press: () => void): Promise<void>;
  /** The officer said that the meeting was still going on. */
  questionAnswered(): void;
  startedElsewhere(meetingId: number | null): void;
  /** What the last controller had under way may still be done beside the next. */
  signedInAgain(): void;
  /** The capture obeyed a Stop, however long ago that was pressed. */
  captureSaysThatItStopped(say: () => void): void;
  look(): void;
};

const SECOND = 1000;
/** Several calls in a row, none of them answered. */
const A_STEP_TAKES_AT_MOST = 180 * SECOND;
/** What the page knows of vorbels may be as old as an answer on its way. */
const AN_ANSWER_TAKES_AT_MOST = 20 * SECOND;
/** Read every few seconds, and at times in vain. */
const A_BROADCAST_IS_SEEN_WITHIN = 60 * SECOND;
/** During these steps a Stop has nothing to end, or the sound has ended already. */
const STEPS_THAT_A_STOP_LEAVES_ALONE = [
  'preparing',
  'cancelling',
  'handingOver',
  'endingLost',
  'startingAgain',
  'stoppingElsewhere',
  'stopping',
];

export function createPromises(
  bench: BroadcastBench,
  otherSystem: () => AnotherSystemBroadcast,
  colleague: () => TeamsBroadcast,
  now: () => number,
  broken: (promise: string) => void,
): Promises {
  const stoppedHere = new Set<unknown>();
  let stopsAsked = 0;
  let started = { meetingId: null as unknown, stops: 0 };
  let signedInAgainAt = -A_STEP_TAKES_AT_MOST;
  let answered: string | null = null;
  let busySince = 0;
  let startedElsewhereAt = -AN_ANSWER_TAKES_AT_MOST;
  let stopAskedAt = 0;
  let seen: StoppedSummaryFacts | null = null;

  /** For each person, since when their page could show what is on air and doesn't. */
  const unseenSince = new Map<string, number>();

  /** Whoever broadcasts, both people must see it, and its Stop. */
  function checkWhatIsSeen(): void {
    const { row, controller } = bench;
    const officers = controller.state();
    const tab = colleague().state();
    const screen = whichScreen(officers, otherSystem().state(), COUNCIL);
    const isShown = {
      officer:
        !['chooseMeeting', 'prepared', 'preparedElsewhere'].includes(screen) ||
        officers.busy !== null ||
        otherSystem().state().busy !== null ||
        // Here this device may still join in, or cancel.
        (screen === 'prepared' && isLiveFor(row, officers.capture.meetingId)) ||
        (screen === 'chooseMeeting' && officers.row !== null && isStreamingOrPaused(officers.row)),
      colleague:
        tab.phase === 'stopped' ||
        tab.busy !== null ||
        (tab.phase === 'live' && isLiveFor(row, tab.meetingId) && tab.onAir !== 'noLongerLive'),
    };
    for (const [who, isSo] of Object.entries(isShown)) {
      const since = unseenSince.get(who);
      if (isSo || !isStreamingOrPaused(row)) unseenSince.delete(who);
      else if (since === undefined) unseenSince.set(who, now());
      else if (now() - since > A_BROADCAST_IS_SEEN_WITHIN) {
        unseenSince.delete(who);
        broken(`the ${who} can see and stop what the council has on air (${screen})`);
      }
    }
  }

  const isSaidToBeUnasked = () => bench.controller.state().problem === MESSAGE_STOPPED_UNASKED;

  function checkTheFacts(facts: StoppedSummaryFacts, before: StoppedSummaryFacts | null): void {
    const isNew = (name: 'stopTaken' | 'playerFinished' | 'recordingSaved') =>
      facts[name] === 'confirmed' && before?.[name] !== 'confirmed';
    if (now() - startedElsewhereAt > AN_ANSWER_TAKES_AT_MOST) {
      // A Stop that reaches vorbels late leaves alone what somebody else began or resumed after it.
      const isLeftAlone = startedElsewhereAt > stopAskedAt;
      if (isNew('stopTaken') && isLiveFor(bench.row, facts.meetingId) && !isLeftAlone) {
        broken('a stop is confirmed once the meeting is off air');
      }
      if (isNew('playerFinished') && isStreamingOrPaused(bench.row)) {
        broken('a player is finished once nothing is on air');
      }
    }
    const isSaved = bench.recordings.some(({ id, over }) => over && id === facts.recording);
    if (isNew('recordingSaved') && !isSaved) broken('a recording is saved once it is over');
  }

  return {
    asked(name, given) {
      // Judged by what the page was told: the capture itself refuses what it knows better.
      const { busy, capture } = bench.controller.state();
      const { phase, answerWanted, recording } = capture;
      if ((name === 'connect' || name === 'startMeeting') && answerWanted !== null) {
        broken('nothing is published while a question waits');
      }
      if (name === 'carryOnAfterTheQuestion' && recording !== answered) {
        broken('only the officer answers the question');
      }
      // A Cancel pressed before the page was loaded again can end the capture as it goes live. It then
      // refuses to.
      if (name === 'goLive' && busy !== 'starting' && phase !== 'idle') {
        broken('a room goes on air only after a press');
      }
      if (name === 'startMeeting') {
        const isReady = phase === 'prepared' || otherSystem().state().phase === 'prepared';
        if (!isReady) broken('vorbels starts only what is ready');
      }
      if (name === 'resume' && stoppedHere.has(given[0])) {
        broken('what was stopped here is never carried on');
      }
      if (name === 'stop') {
        stopsAsked += 1;
        stopAskedAt = now();
      }
      // The officer may stop this device's broadcast of a meeting and the other system's at once.
      const areBothStopping = busy === 'stopping' && otherSystem().state().busy === 'stopping';
      if (name === 'stopMeeting' && areBothStopping) started.stops -= 1;
      const askedAt = now();
      return {
        noteDone() {
          // This controller doesn't know what the last one had under way: it counts as another's.
          const isStarted = name === 'startMeeting' || name === 'resumeMeeting';
          if (isStarted && signedInAgainAt >= askedAt) startedElsewhereAt = now();
          if (name === 'startMeeting') {
            started = { meetingId: given[0], stops: 0 };
            // The other system's meeting begins beside the summary of the last one.
            if (seen !== null) startedElsewhereAt = now();
          }
          if (name !== 'stopMeeting' || given[0] !== started.meetingId) return;
          started.stops += 1;
          const isOneControllers = now() - signedInAgainAt > A_STEP_TAKES_AT_MOST;
          if (started.stops > 1 && isOneControllers) broken('vorbels gets one stop for a meeting');
        },
        noteAnswered() {
          if (name === 'stop' && recording !== null && busy !== 'cancelling') {
            stoppedHere.add(recording);
          }
        },
      };
    },
    async stopPressed(press) {
      const { busy, capture } = bench.controller.state();
      const before = stopsAsked;
      press();
      await bench.settled();
      const isHeard = capture.phase !== 'idle' && capture.phase !== 'prepared';
      const isToAct = isHeard && !STEPS_THAT_A_STOP_LEAVES_ALONE.includes(busy ?? '');
      if (isToAct && stopsAsked === before) broken('a Stop ends the sound at once');
    },
    questionAnswered() {
      const { question, lostMeeting } = bench.controller.state();
      answered = question?.recording ?? lostMeeting?.id ?? null;
    },
    captureSaysThatItStopped(say) {
      // The page may still say it of an earlier loss.
      const wasSaid = isSaidToBeUnasked();
      say();
      if (isSaidToBeUnasked() && !wasSaid) broken('a Stop is never said to be unasked for');
    },
    signedInAgain: () => void (signedInAgainAt = now()),
    startedElsewhere(meetingId) {
      startedElsewhereAt = now();
      started = { meetingId, stops: 0 };
    },
    look() {
      const { busy, after } = bench.controller.state();
      checkWhatIsSeen();
      if (busy === null) busySince = now();
      if (now() - busySince > A_STEP_TAKES_AT_MOST) broken(`no step runs for ever (${busy})`);
      const facts = after?.shows === 'stopped' ? after.stopped : null;
      if (facts !== null && facts !== seen) checkTheFacts(facts, seen);
      seen = facts;
    },
  };
}
