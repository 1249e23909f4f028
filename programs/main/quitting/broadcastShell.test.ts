/*
 * Plays out stories of closing, stopping and quitting against the broadcast shell, with the
 * window, tray, questions and timers replaced by fakes. A story is a string of words: happen looks
 * each one up in `events` and runs it, and the shell's callbacks leave their marks in `did`,
 * `lines`, `questions` and `app`. The tests then read those marks, above all whether app.hasEnded
 * became true. The last test strings words together at random and checks its rules after each one.
 */
import { setImmediate as settled } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { CapturePhase } from '../../../protocol/captureProtocol.ts';
import type { DesktopPlatform } from '../../../protocol/bridge.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { createBroadcastShell } from './broadcastShell.ts';
import type { KeepAwake } from '../runtime/desktopRuntime.ts';
import type { QuitQuestion } from './quittingSentences.ts';
import { isUnderWay } from './whatIsKept.ts';

/** An application whose every event is a word, and which tells what it did in words too. */
function anApplication(platform: DesktopPlatform = 'windows') {
  const timers = createHandTimers();
  const did: string[] = [];
  const lines: string[] = [];
  const questions: {
    question: QuitQuestion;
    answer: (goAhead: boolean) => void;
    fail: (error: Error) => void;
  }[] = [];
  const awake = new Map<number, KeepAwake>();
  let requests = 0;
  let areStopsWritten = true;
  let update: PromiseWithResolvers<boolean> | null = null;
  // One object shared by the fakes, the events and the tests, which also write to it directly to
  // set up a situation that no word stands for.
  const app = {
    phase: 'idle' as CapturePhase,
    isVisible: true,
    isWorkUnsaved: false,
    hasEnded: false,
    hasWindow: true,
  };

  const shell = createBroadcastShell({
    platform,
    timers,
    showWindow: () => void (app.isVisible = true),
    showWindowQuietly() {
      app.isVisible = true;
      did.push('showed the window quietly');
    },
    windowIsVisible: () => app.isVisible,
    // The unsaved work goes with the page, so a quit after this is no longer held up by it.
    destroyWindow() {
      app.isWorkUnsaved = false;
      app.hasWindow = false;
    },
    // The promise stays open until a word answers or fails it, so a story can let other things
    // happen while the question is on the screen.
    askAboutQuitting: (question) =>
      new Promise((answer, fail) => void questions.push({ question, answer, fail })),
    raiseStopAsked: () => void did.push('asked the page to stop'),
    quit,
    showTray: (items, toolTip) =>
      void did.push(`tray: ${[toolTip, ...items.map(({ label }) => label)].join(', ')}`),
    removeTray: () => void did.push('no tray'),
    powerSaveBlocker: {
      // The comma expression records the request under a new number and gives that number back,
      // which is what stop needs to take it away. Numbers start at 1 and are not used twice.
      start: (kind) => (awake.set(++requests, kind), requests),
      stop(request) {
        awake.delete(request);
        // Without any request, the computer could go to sleep in the middle of a meeting.
        if (isUnderWay(app.phase) && awake.size === 0) did.push('let the computer sleep');
      },
    },
    notify: (title, body) => void did.push(`${title}: ${body}`),
    note: (line) => void lines.push(line),
    log: (line) => void lines.push(line),
    // A hanging write is a promise that never settles, so only the passing of time can take the
    // shell past it. The flag is read at each call, so stopsHang must come before the quit it is
    // to affect.
    stopsWritten: () => (areStopsWritten ? Promise.resolve() : new Promise(() => {})),
    cutTheSend: () => void did.push('cut the send'),
    quitGivenUp: () => void did.push('gave the quit up'),
    // Without the word updateWaits the answer is false at once. With it, every asking gets the
    // same promise, so a later install or notNow answers a quit that began earlier in the story.
    askWhetherToInstall: async () => update?.promise ?? false,
  });

  // Two gates in order: the shell must say 'quit', and only then is the page asked about unsaved
  // work. The shell is handed this same function as its `quit`, so a quit that it takes up again
  // later passes through both gates once more.
  function quit() {
    if (shell.quitAsked() === 'quit' && pageMayGo()) app.hasEnded = true;
  }
  function pageMayGo() {
    return !app.isWorkUnsaved || shell.unsavedWorkFound() === 'leave';
  }
  // The assignment inside the argument is made before the shell hears of the phase, so the check
  // in powerSaveBlocker.stop already sees the new one.
  function phase(phase: CapturePhase) {
    return () => shell.statusChanged({ phase: (app.phase = phase) });
  }
  // Takes the oldest open question off the list. With none open, the word does nothing, which lets
  // the random stories use it anywhere.
  function answer(goAhead: boolean) {
    return () => questions.shift()?.answer(goAhead);
  }

  const events = {
    prepared: phase('prepared'),
    live: phase('live'),
    idle: phase('idle'),
    sending: () => shell.sendingChanged(true),
    sent: () => shell.sendingChanged(false),
    toComeBack: () => shell.runToComeBackForChanged(true),
    noneToComeBack: () => shell.runToComeBackForChanged(false),
    quit,
    yes: answer(true),
    no: answer(false),
    notShown: () => questions.shift()?.fail(new Error('no screen')),
    // A close that the shell turns into hiding never reaches the page, so unsaved work is asked
    // about only when the window would really go.
    close() {
      if (shell.windowClosing() === 'hide') app.isVisible = false;
      else if (pageMayGo()) app.hasWindow = false;
    },
    change: () => void (app.isWorkUnsaved = true),
    trayOpen: () => shell.trayPressed('open'),
    trayStop: () => shell.trayPressed('stop'),
    stopTaken: () => shell.stopTaken(),
    stopFinished: () => shell.stopFinished(),
    stopNotWanted: () => shell.stopNotWanted(),
    // Keeps the promise that is already there: a new one would leave a quit waiting for an answer
    // that no word could give.
    updateWaits: () => void (update ??= Promise.withResolvers()),
    install: () => update?.resolve(true),
    notNow: () => update?.resolve(false),
    open: () => shell.openedAgain(),
    goingDown: () => shell.computerGoingDown('shutdown or log out'),
    stopsHang: () => void (areStopsWritten = false),
    '4s': () => timers.pass(4000),
    '5s': () => timers.pass(5000),
    '45s': () => timers.pass(45_000),
    '60s': () => timers.pass(60_000),
  };
  async function happen(words: string) {
    // Each word is followed by a turn of the event loop, so promise callbacks already due run
    // before the next word. The order in the string is thus the order in which things take effect.
    for (const word of words.split(' ')) {
      events[word as keyof typeof events]();
      await settled();
    }
  }
  return { app, shell, events, happen, did, lines, questions, awake };
}

