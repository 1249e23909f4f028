/**
 * Makes sure that vorbels has the stop of a recording's broadcast. A stop ends whatever the council is
 * broadcasting, with no check at vorbels: so one is sent only when the control row, just read, shows
 * this very broadcast.
 */
import { meetingNamed, type ControlRow } from '../../../protocol/controlRow.ts';
import type { RecordingInHand } from '../recordings/recordingAsItStands.ts';
import { showsOf } from '../vorbels/finishingAnswers.ts';
import { someoneAt, type SomeoneAtTheCouncil } from './signedIn.ts';
import {
  letGoIfTheCaptureHolds,
  say,
  waits,
  type RecordingLeft,
  type RunContext,
} from './runContext.ts';

/**
 * Null once vorbels has the stop, which the caller notes. `mayStopIt` says that the meeting was
 * ended here, or that nobody came back to it.
 */
export async function makeSureVorbelsHasTheStop(
  run: RunContext,
  recording: RecordingInHand,
  mayStopIt: boolean,
): Promise<RecordingLeft | null> {
  const { council, meetingId, lastStartedAtMs: startedAtMs } = recording.notes;
  let row = await rowOf(council, run);
  let someone: SomeoneAtTheCouncil | null = null;
  if (mayStopIt && row && showsOf(row, meetingId, startedAtMs) === 'thisBroadcastOnAir') {
    const found = await someoneAt(council, run, recording);
    if (typeof found === 'string') return found;
    someone = found;
    // That question can take a minute, in which another meeting may have begun.
    row = await rowOf(council, run);
  }
  if (row === null) {
    const saying = 'vorbels did not say what the council is broadcasting: trying later';
    return waits(run, recording, 'ondraval', saying);
  }

  switch (showsOf(row, meetingId, startedAtMs)) {
    case 'nothingOnAir':
      return sayThatItHasTheStop(run, recording, 'vorbels has the stop');
    case 'anotherMeetingOnAir':
      return sayThatItHasTheStop(
        run,
        recording,
        `vorbels is broadcasting another meeting (${meetingNamed(row)}), so it has the stop for this one`,
      );
    case 'aBroadcastNotKnownToBeThisOne':
      say(
        run,
        recording,
        `${whatIsSeenOf(row, startedAtMs)}: it is not known to be this broadcast, so no stop is sent ` +
          'and nothing is noted. Looking again later',
      );
      return waits(run, recording, 'ondraval');
    case 'thisBroadcastOnAir':
      break;
  }
  if (someone !== null) return sendTheStop(run, recording, someone);
  say(
    run,
    recording,
    'vorbels still shows the meeting being broadcast, and nobody here stopped it: waiting',
  );
  return waits(run, recording, 'ondraval');
}

/** Null when vorbels does not say. */
export async function rowOf(council: string, run: RunContext): Promise<ControlRow | null> {
  return run.vorbelsDidNotAnswer ? null : run.vorbels.controlRow(council);
}

async function sendTheStop(
  run: RunContext,
  recording: RecordingInHand,
  { token }: SomeoneAtTheCouncil,
): Promise<RecordingLeft | null> {
  if (run.parts.broadcasting()) return 'toComeBackTo';
  await letGoIfTheCaptureHolds(run, recording.id);
  const { council, meetingId } = recording.notes;
  switch (await run.vorbels.stop(token, council, meetingId)) {
    case 'stopped':
      return sayThatItHasTheStop(
        run,
        recording,
        'vorbels still showed it being broadcast, and has now been sent the stop',
      );
    case 'sessionEnded':
      run.signIn = null;
      say(
        run,
        recording,
        'vorbels would not take the stop, because the session has ended: waiting for a sign-in',
      );
      return waits(run, recording, 'signIn');
    case 'meetingUnknown':
    case 'notSaid':
      break;
  }
  say(run, recording, 'vorbels did not take the stop: trying later');
  return waits(run, recording, 'ondraval');
}

function sayThatItHasTheStop(run: RunContext, recording: RecordingInHand, what: string): null {
  say(run, recording, what);
  return null;
}

function whatIsSeenOf(row: ControlRow, startedAtMs: number): string {
  const what =
    meetingNamed(row) === null
      ? 'a broadcast that names no meeting going on'
      : 'the meeting being broadcast';
  const begun =
    row.startedAtMs !== null ? `begun at ${row.startedAtMs}` : 'with no time for its start';
  const own =
    startedAtMs > 0
      ? `this recording's broadcast began at ${startedAtMs}`
      : "when this recording's broadcast began was never noted";
  return `vorbels shows ${what} (${row.action}), ${begun}, where ${own}`;
}
