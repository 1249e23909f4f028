/**
 * In which state each call acts. In every other it is taken and does nothing, or is refused with a
 * sentence for the officer. The calls that are not here (stop, status, power, stopEverything and
 * endTheTest) are taken in every state.
 */
import type { CaptureAnswer } from '../../../protocol/captureProtocol.ts';
import {
  MESSAGE_NETWORK_BEING_TESTED,
  MESSAGE_NOT_TESTED_WHILE_BROADCASTING,
} from '../networkCheck/networkCheck.ts';
import {
  MESSAGE_ALREADY_AT_WORK,
  MESSAGE_ALREADY_BROADCASTING,
  MESSAGE_NOT_LIVE_NOW,
  MESSAGE_TEST_ONLY_BEFORE_GOING_LIVE,
  refuse,
  TAKEN,
} from './answers.ts';
import type { BroadcastPhase } from './broadcast/standing.ts';
import { stateInWords, type Host } from './host.ts';
import { whyItIsNotLetGo } from './losses/lostMeetings.ts';

/**
 * The first three are not phases: two hold while there is no broadcast, and 'ending' hides the
 * phase of one that has a reason to end.
 */
type State = 'idle' | 'choosing' | 'ending' | BroadcastPhase;

/**
 * One row of the table that turnedAway reads. The row decides both whether the call acts and how
 * it is answered when it doesn't.
 */
type Operation = {
  /**
   * States left out here turn the call away, so a new phase is closed to every operation until it
   * is added to the lists.
   */
  readonly actsWhile: readonly State[];
  /** The log's line when it doesn't act. */
  readonly log: (state: string, host: Host, given: unknown) => string;
  /**
   * The sentence for the officer in every state where the call doesn't act. Without it the call is
   * answered as taken, though nothing is done, unless the next field applies.
   */
  readonly refusal?: string;
  /** Refused only while the room is recorded alone, which is never a live meeting. */
  readonly refusalWhileRecordingOnly?: string;
  /**
   * The log's line when a network check refuses this start: two publishes must never meet at Wowza.
   */
  readonly heldBackByTheNetworkCheck?: string;
};

/**
 * The satisfies check holds each row to Operation but keeps the exact keys, from which
 * OperationName is made. A misspelt name in a call to turnedAway then fails to compile.
 */
