/** What the host makes of vorbels's answers about the broadcast under way. */
import { isLiveFor, isStreamingMeeting, type ControlRow } from '../../../../protocol/controlRow.ts';
import { ANSWER_FRESH_FOR_MILLISECONDS } from '../../onAir/onAirJudge.ts';
import { isForARunningMeeting, type VorbelsStreamAnswer } from '../../onAir/streamAnswer.ts';
import type { VorbelsWatchListener } from '../../onAir/vorbelsWatch.ts';
import {
  hearOfTheRow,
  hearOfTheStream,
  keepTheStreamQuestion,
  takeTheStreamQuestion,
  type StreamQuestion,
} from '../broadcast/heardFromVorbels.ts';
import type { HostBroadcast } from '../broadcast/hostBroadcast.ts';
import { seeVorbelsDropTheMeeting } from '../broadcast/seenSinceGoingLive.ts';
import { goLiveBecause } from '../course/takingLive.ts';
import { MILLISECONDS_IN_A_TICK, type Host } from '../host.ts';
import { timeSince } from '../losses/clocks.ts';
import { lookAtTheClocks } from '../losses/missedTicks.ts';
import { judgeWhatTheOfficerIsTold } from './onAirAsTold.ts';
import { noteWhenTheBroadcastStarted } from './startAtVorbels.ts';
import { tellTheScreens } from '../status.ts';

/**
 * Used both in the log and as the reason given to the core for connecting again.
 */
const NOTHING_ARRIVES = 'vorbels reads nothing arriving on two checks running';

/** A watch is shut down with its broadcast, so every answer is for the one under way. */
export function vorbelsListenerOf(host: Host): VorbelsWatchListener {
  // Gives null both when there is no broadcast and when the one there has a reason to end, so late
  // answers change nothing in an ending broadcast.
  const notEnding = () => (host.broadcast?.ending.because === null ? host.broadcast : null);
  return {
    onStreamAsked() {
      // The clocks are read first: ticks missed before the question do not count against its
      // answer.
      lookAtTheClocks(host);
      if (host.broadcast === null) return;
      // The count of missed ticks is kept with the moment of asking, so that isFresh can tell
      // whether a gap was found between question and answer.
      keepTheStreamQuestion(host.broadcast.heard, {
        askedAt: host.lastLook,
        ticksMissedBefore: host.ticksMissedFound,
      });
    },
    onStreamAnswer(answer) {
      lookAtTheClocks(host);
      const broadcast = notEnding();
      if (broadcast === null) return;
      const question = takeTheStreamQuestion(broadcast.heard);
      // An answer with no question kept is not taken either, since nothing tells how long it was
      // on its way.
      const isTaken = answer !== null && question !== null && isFresh(host, question);
      // An answer that isn't taken is passed on as null, so the meeting is still judged and the
      // last good answer goes on ageing.
      if (broadcast.phase === 'live') streamAnswered(host, broadcast, isTaken ? answer : null);
    },
    onControlRow(row, questionNumber) {
      lookAtTheClocks(host);
      const broadcast = notEnding();
      if (broadcast === null) return;
      // No row is no news of the meeting, so its status stays as it is. It only counts as an
      // answer that didn't give the start, which sets the wait for the next asking.
      if (row === null) noteWhenTheBroadcastStarted(host, broadcast, null);
      else rowAnswered(host, broadcast, row, questionNumber);
    },
    onAnswerAboutTheStart(row) {
      const broadcast = notEnding();
      if (broadcast !== null) noteWhenTheBroadcastStarted(host, broadcast, row);
    },
  };
}

/** An answer that waited out a gap, or was long on its way, speaks of another moment. */
function isFresh(host: Host, question: StreamQuestion): boolean {
  // If 3 missed ticks had been found at the asking and 4 are found now, a gap lies between the two
  // and the answer is dropped, however short the time by the clocks.
  if (question.ticksMissedBefore !== host.ticksMissedFound) {
    host.parts.log(
      "vorbels' answer to a question asked before the gap is not taken (ticks late or missed); the next question's answer is",
    );
    return false;
  }
  const { byTheClocks } = timeSince(host.parts, question.askedAt);
  // An answer that took exactly the limit is still fresh; one millisecond more is not.
  if (byTheClocks <= ANSWER_FRESH_FOR_MILLISECONDS) return true;
  host.parts.log(
    `vorbels took ${byTheClocks} ms to answer, more than the ${ANSWER_FRESH_FOR_MILLISECONDS} ms an answer is fresh for: vorbels slow to answer, so its answer is not taken; the next question's answer is`,
  );
  return false;
}

/**
 * A null answer skips the hearing but not the judging: the status can fall to 'notConfirmed'
 * simply because time has passed.
 */