// Many rows differ from a neighbour by one word, which shows what the quit was waiting for. 'live
// quit yes stopTaken idle' has not ended; with stopFinished or 45s added it has. So an idle
// capture is not enough, and vorbels is waited for, but not without end. In the row with two waits
// of 4 s, 8 s pass in all, yet only 4 s since the second quit: a quit given up leaves none of its
// time to the next.
test.each([
  ['nothing under way', 'quit', true],
  ['the stops cannot be written', 'stopsHang quit', false],
  ['the stops cannot be written in 5 s', 'stopsHang quit 5s', true],
  ['a broadcast, and not to quit', 'live quit no stopTaken stopFinished idle', false],
  ['a Stop that the capture is still ending', 'live quit yes stopTaken stopFinished', false],
  ['a Stop that is over', 'live quit yes stopTaken stopFinished idle', true],
  ['the capture idle, and vorbels not told', 'live quit yes stopTaken idle', false],
  ['the capture idle, and then vorbels told', 'live quit yes stopTaken idle stopFinished', true],
  ['vorbels never told', 'live quit yes stopTaken idle 45s', true],
  ['a broadcast that begins in that wait', 'live quit yes stopTaken idle prepared 45s idle', false],
  ['a Stop that the capture refused', 'live quit yes stopFinished idle', false],
  ['a Stop that the officer thought better of', 'live quit yes stopNotWanted idle', false],
  ["the page's own Stop, taken before", 'live stopTaken stopFinished quit yes idle', true],
  ["vorbels not yet told of the page's own Stop", 'live stopTaken idle quit', false],
  ["vorbels told of the page's own Stop", 'live stopTaken idle quit stopFinished', true],
  ['a second press in that wait', 'live stopTaken idle quit quit', true],
  ['a Stop that was over before the answer', 'live quit stopTaken idle yes', false],
  ['vorbels told after that answer', 'live quit stopTaken idle yes stopFinished', true],
  ['vorbels not yet told, and a send cut', 'live stopTaken idle sending quit yes', false],
  ['the broadcast over before the answer', 'live quit idle yes', true],
  ['a second quit, not wanted', 'live quit yes quit no stopTaken stopFinished idle', true],
  ['a quit when idle, before vorbels is told', 'live quit yes idle quit', true],
  ['a send, and to keep sending', 'sending quit no sent', false],
  ['a send, and to send the rest next time', 'sending quit yes', true],
  ['a broadcast that begins under that question', 'sending quit live yes', false],
  ['a broadcast that begins as the stops are written', 'stopsHang quit live 5s', false],
  ['4 s of its own wait gone, after a quit given up', 'stopsHang quit 4s live idle quit 4s', false],
  ['unsaved work, and to stay', 'change quit no', false],
  ['unsaved work, and to lose it', 'change quit yes', true],
  ['unsaved work on a Mac that goes down', 'change goingDown quit', true],
  ['an update that nobody answers for', 'updateWaits quit', false],
  ['an update, and not now', 'updateWaits quit notNow', true],
  ['the application opened again under that question', 'updateWaits quit open notNow', false],
  ['its tray icon opened for a send under it', 'updateWaits quit sending trayOpen notNow', false],
  ['the update installed after all', 'updateWaits quit open install', true],
  ['a broadcast that begins under it', 'updateWaits quit open live install no', false],
  ['a Mac that goes down', 'live goingDown quit', true],
  ['a Mac that stayed up', 'live goingDown 60s quit', false],
])('a quit with %s: %s', async (_case, events, ends) => {
  const { app, happen } = anApplication();
  await happen(events);
  expect(app.hasEnded).toBe(ends);
});

