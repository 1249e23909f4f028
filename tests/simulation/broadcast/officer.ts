/** An officer who mostly presses what the screens offer, and at times anything at all. */
import { readdirSync } from 'node:fs';
import type { CaptureAnswer } from '../../../protocol/captureProtocol.ts';
import type { Answered } from '../../../programs/capture/host/captureHostParts.ts';
import { recordingsFolder } from '../../../programs/recordings/recordingsFolder.ts';
import type { Promises } from './promises.ts';
import type { SimulatedCapture, Surroundings } from './simulatedCapture.ts';

export type Officer = {
  pressWhatIsOffered(): void;
  /** Presses anything, as a window that lags behind, or a second one, can ask for it. */
  pressAnythingAtAll(): void;
  stop(): void;
  resume(recording: string): Promise<void>;
  /** Reports each call that was left without its answer as a broken promise. */
  lookForCallsNotAnswered(): void;
};

const SECOND = 1000;
/**
 * Leaves room for the slowest simulated answer, that of checkTheNetwork, which takes up to 20 s.
 */
const A_CALL_TAKES_AT_MOST_MILLISECONDS = 40 * SECOND;
const TO = {
  publishAddress: 'rtmps://wowza.example/live/abc',
  publishUser: 'officer',
  publishPassword: 'cathedral',
};
const COUNCIL = 'abc';
const VORBELS = 'https://vorbels.example';

/**
 * Stands in a list of choices for pressing nothing.
 */
const leaveIt = () => {};

/**
 * Gives the names in text order. A folder that cannot be read, as before the first recording,
 * counts as holding none.
 */
export function recordingsIn(runFolder: string): string[] {
  try {
    return readdirSync(recordingsFolder(runFolder)).sort();
  } catch {
    return [];
  }
}

