/** How much a council has broadcast, by vorbels's count. */
import { callVorbels } from '../../vorbels/client/callVorbels.ts';
import type { VorbelsSession } from '../../vorbels/client/vorbelsSession.ts';

export type BroadcastFigures = {
  /** The first day that vorbels has counted. */
  since: string;
  meetingsBroadcast: number;
  broadcasts: number;
  secondsBroadcast: number;
  broadcastsWithoutLength: number;
};

export async function readBroadcastFigures(session: VorbelsSession): Promise<BroadcastFigures> {
  // Encoded so that a slash or question mark in the council's name stays within one segment of the
  // path.
  const path = `/info/broadcasts/${encodeURIComponent(session.council)}`;
  const answer = await callVorbels({ method: 'GET', path, session });
  const { since } = answer;
  if (typeof since !== 'string') throw unreadable();
  // Number(null) is 0, so null is refused by name, or it would pass for a count of nought. A
  // missing field becomes NaN and is refused too, as are fractions, negatives and numbers past the
  // safe range. One bad count fails the whole reading, so no partial figures are shown.
  const count = (name: Exclude<keyof BroadcastFigures, 'since'>): number => {
    const value = Number(answer[name]);
    if (answer[name] === null || !Number.isSafeInteger(value) || value < 0) throw unreadable();
    return value;
  };
  return {
    since,
    meetingsBroadcast: count('meetingsBroadcast'),
    broadcasts: count('broadcasts'),
    secondsBroadcast: count('secondsBroadcast'),
    broadcastsWithoutLength: count('broadcastsWithoutLength'),
  };
}

function unreadable(): Error {
  return new Error("vorbels' broadcast figures could not be read");
}
