import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { channelOf, LISTENING_FOR_STOP_CHANNEL, PUSHES } from '../../../protocol/bridge.ts';
import { CALLS, type CallName } from '../../../protocol/calls.ts';
import { NOT_CAPTURING } from '../../../protocol/captureProtocol.ts';
import { LIVE_UPLOAD_URL, LIVE_VORBELS_URL } from '../../../protocol/settings.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import type { FinishingWatch } from '../children/finishingWatch.ts';
import type { AnswerRequests } from '../runtime/desktopRuntime.ts';
import { answerCaptureRequests, MESSAGE_NOT_SAID_WHAT_TO_REACH } from './captureRequests.ts';
import { answerRecordingRequests } from './recordingRequests.ts';
import { MESSAGE_ADDRESSES_REFUSED } from './whereToFinish.ts';

const RECORDING = 'abc-1234-20261014T090507Z';
/**
 * A null user beside an empty password shows that the two are kept apart on the way through.
 */
const TO = { publishAddress: 'rtmps://wowza/live/x', publishUser: null, publishPassword: '' };
const MEETING = { vorbelsAddress: LIVE_VORBELS_URL, council: 'abc', meetingId: 5, ...TO };
const BY = { person: 3, name: 'A' };
const ADDRESSES = { vorbelsAddress: LIVE_VORBELS_URL, uploadAddress: LIVE_UPLOAD_URL };
/**
 * Has no publishAddress, so that the check has to fill in null.
 */
const TEST = { ...ADDRESSES, council: 'abc', publishUser: null, publishPassword: '' };
/**
 * A fixed time, so that the stamp of each decision can be compared exactly.
 */
const NOW = 1000;
const TAKEN = { ok: true } as const;

/** Every request, over watches that write down what reaches them, in order. */
function aBench() {
  const reached: unknown[] = [];
  const answers = new Map<string, Parameters<AnswerRequests>[1]>();
  const answer: AnswerRequests = (channel, by) => void answers.set(channel, by);
  // Gives a function that writes down its name and its arguments: reach('log') called with 'x'
  // adds ['log', 'x'].
  const reach =
    (what: string) =>
    (...given: unknown[]) =>
      void reached.push([what, ...given]);
  const runFolder = temporaryFolder();
  const bench = {
    reached,
    runFolder,
    microphone: null as string | null,
    isAStopOwed: false,
    file: null as string | null,
    // Being async, it turns a reader's throw into a rejected promise. A channel that nobody
    // answers gives undefined without an error, so the first test checks that none is left out.
    async asks(operation: CallName | 'listen', ...given: unknown[]): Promise<unknown> {
      const channel = operation === 'listen' ? LISTENING_FOR_STOP_CHANNEL : channelOf(operation);
      return answers.get(channel)?.({ address: null, push: reach('push') }, ...given);
    },
  };
  // Serves both watches. A call is written down as the bare object, which tells it from the arrays
  // that reach makes.
  const ask = async (call: object) => {
    reached.push(call);
    return TAKEN;
  };
  answerCaptureRequests(answer, {
    watch: {
      ask,
      latestStatusAndAge: () => ({ status: NOT_CAPTURING, ageMilliseconds: 1 }),
      startAgain: async () => TAKEN,
    },
    shell: {
      stopTaken: reach('stopTaken'),
      stopNotWanted: reach('stopNotWanted'),
      stopFinished: reach('stopFinished'),
      stopAskedOwed: () => bench.isAStopOwed,
    },
    beforePreparing: async () => bench.microphone,
    networkCheck: { vorbelsAddress: LIVE_VORBELS_URL, developmentRun: false },
    condition: { batteryFromTheScreens: reach('battery') },
    log: reach('log'),
  });
  // Holds only what these tests call, hence Partial here and the cast below.
  const finishing: Partial<FinishingWatch> = {
    ask,
    run: reach('run'),
    async vorbelsHasTheStop(...given) {
      reached.push(['vorbelsHasTheStop', ...given]);
      return TAKEN;
    },
    async importRecording(...given) {
      reached.push(['import', ...given]);
      return { ...TAKEN, recording: RECORDING, refused: null };
    },
  };
  answerRecordingRequests(answer, {
    finishing: finishing as FinishingWatch,
    chooseAFile: async () => bench.file,
    clock: () => NOW,
    runFolder,
    vorbelsAddress: LIVE_VORBELS_URL,
    developmentRun: false,
    log: reach('log'),
  });
  return { bench, answered: [...answers.keys()] };
}