test('the questions are asked one at a time, in the words of what is under way', async () => {
  const { happen, questions, did } = anApplication();
  // Matching against a list of one also checks its length, so the second quit added no question of
  // its own.
  await happen('prepared quit quit');
  expect(questions).toMatchObject([
    {
      question: {
        message:
          'This device is connected to Ondraval, ready to broadcast a meeting. Stop the broadcast and quit?',
        buttons: ['Stop the broadcast and quit', 'Do not quit'],
      },
    },
  ]);
  await happen('no idle sending quit');
  expect(questions[0]?.question.buttons[0]).toBe('Quit and send the rest next time');
  // Emptied in place, since the fakes go on pushing to this same array. The exact comparison below
  // then covers only what the answer set off.
  did.length = 0;
  await happen('yes');
  expect(did).toEqual(['cut the send']);
});

test('a question that cannot be shown leaves the next quit to ask again', async () => {
  const { happen, questions, lines } = anApplication();
  // notShown takes the failed question off the list, so the one counted at the end can only come
  // from the second quit.
  await happen('live quit notShown quit');
  expect(lines).toContain('the question about quitting could not be asked: no screen');
  expect(questions).toHaveLength(1);
});

test('closing the window hides it while something is under way, and says so once', async () => {
  const { app, happen, did } = anApplication();
  await happen('live close');
  // Brings the window back without the shell knowing, so that the second close hides it again.
  // Nothing more in `did` means that the notice was not repeated.
  app.isVisible = true;
  await happen('close');
  expect(did).toEqual([
    'tray: Ondraval is broadcasting a meeting, Open Ondraval, Stop the broadcast…',
    'Ondraval is still broadcasting: Closing the window does not stop the broadcast. To open Ondraval again, or stop the broadcast, use its icon in the notification area, at the right of the taskbar. It may be under the arrow there.',
  ]);
  // The window was hidden when the broadcast ended, so it is brought back. With nothing left under
  // way, the next close really lets it go.
  await happen('idle');
  expect(did.slice(2)).toEqual(['no tray', 'showed the window quietly']);
  await happen('close');
  expect(app.hasWindow).toBe(false);
});

test('closing the window asks before unsaved work is lost, and a hidden one is shown for it', async () => {
  const { app, happen, questions } = anApplication();
  await happen('change close no');
  expect(app.hasWindow).toBe(true);
  await happen('close yes');
  expect(app.hasWindow).toBe(false);

  // The window is put back for a second story. The close only hides it during the send; once the
  // send is over the shell quits by itself, meets the unsaved work, and has to show the window for
  // its question.
  app.hasWindow = true;
  await happen('change sending close sent');
  expect(questions).toHaveLength(1);
  expect(app.isVisible).toBe(true);
});

