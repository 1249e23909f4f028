/** An officer who mostly presses what the page offers, at times anything at all, and at times twice. */
import { changeSoundFrom } from '../../../screens/broadcast/page/changeSoundFrom.ts';
import { whichScreen, type BroadcastScreen } from '../../../screens/broadcast/page/whichScreen.ts';
import { isStreamingOrPaused } from '../../../protocol/controlRow.ts';
import { COUNCIL, PLANNING, type BroadcastBench } from '../../../testing/benches/broadcastBench.ts';
import type { Random } from '../../../testing/random.ts';
import type { OtherSystem } from './otherSystem.ts';
import type { Promises } from './promises.ts';
import type { SimulatedDevice } from './simulatedDevice.ts';

export type Officer = {
  pressSomething(): void;
  /** Brings whatever is under way to its end; nothing is pressed once all is over. */
  pressWhatEndsIt(): void;
  broadcast(): void;
  goLive(): void;
  /** Answers that the meeting goes on, if that is asked. */
  sayThatItGoesOn(): void;
  stop(): void;
};

const LICENSING = { ...PLANNING, id: 8, title: 'Licensing' };

export function createOfficer(
  bench: BroadcastBench,
  random: Random,
  device: SimulatedDevice,
  otherSystem: OtherSystem,
  promises: Promises,
  log: (line: string) => void,
  broken: (promise: string) => void,
): Officer {
  const state = () => bench.controller.state();
  const actions = () => bench.controller.actions;
  const elsewhere = () => otherSystem.broadcast().state();
  const others = () => otherSystem.broadcast().actions;
  const isBusy = () => state().busy !== null || elsewhere().busy !== null;
  const on = (screen: BroadcastScreen, press: () => void) => () => {
    if (whichScreen(state(), elsewhere(), COUNCIL) === screen) press();
  };
  const page = () => ({ thisDevice: bench.controller, anotherSystem: otherSystem.broadcast() });

  const does = {
    broadcast() {
      const meeting = random.oneOf([PLANNING, LICENSING]);
      if (elsewhere().soundFrom === 'thisDevice') actions().broadcast(meeting);
      // The page's list of meetings is off while this device is busy.
      else if (state().busy === null) others().broadcast(meeting);
    },
    broadcastFromHere: () => actions().carryOn(),
    leaveIt: () => actions().leaveIt(),
    changeSoundFrom() {
      // The page has these buttons only for a meeting that is prepared, and off while it is busy.
      const screen = whichScreen(state(), elsewhere(), COUNCIL);
      if (isBusy() || !['prepared', 'preparedElsewhere'].includes(screen)) return;
      void changeSoundFrom(page(), elsewhere().phase === 'idle' ? 'anotherSystem' : 'thisDevice');
    },
    carryOnFromTheOther() {
      if (!isBusy() && state().capture.phase === 'idle') others().carryOn();
    },
    cancelTheOther: on('preparedElsewhere', () => others().cancel()),
    goLiveFromTheOther: on('preparedElsewhere', () => others().start()),
    stopTheOther: on('liveElsewhere', () => others().stop()),
    cancel: () => actions().cancel(),
    goLive: on('prepared', () => {
      if (!state().captureNotAnswering) actions().start();
    }),
    pause: () => actions().pause(),
    resume: () => actions().endThePause(),
    stop: () => void promises.stopPressed(() => actions().stop()),
    stopElsewhere() {
      // While the other system's meeting is being prepared, the page shows only that.
      if (elsewhere().phase === 'idle' && elsewhere().busy === null) actions().stopElsewhere();
    },
    tryAgain() {
      if (state().lostMeeting !== null) promises.questionAnswered();
      actions().carryOnLost();
    },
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
    const { phase, askingAbout: othersQuestion } = elsewhere();
    if (phase === 'prepared') return ['goLiveFromTheOther', 'cancelTheOther', 'changeSoundFrom'];
    if (phase === 'live') return ['stopTheOther'];
    if (othersQuestion !== null) return ['carryOnFromTheOther'];
    if (askingAbout !== null) return ['broadcastFromHere', 'leaveIt'];
    if (lostMeeting !== null) return ['tryAgain', 'lostMeetingIsOver'];
    return [row !== null && isStreamingOrPaused(row) ? 'stopElsewhere' : 'broadcast'];
  }

  function offered(): [Press, ...Press[]] {
    const { capture, question, captureNotAnswering } = state();
    if (question !== null) return ['stillGoingOn', 'theMeetingIsOver'];
    if (capture.phase === 'prepared' && captureNotAnswering) return ['cancel'];
    const byPhase = {
      idle: offeredWhileIdle(),
      prepared: ['goLive', 'goLive', 'goLive', 'cancel', 'changeSoundFrom'],
      live: [capture.paused ? 'resume' : 'pause', 'stop'],
      resuming: ['tryAgain', 'stop'],
      recordingOnly: ['stop'],
    } satisfies Record<string, [Press, ...Press[]]>;
    return byPhase[capture.phase];
  }

  function pressWhatIsOffered(): void {
    const pressed = random.oneOf(offered());
    const before = state();
    const wasBusy = isBusy();
    const isShown = () => JSON.stringify([state(), elsewhere()]);
    const shown = isShown();
    press(pressed);
    // The page does not show a capture that is being stopped, or silent, as it is.
    const isAsShown = before.capture.phase === device.status().phase && !device.isStopping();
    if (!wasBusy && isAsShown && isShown() === shown) {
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
      const { phase } = elsewhere();
      if (phase === 'prepared') press('cancelTheOther');
      else if (phase === 'live') press('stopTheOther');
      else if (question !== null) press('theMeetingIsOver');
      else if (lostMeeting !== null) press('lostMeetingIsOver');
      else if (capture.phase === 'prepared') press('cancel');
      else if (capture.phase !== 'idle') press('stop');
      else if (isStreamingOrPaused(bench.row)) press('stopElsewhere');
    },
    broadcast() {
      others().chooseSoundFrom('thisDevice');
      press(state().askingAbout === null ? 'broadcast' : 'broadcastFromHere');
    },
    goLive: () => press('goLive'),
    sayThatItGoesOn() {
      if (state().question !== null) press('stillGoingOn');
    },
    stop: () => press('stop'),
  };
}