test('every operation of the bridge is answered', () => {
  const { answered } = aBench();
  // Both sides are sorted, as the order of registering doesn't matter. A channel too few or too
  // many fails the test.
  expect(answered.sort()).toEqual(
    [
      ...Object.keys(CALLS).map((call) => channelOf(call as CallName)),
      LISTENING_FOR_STOP_CHANNEL,
    ].sort(),
  );
});

/**
 * Its value must not be undefined, since toEqual overlooks such properties and a field let through
 * would go unseen.
 */
const extra = { extra: 'x' };

// Each row gives the operation, the raw arguments and the one entry that may reach a watch.
// Several rows hold odd values that are read and not refused: holdMute drops its 1, and a 1 or a
// 'true' where a boolean belongs becomes false. The name of 200 letters is the longest allowed.
test.each<[CallName, unknown[], unknown]>([
  [
    'prepare',
    [{ ...MEETING, ...extra }],
    { call: 'prepare', broadcast: { ...MEETING, meetingTitle: '' } },
  ],
  ['holdMute', [1], { call: 'holdMute' }],
  ['connect', [{ ...TO, ...extra }], { call: 'connect', to: TO }],
  ['endThePause', [1], { call: 'endThePause', startedAgain: false }],
  ['chooseInput', [0], { call: 'chooseInput', input: 0 }],
  ['sendATest', [-20], { call: 'sendATest', seconds: -20 }],
  ['tellTheBattery', [undefined], ['battery', null]],
  [
    'checkTheNetwork',
    [{ ...TEST, ...extra }],
    { call: 'checkTheNetwork', what: { ...TEST, publishAddress: null } },
  ],
  ['finish', [RECORDING], { call: 'finish', recording: RECORDING, because: null, atClock: NOW }],
  [
    'release',
    [RECORDING, { ...BY, ...extra, name: 'A'.repeat(200) }],
    {
      call: 'release',
      recording: RECORDING,
      by: { ...BY, name: 'A'.repeat(200) },
      atClock: NOW,
    },
  ],
  [
    'chooseMeeting',
    [RECORDING, { meetingId: 5, ...extra }, BY, 'true'],
    {
      call: 'chooseMeeting',
      recording: RECORDING,
      by: BY,
      release: false,
      atClock: NOW,
      meeting: { meetingId: 5, meetingTitle: null },
    },
  ],
  ['vorbelsHasTheStop', [RECORDING], ['vorbelsHasTheStop', RECORDING, NOW]],
])('%s passes on what was read, and no more', async (operation, given, reached) => {
  const { bench } = aBench();
  await bench.asks(operation, ...given);
  expect(bench.reached).toEqual([reached]);
});

// Many rows sit just past a limit: a name of 201 letters, 101 percent, and 2 ** 53, the first
// whole number that is no longer safe.
test.each<[CallName, unknown[], string]>([
  ['prepare', [null], 'not a broadcast to prepare'],
  ...[0, -3, 2.5, '12'].map((meetingId): [CallName, unknown[], string] => [
    'prepare',
    [{ ...MEETING, meetingId }],
    'not a broadcast to prepare: no meeting',
  ]),
  ['prepare', [{ ...MEETING, council: '' }], 'not a broadcast to prepare: no council'],
  [
    'prepare',
    [{ ...MEETING, publishUser: 5 }],
    'not a broadcast to prepare: publishUser is not text',
  ],
  ['connect', [{}], 'not where to send a broadcast: no publishAddress'],
  ['recordOnly', ['a'.repeat(33)], 'not a council'],
  ['chooseInput', [-1], 'not an input'],
  ['tellTheBattery', [101], 'not a battery level'],
  ['tellTheBattery', [50.5], 'not a battery level'],
  ['sendATest', [10.5], 'not a whole number of seconds'],
  ['resume', ['../x', LIVE_VORBELS_URL], 'not a recording'],
  ['resume', [RECORDING, ''], 'not an address for vorbels'],
  ['finish', [RECORDING, 'MeetingEnded'], 'not a reason a recording is over'],
  ['release', [RECORDING, { ...BY, name: '' }], 'not who decided'],
  ['release', [RECORDING, { ...BY, name: 'A'.repeat(201) }], 'not who decided'],
  ['setAside', [RECORDING, { ...BY, person: 2 ** 53 }], 'not who decided'],
  ['chooseMeeting', [RECORDING, { meetingId: 5, meetingTitle: 5 }, BY], 'not a meeting'],
  ['vorbelsHasTheStop', [RECORDING.toUpperCase()], 'not a recording'],
  ['importRecording', ['ABC'], 'not a council'],
])('%s of what it cannot read is refused: %j', async (operation, given, why) => {
  const { bench } = aBench();
  // If the microphone were looked at before the arguments were read, prepare and recordOnly would
  // answer with this message and not reject.
  bench.microphone = 'Never asked for.';
  // An Error is compared by its whole message, where a plain string would only have to be
  // contained in it.
  await expect(bench.asks(operation, ...given)).rejects.toThrow(new Error(`Refused: ${why}`));
  expect(bench.reached).toEqual([]);
});