export function createOfficer(
  surroundings: Surroundings,
  captureNow: () => SimulatedCapture,
  promises: Promises,
): Officer {
  const { time, random, computer, vorbels, log, broken } = surroundings;
  // Keeps the capture that was asked, since captureNow may give another one by the time an answer
  // comes.
  type Call = { readonly name: string; readonly askedAt: number; readonly of: SimulatedCapture };
  const callsInHand = new Set<Call>();
  let beingResumed: { readonly recording: string; readonly by: SimulatedCapture } | null = null;

  /** Null when the capture was lost meanwhile. */
  async function ask(
    name: string,
    call: (host: SimulatedCapture['host']) => Answered,
  ): Promise<CaptureAnswer | null> {
    // Runs without a pause up to the await, so the host is called before ask returns to its
    // caller. When the capture dies, its answer may never come; lookForCallsNotAnswered then takes
    // the call out of the set.
    const asked: Call = { name, askedAt: time.now(), of: captureNow() };
    callsInHand.add(asked);
    log(`the officer: ${name}`);
    const answer = await call(asked.of.host);
    callsInHand.delete(asked);
    if (!asked.of.isAlive) return null;
    log(`the answer to ${name}: ${answer.ok ? 'ok' : answer.message}`);
    return answer;
  }

  // Makes a press without arguments, which fits the lists that random.oneOf draws from. It does
  // not wait for the answer.
  const press = (name: string, call: (host: SimulatedCapture['host']) => Answered) => () =>
    void ask(name, call);

  // A Stop counts for the recording in the status and for one that this same capture is still
  // resuming, which the status may not show yet. Both are noted at once, without waiting for the
  // answer.
  function stop(): void {
    const capture = captureNow();
    const takenUp = beingResumed?.by === capture ? beingResumed.recording : null;
    const recordings = [capture.status.recording, takenUp].filter((id) => id !== null);
    // Must be read before the host is called, so that the writes the Stop asks for get higher
    // numbers. With 5 asked before, its first write is number 6: if the capture is lost while
    // settled is still 5, promises forget the Stop, and from 6 on they hold to it.
    const { asked } = capture.writesOfNotes();
    void ask('stop', (host) => host.stop(random.chance(0.1), 'broadcastPage'));
    for (const id of recordings) promises.stopAnswered(id, capture, asked);
    vorbels.meeting.action = 'idle';
  }

  async function resume(recording: string): Promise<void> {
    // Read before the press, as a Stop can arrive while the resume is under way, and the line
    // below plans one in about a tenth of cases. Only a recording stopped earlier must be refused.
    const wasStopped = promises.isStopped(recording);
    beingResumed = { recording, by: captureNow() };
    if (random.chance(0.1)) time.after(random.between(0, 2 * SECOND), stop);
    const answer = await ask(`resume ${recording}`, (host) => host.resume(recording, VORBELS));
    beingResumed = null;
    if (wasStopped && answer?.ok) broken('a Stop that was answered is never carried on');
  }

  // Each press makes a new meeting with the next number, idle until startTheMeeting sets it
  // streaming.
  function prepare(): void {
    const meetingId = vorbels.meeting.id + 1;
    vorbels.meeting = { id: meetingId, action: 'idle', startedAtMs: 0 };
    const meeting = { council: COUNCIL, meetingId, meetingTitle: 'Planning' };
    void ask('prepare', (host) => host.prepare({ ...TO, ...meeting, vorbelsAddress: VORBELS }));
  }

  // The stream begins 50 ms to 3 s after the press. In about three of ten cases goLive is never
  // pressed, and the capture has only its watch on vorbels to learn of the start.
  function startTheMeeting(): void {
    void ask('startAsked', (host) => host.startAsked());
    time.after(random.between(50, 3 * SECOND), () => {
      vorbels.meeting.action = 'streaming';
      vorbels.meeting.startedAtMs = computer.wallClockMilliseconds();
      if (random.chance(0.7)) void ask('goLive', (host) => host.goLive());
    });
  }

  function pauseOrGoOn(): void {
    const { paused } = captureNow().status;
    vorbels.meeting.action = paused ? 'streaming' : 'paused';
    if (paused) void ask('endThePause', (host) => host.endThePause(random.chance(0.2)));
    else void ask('pause', (host) => host.pause());
  }

  // Input 1 is always among the choices, so there is something to press even when the list is
  // empty, and an input that is not listed can be asked for.
  function chooseAnInput(): void {
    const ids = captureNow().status.inputs.map(({ id }) => id);
    const input = random.oneOf([1, ...ids]);
    void ask(`chooseInput ${input}`, (host) => host.chooseInput(input));
  }

  const connect = press('connect', (host) => host.connect(TO));
  const carryOn = press('carryOnAfterTheQuestion', (host) => host.carryOnAfterTheQuestion(TO));
  // The answer is drawn anew at each press, because this function runs only then.
  const stillGoingOn = press('stillGoingOn', (host) =>
    host.stillGoingOn(random.oneOf([true, false])),
  );
  const giveUp = press('giveUp', (host) => host.giveUp());
  const recordOnly = press('recordOnly', (host) => host.recordOnly(COUNCIL));
  const sendATest = press('sendATest', (host) => host.sendATest(10));
  const holdMute = press('holdMute', (host) => host.holdMute());
  const adjourn = press('adjournmentSoundOn', (host) => host.adjournmentSoundOn());
  const endTheAdjournment = press('adjournmentSoundOff', (host) => host.adjournmentSoundOff());

  return {
    stop,
    resume,

    // An entry that is repeated in a list is drawn more often. When idle with a lost recording, 80
    // of 100 presses resume it, 16 prepare and 4 record only.
    pressWhatIsOffered() {
      const { status } = captureNow();
      // Takes the last name for which no Stop was noted. A recording that ended in another way
      // still counts as lost here and may be resumed.
      const lost = recordingsIn(computer.runFolder).findLast((id) => !promises.isStopped(id));
      if (status.phase === 'idle') {
        if (lost !== undefined && random.chance(0.8)) void resume(lost);
        else random.oneOf([prepare, prepare, prepare, prepare, recordOnly])();
      } else if (status.phase === 'prepared') {
        random.oneOf([startTheMeeting, startTheMeeting, startTheMeeting, sendATest])();
      } else if (status.phase === 'live') {
        // Drawn first and then given one place of seven, so a live meeting is stopped by about one
        // press in 21, and mostly lasts a while.
        const rarely = random.oneOf([stop, chooseAnInput, chooseAnInput]);
        random.oneOf([
          pauseOrGoOn,
          holdMute,
          adjourn,
          endTheAdjournment,
          rarely,
          leaveIt,
          leaveIt,
        ])();
      } else if (status.phase === 'resuming') {
        const goOn = status.answerWanted === null ? connect : carryOn;
        random.oneOf([goOn, goOn, goOn, goOn, stillGoingOn, stop, giveUp])();
      } else {
        random.oneOf([stop, chooseAnInput, chooseAnInput])();
      }
    },

    pressAnythingAtAll() {
      // Without any recording the made-up name is used, so resume is also tried on one that does
      // not exist.
      const [recording = `${COUNCIL}-1-20261014T140000Z`] = recordingsIn(computer.runFolder);
      const network = { council: COUNCIL, uploadAddress: 'https://uploads.example' };
      random.oneOf<() => void>([
        prepare,
        recordOnly,
        () => void resume(recording),
        startTheMeeting,
        press('goLive', (host) => host.goLive()),
        pauseOrGoOn,
        stop,
        connect,
        carryOn,
        stillGoingOn,
        giveUp,
        press('letTheRecordingGo', (host) => host.letTheRecordingGo()),
        chooseAnInput,
        sendATest,
        press('endTheTest', (host) => host.endTheTest()),
        press('letGoOfMute', (host) => host.letGoOfMute()),
        press('checkTheNetwork', (host) =>
          host.checkTheNetwork({ ...TO, ...network, vorbelsAddress: VORBELS }),
        ),
      ])();
    },

    lookForCallsNotAnswered() {
      for (const call of callsInHand) {
        // The wait counts from the press or from when the computer last began to run again,
        // whichever is later, because a sleeping computer answers nothing. A call of second 100
        // with a wake at second 130 is reported after second 170.
        const since = Math.max(call.askedAt, computer.runsSince());
        if (!call.of.isAlive) callsInHand.delete(call);
        else if (time.now() - since > A_CALL_TAKES_AT_MOST_MILLISECONDS) {
          broken(`every call is answered: ${call.name}`);
        }
      }
    },
  };
}
