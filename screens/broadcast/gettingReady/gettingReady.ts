/**
 * What the screen before going live says, for a meeting from this device or from another system.
 */
import type { CaptureWarning } from '../../../protocol/captureProtocol.ts';
import type { AnotherSystemBroadcastState } from '../anotherSystem/anotherSystemBroadcast.ts';
import type { StreamedMeetingStep } from '../anotherSystem/streamedMeeting.ts';
import type { ShownCheck } from '../checks/ChecksList.tsx';
import type { BroadcastControllerState, BroadcastStep } from '../controller/controllerState.ts';
import { isStreamingOrPaused } from '../../../protocol/controlRow.ts';
import { isSendingATest } from '../testBroadcast/testBroadcast.ts';
import {
  ANOTHER_SYSTEM_CHECK_NAMES,
  ANOTHER_SYSTEM_NETWORK_LINES,
  MESSAGE_NO_LONGER_PREPARED,
  MESSAGE_NOTHING_ARRIVING_YET,
  MESSAGE_READY_TO_GO_LIVE,
  MESSAGE_SOUND_ARRIVING,
  MESSAGE_STARTING_THE_MEETING,
} from '../words/anotherSystem.ts';
import { LINK_IN_WORDS, MESSAGE_CAPTURE_NOT_ANSWERING } from '../words/capture.ts';
import { CHECKS_IN_WORDS, checkRows } from '../words/checks.ts';
import { BROADCASTING_ELSEWHERE_WORDS } from '../words/page.ts';
import { TEST_BROADCAST_WORDS } from '../words/testBroadcast.ts';
import { meetingName } from '../../words/names.ts';

export type GettingReady = {
  meetingId: number;
  meeting: string;
  busy: BroadcastStep | StreamedMeetingStep | null;
  isConnected: boolean;
  isAnswering: boolean;
  isTestUnderWay: boolean;
  isGoLiveOffered: boolean;
  says: string;
};

/**
 * `elsewhere` is given when the sound comes from another system, whose connection this device can't
 * check.
 */
export function gettingReady(
  state: BroadcastControllerState,
  elsewhere: AnotherSystemBroadcastState | null,
  isASwitchChanging: boolean,
): GettingReady {
  const { capture } = state;
  const { meetingId, meetingTitle } = elsewhere ?? capture;
  const busy = (elsewhere ?? state).busy;
  const isConnected = elsewhere !== null || capture.link === 'connected';
  const isAnswering = elsewhere !== null || !state.captureNotAnswering;
  const isTestUnderWay = elsewhere === null && isSendingATest(capture);
  const isEndingOrStarting = busy === 'cancelling' || busy === 'starting' || busy === 'handingOver';
  return {
    meetingId,
    meeting: meetingName(meetingTitle, meetingId),
    busy,
    isConnected,
    isAnswering,
    isTestUnderWay,
    isGoLiveOffered:
      isConnected && isAnswering && !isEndingOrStarting && !isASwitchChanging && !isTestUnderWay,
    says: elsewhere ? otherSystemSays(elsewhere) : gettingReadyStatusLine(state),
  };
}

function gettingReadyStatusLine(state: BroadcastControllerState): string {
  if (state.busy === 'starting') return MESSAGE_STARTING_THE_MEETING;
  if (state.captureNotAnswering) return MESSAGE_CAPTURE_NOT_ANSWERING;
  if (isSendingATest(state.capture)) return TEST_BROADCAST_WORDS.statusWhileSending;
  // Another device has taken the meeting live, perhaps one in this very room.
  if (state.row && isStreamingOrPaused(state.row)) return BROADCASTING_ELSEWHERE_WORDS.status;
  return LINK_IN_WORDS[state.capture.link];
}

/** Leaves out warnings about the microphone, which are shown beside it. */
export function checksOfThisDevice(state: BroadcastControllerState): {
  checks: ShownCheck[];
  ofTheMicrophone: readonly CaptureWarning[];
  atTheEnd: readonly CaptureWarning[];
} {
  const { rows: all, atTheEnd } = checkRows(state.capture, state.captureNotAnswering);
  // A browser keeps no recording, so it must not show a check for one.
  const rows = all.filter(({ check }) => !(state.fromABrowser && check === 'recording'));
  const checks = rows.map(({ check, mark, word, line, warnings }) => ({
    name: CHECKS_IN_WORDS[check],
    mark,
    word,
    line,
    warnings: check === 'microphone' ? [] : warnings,
  }));
  const microphone = rows.find(({ check }) => check === 'microphone');
  return { checks, ofTheMicrophone: microphone?.warnings ?? [], atTheEnd };
}

export function checksOfAnotherSystem(elsewhere: AnotherSystemBroadcastState): ShownCheck[] {
  return [
    { name: ANOTHER_SYSTEM_CHECK_NAMES.network, ...networkNow(elsewhere) },
    { name: ANOTHER_SYSTEM_CHECK_NAMES.arriving, ...arrivingNow(elsewhere) },
  ];
}

function networkNow({ reachesVorbels }: AnotherSystemBroadcastState): Omit<ShownCheck, 'name'> {
  const lines = ANOTHER_SYSTEM_NETWORK_LINES;
  if (reachesVorbels === null) return { mark: 'none', word: 'Checking', line: lines.checking };
  return reachesVorbels
    ? { mark: 'tick', word: 'OK', line: lines.reached }
    : { mark: 'warning', word: 'Trying again', line: lines.notReached };
}

function arrivingNow(elsewhere: AnotherSystemBroadcastState): Omit<ShownCheck, 'name'> {
  if (elsewhere.noLongerPrepared) {
    return { mark: 'warning', word: 'Check', line: MESSAGE_NO_LONGER_PREPARED };
  }
  return elsewhere.arriving
    ? { mark: 'tick', word: 'OK', line: MESSAGE_SOUND_ARRIVING }
    : { mark: 'none', word: 'Waiting', line: MESSAGE_NOTHING_ARRIVING_YET };
}

function otherSystemSays({ busy }: AnotherSystemBroadcastState): string {
  return busy === 'starting' ? MESSAGE_STARTING_THE_MEETING : MESSAGE_READY_TO_GO_LIVE;
}