function streamAnswered(
  host: Host,
  broadcast: HostBroadcast,
  answer: VorbelsStreamAnswer | null,
): void {
  if (answer !== null) {
    // The answer is heard before the judging below, which reads it and its age from
    // broadcast.heard.
    hearOfTheStream(broadcast.heard, answer, host.lastLook);
    const isRunning = isForARunningMeeting(answer);
    if (isRunning) connectAgainIfNothingArrives(host, broadcast, answer);
    // Once vorbels has dropped this meeting, what runs may be another one.
    if (!isRunning || !broadcast.heard.stillHasTheMeeting)
      broadcast.watch.askForTheControlRowOnce();
  }
  judgeWhatTheOfficerIsTold(host, broadcast);
  tellTheScreens(host);
}

function connectAgainIfNothingArrives(
  host: Host,
  broadcast: HostBroadcast,
  answer: VorbelsStreamAnswer,
): void {
  // Without a connection it is natural that nothing arrives, so such answers are kept from the
  // rule.
  if (broadcast.connection.link !== 'connected') return;
  const rule = broadcast.heard.quietConnectionRule;
  // The rule gets the time connected as well, since a new connection is left time to settle. Two
  // answers from one check of vorbels do not set it off; a second check that also reads nothing
  // does.
  if (!rule.takeAnAnswer(answer, broadcast.connection.ticksConnected * MILLISECONDS_IN_A_TICK))
    return;
  host.parts.log(
    `connected, and ${NOTHING_ARRIVES}: connecting again; the next connection is left ${rule.settlingMilliseconds() / 1000} s to settle before this is asked again`,
  );
  host.core.connectAgain(NOTHING_ARRIVES);
}

/**
 * While live, a row confirms or withdraws the meeting. While prepared, it can take the meeting
 * live, but only once the start has been asked for. In every other phase it is ignored.
 */
function rowAnswered(
  host: Host,
  broadcast: HostBroadcast,
  row: ControlRow,
  questionNumber: number,
): void {
  const { meetingId } = broadcast.meeting;
  if (broadcast.phase === 'live') {
    // Question numbers grow, so a number up to the one kept at going live belongs to a row asked
    // for earlier. Such a row may still say idle and would wrongly report the meeting as dropped.
    if (questionNumber <= broadcast.heard.rowQuestionsBeforeGoingLive) {
      host.parts.log(
        "vorbels' control row, asked for before the meeting went live, is not taken now that it is live",
      );
      return;
    }
    // vorbels shows a meeting that this device pauses as paused, not as streaming.
    const mayBePaused =
      broadcast.instead.paused !== null ||
      questionNumber <= broadcast.heard.rowQuestionsBeforeThePauseEnded;
    // The looser isLiveFor is used during a pause made here, and for rows asked for before that
    // pause ended. In all other cases a paused row doesn't count as showing the meeting.
    const showsIt = (mayBePaused ? isLiveFor : isStreamingMeeting)(row, meetingId);
    // Only the change from shown to not shown is logged and recorded, so repeated rows without the
    // meeting add nothing.
    if (broadcast.heard.stillHasTheMeeting && !showsIt) {
      host.parts.log("vorbels' control row no longer shows this meeting being broadcast");
      seeVorbelsDropTheMeeting(broadcast.sinceGoingLive);
    }
    // Tells a meeting that vorbels still has but shows as paused from one that it has dropped
    // altogether.
    const isPausedElsewhere = !showsIt && isLiveFor(row, meetingId);
    hearOfTheRow(broadcast.heard, { showsTheMeeting: showsIt, isPausedElsewhere });
    noteWhenTheBroadcastStarted(host, broadcast, row);
    judgeWhatTheOfficerIsTold(host, broadcast);
    tellTheScreens(host);
    return;
  }
  const ticksSinceStartAsked =
    broadcast.phase === 'prepared' ? broadcast.start.ticksSinceAsked : null;
  // Null means that nobody has asked for the start, or that the phase isn't 'prepared'. A row
  // alone then never takes the meeting live.
  if (ticksSinceStartAsked === null || !isStreamingMeeting(row, meetingId)) return;
  // The time since the start was asked for is handed on as already missed: 7 ticks of 1000 ms give
  // 7000 ms.
  const alreadyGone = ticksSinceStartAsked * MILLISECONDS_IN_A_TICK;
  // Going live can be held back, for one when Wowza has not accepted the broadcast. No start is
  // noted then, and a later row can try again.
  if (goLiveBecause(host, broadcast, 'vorbels shows the meeting started', alreadyGone)) {
    noteWhenTheBroadcastStarted(host, broadcast, row);
  }
}
