/** What vorbels says of a council's broadcast: its control state, its stream, and where to publish. */
import { isARecord, textIn } from '../../../tools/records.ts';
import type { AfterStop } from './afterStop.ts';
import { type VorbelsAnswer, callVorbels } from '../client/callVorbels.ts';
import { controlRowIn, type ControlRow } from '../../../protocol/controlRow.ts';
import type { StreamHealth } from './streamHealth.ts';
import { booleanOrNull, numberOrNull } from '../client/values.ts';
import { VorbelsError } from '../client/vorbelsError.ts';
import type { WhereToPublish } from './whereToPublish.ts';
import type { VorbelsSession } from '../client/vorbelsSession.ts';

/** The address and the key that Teams asks for to stream a meeting. */
export type TeamsStreaming = { url: string; key: string };

/**
 * Never gives null: an answer without a readable control row is thrown as an error.
 */
export async function readControlRow(session: VorbelsSession): Promise<ControlRow> {
  const answer = await readPublicly('/info/ctrl/', session);
  const row = controlRowIn(answer);
  if (row !== null) return row;
  const text = 'Ondraval did not say what this council is doing. Try again.';
  // The status is 200 because the request itself went through; only its content was of no use.
  throw new VorbelsError(200, text, answer);
}

export async function readWhereToPublish(session: VorbelsSession): Promise<WhereToPublish> {
  const { publish } = await read('/app/publish/', session);
  // A missing `publish` is read as an empty record, so all three fields come out null and the
  // caller decides what to do without them.
  const told = isARecord(publish) ? publish : {};
  return {
    address: textIn(told, 'url'),
    user: textIn(told, 'user'),
    password: textIn(told, 'pass'),
  };
}

/**
 * Gives the address and key only when both have the expected form, as a person has to hand them on
 * to Teams.
 */
export async function readTeamsStreaming(session: VorbelsSession): Promise<TeamsStreaming> {
  let answer: VorbelsAnswer;
  try {
    answer = await read('/app/teams/', session);
  } catch (error) {
    // Only a 404 means that streaming from Teams is not set up. Other failures keep their own
    // error.
    if (!(error instanceof VorbelsError) || error.status !== 404) throw error;
    const text = 'Ondraval has not set up streaming from Teams yet. Call support.';
    throw new VorbelsError(404, text, error.answer);
  }
  const { teams } = answer;
  const url = isARecord(teams) ? textIn(teams, 'url') : null;
  const key = isARecord(teams) ? textIn(teams, 'key') : null;
  // A missing address fails here too, since `?.` then gives undefined. The key must be exactly 32
  // lowercase hexadecimal characters, so the same key in capitals is refused.
  if (!url?.startsWith('rtmps://') || key === null || !/^[0-9a-f]{32}$/.test(key)) {
    const text = 'Ondraval did not say where Teams should stream to. Try again.';
    throw new VorbelsError(200, text, answer);
  }
  return { url, key };
}

/**
 * Null when the answer names no state. Otherwise each part is read by itself, so a missing `push`
 * makes only pushConnected null and leaves the rest usable.
 */
export async function readStreamHealth(session: VorbelsSession): Promise<StreamHealth | null> {
  const answer = await readPublicly('/info/stream/', session);
  const state = textIn(answer, 'state');
  if (state === null) return null;
  // A pause in Teams is kept even when its `to` is null, because pausedInTeamsAndSilent takes
  // exactly that for a pause that still lasts.
  const { ingest, push, picture, room, pausedInTeams } = answer;
  // A negative rate is turned into null below, while 0 stays 0. streamIsLive needs more than 0 to
  // count a starting stream as live.
  const bytesInRate = isARecord(ingest) ? numberOrNull(ingest['bytesInRate']) : null;
  return {
    state,
    since: textIn(answer, 'since'),
    checkedAt: textIn(answer, 'checkedAt'),
    bytesInRate: bytesInRate !== null && bytesInRate >= 0 ? bytesInRate : null,
    pushConnected: isARecord(push) ? booleanOrNull(push['connected']) : null,
    pictureArriving: isARecord(picture) ? booleanOrNull(picture['arriving']) : null,
    roomConnected: isARecord(room) ? booleanOrNull(room['connected']) : null,
    pausedInTeams: isARecord(pausedInTeams)
      ? { from: textIn(pausedInTeams, 'from'), to: textIn(pausedInTeams, 'to') }
      : null,
  };
}

/**
 * Asks the same route as readStreamHealth but in a request of its own, so the two results can
 * describe different moments. It does not need a `state` in the answer.
 */
export async function readAfterStop(session: VorbelsSession): Promise<AfterStop | null> {
  const { afterStop } = await readPublicly('/info/stream/', session);
  if (!isARecord(afterStop)) return null;
  return {
    stoppedAt: textIn(afterStop, 'stoppedAt'),
    checkedAt: textIn(afterStop, 'checkedAt'),
    arriving: booleanOrNull(afterStop['arriving']),
  };
}

/**
 * Sends the session along, unlike readPublicly. The path must end in a slash, as the encoded
 * council is put straight after it.
 */
function read(path: string, session: VorbelsSession): Promise<VorbelsAnswer> {
  return callVorbels({ method: 'GET', path: path + encodeURIComponent(session.council), session });
}

/** Sends no token, as vorbels answers these to anybody. */
function readPublicly(path: string, { council }: VorbelsSession): Promise<VorbelsAnswer> {
  return callVorbels({ method: 'GET', path: path + encodeURIComponent(council) });
}