test('a capture that ends with the application opens no window again', async () => {
  const { happen, did } = anApplication('mac');
  // The idle comes after the quit here, and must not be taken for a broadcast that ended behind a
  // hidden window.
  await happen('live close goingDown quit idle');
  expect(did).not.toContain('showed the window quietly');
});

// On Windows, closing the window during a send counts as a quit put off until nothing is left to
// do; on a Mac it does not. The row 'toComeBack noneToComeBack' has no close and does not end, so
// it is the close that asks for the quit. In the last row the quit came before the close, and the
// close does not undo it. `as const` keeps the platforms as literal types, as anApplication takes
// no plain string.
test.each([
  ['windows', 'sending close sent', true],
  ['windows', 'sending toComeBack close sent', false],
  ['windows', 'sending toComeBack close sent noneToComeBack', true],
  ['windows', 'toComeBack close noneToComeBack', true],
  ['windows', 'toComeBack noneToComeBack', false],
  ['windows', 'live stopTaken idle close stopFinished', true],
  ['mac', 'sending close sent', false],
  ['mac', 'live stopTaken idle quit close 45s', true],
] as const)('on %s after "%s" the application has quit: %s', async (platform, events, ends) => {
  const { app, happen } = anApplication(platform);
  await happen(events);
  expect(app.hasEnded).toBe(ends);
});

test('a Stop that no page heard is told to the next one that listens', async () => {
  const { shell, happen, did } = anApplication();
  // With no broadcast under way, a Stop from the tray is dropped. Once live, it stays owed after
  // the page was asked, until stopFinished.
  await happen('trayStop');
  expect(did).toEqual([]);
  await happen('live trayStop');
  expect(did).toContain('asked the page to stop');
  expect(shell.stopAskedOwed()).toBe(true);
  await happen('stopFinished');
  expect(shell.stopAskedOwed()).toBe(false);
});

test('after a log out that another program refused, everything is asked about again', async () => {
  const { app, happen, questions, did } = anApplication('mac');
  await happen('sending goingDown quit');
  expect(did).toContain('cut the send');
  // Stands for the application still running because the log out was refused. The single question
  // further down also shows that the first quit, with the computer going down, asked none.
  app.hasEnded = false;
  await happen('60s quit');
  expect(did).toContain('gave the quit up');
  expect(questions).toHaveLength(1);
  expect(app.hasEnded).toBe(false);
});

test('whatever the order of events, no quit ends a broadcast, and the computer is awake for it', async () => {
  // A fixed seed makes each run of the test the same, and the story in a failure's message gives
  // the words that led to it.
  const seed = 20_260_101;
  const random = randomFrom(seed);
  for (let run = 0; run < 1000; run += 1) {
    const { app, events, awake, did, questions } = anApplication(
      random(2) === 0 ? 'mac' : 'windows',
    );
    // A computer that goes down may end a broadcast, as 'live goingDown quit' does above, so this
    // word would break the first rule below.
    const words = Object.keys(events).filter((word) => word !== 'goingDown');
    const happened: string[] = [];
    while (happened.length < 25 && !app.hasEnded) {
      const word = words[random(words.length)] ?? '';
      happened.push(word);
      events[word as keyof typeof events]();
      const story = `seed ${seed}, run ${run}: ${happened.join(' ')}`;
      // About half of the words follow the one before without a pause, so that events also arrive
      // before the shell's promises have gone on.
      if (random(2) === 0) await settled();
      expect(app.hasEnded && isUnderWay(app.phase), story).toBe(false);
      // Holds for exactly one request of this kind: two would be joined with a comma and fail the
      // comparison.
      const isAwake = [...awake.values()].join() === 'prevent-display-sleep';
      expect(isAwake || !isUnderWay(app.phase), story).toBe(true);
      // Catches a gap between stopping one request and starting the next, which would be closed
      // again by the time the check above looks.
      expect(did, story).not.toContain('let the computer sleep');
      expect(questions.length, story).toBeLessThan(2);
    }
  }
});

function randomFrom(seed: number): (below: number) => number {
  let state = seed;
  return (below) => {
    // The remainder keeps the state from 0 to 2_147_483_647, so the division stays below 1 and the
    // result runs from 0 to below - 1. For random(2), a state under 1_073_741_824 gives 0 and any
    // other gives 1.
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648;
    return Math.floor((state / 2_147_483_648) * below);
  };
}