test('no room is recorded without its microphone', async () => {
  const { bench } = aBench();
  bench.microphone = 'Switch it on.';
  // The refusal comes as an answer and isn't thrown, because the officer is meant to read it.
  const refused = { ok: false, message: 'Switch it on.' };
  expect(await bench.asks('prepare', MEETING)).toEqual(refused);
  expect(await bench.asks('recordOnly', 'abc')).toEqual(refused);
  expect(bench.reached).toEqual([]);
});

test('a Stop is never refused, and a page that begins to listen hears of one that it missed', async () => {
  const { bench } = aBench();
  // Neither argument can be read, yet the Stop goes on with the defaults.
  await bench.asks('stop', 'true', 'elsewhere');
  const stop = { call: 'stop', leavingOutTheUnconfirmed: false, askedFrom: 'broadcastPage' };
  // splice(0) empties the list as it hands it over, so the last check sees only what follows.
  // stopTaken comes second, as the shell is told only after the capture has answered ok.
  expect(bench.reached.splice(0)).toEqual([stop, ['stopTaken']]);
  // Nothing is owed yet, so this first listening must push nothing; the single push below belongs
  // to the second.
  await bench.asks('listen');
  bench.isAStopOwed = true;
  await bench.asks('listen');
  expect(bench.reached).toEqual([['push', PUSHES.onStopAsked, null]]);
});

test('a network check elsewhere is answered, and the log says why it is not passed on', async () => {
  const { bench } = aBench();
  const refused = { ok: false, message: MESSAGE_NOT_SAID_WHAT_TO_REACH };
  // Fails the rule about addresses. The second request keeps the allowed addresses and gets as far
  // as the check of its text fields.
  const elsewhere = { ...TEST, uploadAddress: 'https://elsewhere.example' };
  expect(await bench.asks('checkTheNetwork', elsewhere)).toEqual(refused);
  expect(await bench.asks('checkTheNetwork', { ...TEST, publishUser: 5 })).toEqual(refused);
  expect(bench.reached).toEqual([
    ['log', expect.stringContaining('not passed on: an installed app sends recordings')],
    ['log', 'the network test is not passed on: publishUser is not text'],
  ]);
});

test('recordings are finished only where the rules allow it', async () => {
  const { bench } = aBench();
  const elsewhere = { ...ADDRESSES, uploadAddress: 'https://elsewhere.example' };
  const refused = { ok: false, message: MESSAGE_ADDRESSES_REFUSED };
  expect(await bench.asks('finishWith', elsewhere)).toEqual(refused);
  // Only the log was reached: a refused address doesn't start the finishing.
  expect(bench.reached.splice(0)).toEqual([['log', expect.any(String)]]);
  expect(await bench.asks('finishWith', { ...ADDRESSES, ...extra })).toEqual(TAKEN);
  expect(bench.reached).toEqual([['run', 'finishWith']]);
  const kept = readFileSync(join(bench.runFolder, 'finishing-addresses.json'), 'utf8');
  // The extra field was dropped before the addresses were written.
  expect(JSON.parse(kept)).toEqual(ADDRESSES);
});

test('only the file that the officer chose is imported', async () => {
  const { bench } = aBench();
  const nothing = { ok: true, recording: null, refused: null };
  // With no file chosen, the path that the page sent along is ignored and not used in its place.
  expect(await bench.asks('importRecording', 'abc', '/etc/passwd')).toEqual(nothing);
  expect(bench.reached).toEqual([]);
  bench.file = '/a.mp4';
  await bench.asks('importRecording', 'abc', '/etc/passwd');
  // Looks at the last entry only, as the log line about the chosen file comes before it.
  expect(bench.reached.at(-1)).toEqual(['import', 'abc', '/a.mp4', NOW]);
});
