/** An officer who mostly presses what the page offers, at times anything at all, and at times twice. */
import { isStreamingOrPaused } from '../../../src/vorbels/broadcast/ctrlState.ts';
import { PLANNING, type BroadcastBench } from '../../../testing/broadcastBench.ts';
import type { Random } from '../../../testing/random.ts';
import type { Promises } from './promises.ts';
import type { SimulatedDevice } from './simulatedDevice.ts';

export type Officer = {
  pressSomething(): void;
  /** Brings whatever is under way to its end; nothing is pressed once all is over. */
  pressWhatEndsIt(): void;
  broadcast(): void;
  goLive(): void;
  stop(): void;
};

const LICENSING = { ...PLANNING, id: 8, title: 'Licensing' };

export function createOfficer(
  bench: BroadcastBench,
  random: Random,
  device: SimulatedDevice,
  promises: Promises,
  log: (line: string) => void,
  broken: (promise: string) => void,
): Officer {
  const state = () => bench.controller.state();
  const actions = () => bench.controller.actions;

  const does = {
    broadcast: () => actions().broadcast(random.oneOf([PLANNING, LICENSING])),
    broadcastFromHere: () => actions().carryOn(),
    leaveIt: () => actions().leaveIt(),
    cancel: () => actions().cancel(),
    goLive: () => actions().start(),
    pause: () => actions().pause(),
    resume: () => actions().endThePause(),
    stop: () => void promises.stopPressed(() => actions().stop()),
    stopElsewhere: () => actions().stopElsewhere(),
    tryAgain: () => actions().carryOnLost(),
    lostMeetingIsOver: () => actions().lostMeetingIsOver(),
    stillGoingOn() {
      promises.questionAnswered();
      actions().carryOnAfterTheQuestion();
    },
    theMeetingIsOver: () => actions().theMeetingIsOver(),
    startTheCaptureAgain: () => actions().startTheCaptureAgain(),
  };
  type Press = keyof typeof does;
  const anything = Object.keys(does) as [Press, ...Press[]];

  function press(name: Press): void {
    log(`the officer: ${name}`);
    does[name]();
  }

  function offeredWhileIdle(): [Press, ...Press[]] {
    const { lostMeeting, askingAbout, row } = state();
    if (askingAbout !== null) return ['broadcastFromHere', 'leaveIt'];
    if (lostMeeting !== null) return ['tryAgain', 'lostMeetingIsOver'];
    return [row !== null && isStreamingOrPaused(row) ? 'stopElsewhere' : 'broadcast'];
  }

  function offered(): [Press, ...Press[]] {
    const { capture, question } = state();
    if (question !== null) return ['stillGoingOn', 'theMeetingIsOver'];
    const byPhase = {
      idle: offeredWhileIdle(),
      prepared: ['goLive', 'goLive', 'goLive', 'cancel'],
      live: [capture.paused ? 'resume' : 'pause', 'stop'],
      resuming: ['tryAgain', 'stop'],
      recordingOnly: ['stop'],
    } satisfies Record<string, [Press, ...Press[]]>;
    return byPhase[capture.phase];
  }

  function pressWhatIsOffered(): void {
    const pressed = random.oneOf(offered());
    const before = state();
    const shown = JSON.stringify(before);
    press(pressed);
    // A capture that is being stopped, or silent, isn't what the page shows.
    const isAsShown = before.capture.phase === device.status().phase && !device.isStopping();
    if (before.busy === null && isAsShown && JSON.stringify(state()) === shown) {
      broken('a press on what is offered is never without effect');
    }
    if (random.chance(0.2)) press(pressed);
  }

  return {
    pressSomething() {
      if (random.chance(0.8)) pressWhatIsOffered();
      else press(random.oneOf(anything));
    },
    pressWhatEndsIt() {
      const { capture, question, lostMeeting } = state();
      if (question !== null) press('theMeetingIsOver');
      else if (lostMeeting !== null) press('lostMeetingIsOver');
      else if (capture.phase === 'prepared') press('cancel');
      else if (capture.phase !== 'idle') press('stop');
      else if (isStreamingOrPaused(bench.row)) press('stopElsewhere');
    },
    broadcast: () => press(state().askingAbout === null ? 'broadcast' : 'broadcastFromHere'),
    goLive: () => press('goLive'),
    stop: () => press('stop'),
  };
}