const OPERATIONS = {
  prepare: {
    actsWhile: ['idle'],
    refusal: MESSAGE_ALREADY_BROADCASTING,
    log: () => 'asked to prepare a broadcast while one is under way: refused',
    heldBackByTheNetworkCheck:
      'asked to prepare a broadcast while the network is being tested: refused',
  },
  recordOnly: {
    actsWhile: ['idle'],
    refusal: MESSAGE_ALREADY_AT_WORK,
    log: (state) => `asked to record the room only while ${state}: refused`,
    heldBackByTheNetworkCheck:
      'asked to record the room only while the network is being tested: refused',
  },
  // A meeting lost is carried on whatever is running, the network check too.
  resume: {
    actsWhile: ['idle'],
    refusal: MESSAGE_ALREADY_BROADCASTING,
    log: () => 'asked to carry a meeting on while a broadcast is under way: refused',
  },
  checkTheNetwork: {
    actsWhile: ['idle'],
    refusal: MESSAGE_NOT_TESTED_WHILE_BROADCASTING,
    log: (state) => `asked to test the network while ${state}: refused`,
  },
  sendATest: {
    actsWhile: ['prepared'],
    refusal: MESSAGE_TEST_ONLY_BEFORE_GOING_LIVE,
    log: (state) => `asked to send a test while ${state}: refused`,
  },
  startAsked: {
    actsWhile: ['prepared'],
    refusalWhileRecordingOnly: MESSAGE_NOT_LIVE_NOW,
    // Asked again once live, this is answered as taken, so a repeated press brings no error. Only
    // a room recorded alone gets the sentence.
    log: (state) => `asked to watch for the start while ${state}: nothing done`,
  },
  goLive: {
    actsWhile: ['prepared'],
    refusalWhileRecordingOnly: MESSAGE_NOT_LIVE_NOW,
    log: (state) => `asked to go live while ${state}: nothing done`,
  },
  connect: {
    actsWhile: ['resuming'],
    refusalWhileRecordingOnly: MESSAGE_NOT_LIVE_NOW,
    log: (state) => `asked to connect while ${state}: nothing done`,
  },
  carryOnAfterTheQuestion: {
    actsWhile: ['resuming'],
    // Has no refusal of any kind, so a press that comes too late is logged and answered as taken,
    // even while only recording.
    log: (state) => `the officer's Carry on broadcasting came while ${state}: nothing done`,
  },
  stillGoingOn: {
    actsWhile: ['resuming'],
    log: (state) => `told that the meeting is still going on while ${state}: nothing done`,
  },
  giveUp: {
    actsWhile: ['resuming'],
    refusalWhileRecordingOnly: MESSAGE_NOT_LIVE_NOW,
    log: (state) => `asked to give up while ${state}: nothing done`,
  },
  letTheRecordingGo: {
    actsWhile: ['resuming'],
    // The only line that needs the host: it adds why the recording is not let go.
    log: (state, host) =>
      `asked to let the recording go while ${state}${whyItIsNotLetGo(host)}: nothing done`,
  },
  chooseInput: {
    actsWhile: ['prepared', 'live', 'resuming', 'recordingOnly'],
    // The input asked for goes into the line as JSON, so that a value of the wrong type can be
    // seen for what it is.
    log: (state, _host, given) =>
      `asked to choose the input ${JSON.stringify(given)} while ${state}: nothing done`,
  },
  pause: {
    actsWhile: ['live'],
    refusal: MESSAGE_NOT_LIVE_NOW,
    log: (state) => `asked to pause while ${state}: nothing done`,
  },
  endThePause: {
    actsWhile: ['live'],
    refusal: MESSAGE_NOT_LIVE_NOW,
    log: (state) => `asked to end the pause while ${state}: nothing done`,
  },
  holdMute: {
    actsWhile: ['live'],
    refusal: MESSAGE_NOT_LIVE_NOW,
    // Holding needs a live meeting, but letting go also acts while resuming. A Mute held as the
    // meeting was lost could otherwise not be released until it is live again.
    log: (state) => `asked to hold Mute while ${state}: nothing done`,
  },
  letGoOfMute: {
    actsWhile: ['live', 'resuming'],
    refusalWhileRecordingOnly: MESSAGE_NOT_LIVE_NOW,
    log: (state) => `asked to let go of Mute while ${state}: nothing done`,
  },
  adjournmentSoundOn: {
    actsWhile: ['live'],
    refusal: MESSAGE_NOT_LIVE_NOW,
    log: (state) => `asked to play the adjournment sound while ${state}: nothing done`,
  },
  adjournmentSoundOff: {
    actsWhile: ['live'],
    refusalWhileRecordingOnly: MESSAGE_NOT_LIVE_NOW,
    // Switching off is gentler than switching on: outside a live meeting it is answered as taken,
    // where switching on is refused.
    log: (state) => `asked to switch the adjournment sound off while ${state}: nothing done`,
  },
} satisfies Record<string, Operation>;

export type OperationName = keyof typeof OPERATIONS;

/** The answer of a call that does not act now, or null for one that does. */
export function turnedAway(host: Host, name: OperationName, given?: unknown): CaptureAnswer | null {
  // The wider type is needed to read the optional fields, which many rows leave out.
  const operation: Operation = OPERATIONS[name];
  const { log } = host.parts;
  // Asked before the state, because a network check can run with no broadcast. The state would
  // then be 'idle', and 'prepare' would be let through.
  if (host.networkCheckRunning && operation.heldBackByTheNetworkCheck !== undefined) {
    return refuse(log, operation.heldBackByTheNetworkCheck, MESSAGE_NETWORK_BEING_TESTED);
  }
  if (operation.actsWhile.includes(stateOf(host))) return null;
  // The log gets the state in words, while the decision above is made on stateOf.
  log(operation.log(stateInWords(host), host, given));
  const isRecordingOnly = host.broadcast?.phase === 'recordingOnly';
  // For goLive, a room recorded alone gives MESSAGE_NOT_LIVE_NOW, while a meeting already live
  // gives undefined and so TAKEN. The phase is read directly, so a recording that is ending still
  // gets the sentence.
  const message =
    operation.refusal ?? (isRecordingOnly ? operation.refusalWhileRecordingOnly : undefined);
  return message === undefined ? TAKEN : { ok: false, message };
}

function stateOf({ broadcast, choosingTheSource }: Host): State {
  // Choosing the source counts only while there is no broadcast, and it keeps a second start from
  // being let in meanwhile.
  if (broadcast === null) return choosingTheSource ? 'choosing' : 'idle';
  // A reason to end outranks the phase: a live meeting that is ending takes no more calls that act
  // while live.
  return broadcast.ending.because === null ? broadcast.phase : 'ending';
}
