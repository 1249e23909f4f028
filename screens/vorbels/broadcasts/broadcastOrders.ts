/** The orders that take a council's meeting on and off the air. */
import { type VorbelsAnswer, callVorbels, postToVorbels } from '../client/callVorbels.ts';
import { notUnderstood, refusalWord } from '../client/refusals.ts';
import { booleanOrNull, onOffOrNull } from '../client/values.ts';
import { VorbelsError } from '../client/vorbelsError.ts';
import type { TeamsRelay } from './streamHealth.ts';
import type { VorbelsSession } from '../client/vorbelsSession.ts';

export const TEAMS_SOUND_NOT_TAKEN_TEXT =
  'Ondraval could not start taking the sound from Teams, so the meeting is not live. Try Go live again. If it fails again, contact support.';

/**
 * The keys are vorbels's messages, matched to the letter. The values make up the type of `said` in
 * resumeMeeting, so a new entry here widens what its callers must handle.
 */
const RESUMED = {
  'Broadcast Resumed': 'resumed',
  'Broadcast Started': 'startedAgain',
  'Broadcast Already Running': 'alreadyRunning',
} as const;

export async function prepareMeeting(session: VorbelsSession, meetingId: number): Promise<void> {
  await postToVorbels(session, '/ctrl/prepare', { eventid: meetingId });
}

export async function unprepareMeeting(session: VorbelsSession): Promise<void> {
  await postToVorbels(session, '/ctrl/unprepare', {});
}

/**
 * Resolves only when vorbels accepts the start. The two refusals about Teams get a sentence of
 * their own, and other errors pass through unchanged.
 */
export async function startMeeting(
  session: VorbelsSession,
  meetingId: number,
  { teams = false, video }: { teams?: boolean; video?: boolean } = {},
): Promise<{ reachesListeners: boolean }> {
  // Leaving `video` out and passing false are different orders: undefined sends no such field,
  // false sends 0.
  const sendsVideo = video === undefined ? {} : { video: video ? 1 : 0 };
  // With Teams the field is always sent, so `{ teams: true }` becomes `teams: 1, video: 1`, and
  // only an explicit false gives 0.
  const from = teams ? { teams: 1, video: video === false ? 0 : 1 } : sendsVideo;
  const order = { eventid: meetingId, ...from };
  try {
    return {
      reachesListeners: reachesListeners(await postToVorbels(session, '/ctrl/start', order)),
    };
  } catch (error) {
    const word = refusalWord(error);
    const isOfTeams = word === 'Teams Relay Not Started' || word === 'Teams Relay Not Set Up';
    if (!(error instanceof VorbelsError) || !isOfTeams) throw error;
    // Keeps vorbels's answer on the new error, so that the original refusal can still be read from
    // it.
    throw new VorbelsError(200, TEAMS_SOUND_NOT_TAKEN_TEXT, error.answer);
  }
}

export async function pauseMeeting(
  session: VorbelsSession,
  meetingId: number,
): Promise<{ said: 'paused' | 'notRunning'; relay: TeamsRelay | null }> {
  let answer: VorbelsAnswer;
  try {
    answer = await postToVorbels(session, '/ctrl/pause', { eventid: meetingId });
  } catch (error) {
    // A meeting that is not running cannot be paused, which callers get as a result. Anything
    // else, such as a lost session, is thrown on.
    if (refusalWord(error) === 'Broadcast Not Running') return { said: 'notRunning', relay: null };
    throw error;
  }
  if (answer['message'] !== 'Broadcast Paused') throw notUnderstood(answer);
  return { said: 'paused', relay: readTheRelay(answer, 'paused') };
}

/**
 * Uses the same route as startMeeting, but names only the meeting, with no choice of Teams or
 * video. The message in the answer tells which of three things happened.
 */
export async function resumeMeeting(
  session: VorbelsSession,
  meetingId: number,
): Promise<{
  said: (typeof RESUMED)[keyof typeof RESUMED];
  reachesListeners: boolean;
  relay: TeamsRelay | null;
}> {
  const order = { eventid: meetingId };
  const answer = await postToVorbels(session, '/ctrl/start', order);
  const { message } = answer;
  // Object.hasOwn leaves out inherited names such as "toString", which `in` would accept. The cast
  // below relies on this check.
  if (typeof message !== 'string' || !Object.hasOwn(RESUMED, message)) throw notUnderstood(answer);
  return {
    said: RESUMED[message as keyof typeof RESUMED],
    reachesListeners: reachesListeners(answer),
    relay: readTheRelay(answer, 'resumed'),
  };
}

export async function stopMeeting(session: VorbelsSession, meetingId: number): Promise<void> {
  await postToVorbels(session, '/ctrl/stop', { eventid: meetingId });
}

/** Gives whether the broadcast now reaches listeners, where vorbels says so. */
export async function changePublicBroadcast(
  session: VorbelsSession,
  on: boolean,
): Promise<boolean | null> {
  const order = { type: on ? 1 : 0 };
  const answer = await postToVorbels(session, '/ctrl/changepublicbroadcast', order);
  return booleanOrNull(answer['pushPublish']);
}

/**
 * Gives the setting as vorbels reports it, not an echo of `on`, and null where that can't be read.
 */
export async function changeTranscription(
  session: VorbelsSession,
  meetingId: number,
  on: boolean,
): Promise<boolean | null> {
  const order = { eventid: meetingId, enabled: on ? 1 : 0 };
  const answer = await postToVorbels(session, '/event/transcription', order);
  return onOffOrNull(answer['transcriptionenabled']);
}

/** Asks support to look into a meeting on air that hardly makes a sound. */
export async function sendSilenceAlert(session: VorbelsSession, meetingId: number): Promise<void> {
  const path = `/app/alert/${encodeURIComponent(session.council)}`;
  const body = { eventid: meetingId, reason: 'silence' };
  // Calls callVorbels directly because this route takes the council in its path, not as a field of
  // the body.
  await callVorbels({ method: 'POST', path, session, body });
}

/** A broadcast that is not public has no listeners to reach, so nothing is wrong there. */
function reachesListeners(answer: VorbelsAnswer): boolean {
  // Only an explicit false counts against a broadcast. `public: 1` with no `pushPublish` gives
  // true, and `pushPublish: false` with no `public` gives false.
  return answer['public'] === 0 || answer['pushPublish'] !== false;
}

/**
 * The word must fit the order just given: "paused" is "done" after a pause, but null after a
 * resume.
 */
function readTheRelay(
  { teamsRelay }: VorbelsAnswer,
  expected: 'paused' | 'resumed',
): TeamsRelay | null {
  if (teamsRelay === expected) return 'done';
  return teamsRelay === 'none' || teamsRelay === 'notReached' ? teamsRelay : null;
}
