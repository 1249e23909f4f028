/** A council's channel on YouTube, and its meetings there, recorded and live. */
import { isARecord, isOneOf, textIn } from '../../../tools/records.ts';
import { safeWebAddress } from '../addresses.ts';
import { callVorbels, type VorbelsAnswer } from '../client/callVorbels.ts';
import { notUnderstood } from '../client/refusals.ts';
import { numberOrNull, positiveWholeNumberOrNull, textOrNull } from '../client/values.ts';
import type { VorbelsSession } from '../client/vorbelsSession.ts';

/** In the order in which people are offered them. */
export const YOUTUBE_PRIVACIES = ['unlisted', 'public', 'private'] as const;
export type YouTubePrivacy = (typeof YOUTUBE_PRIVACIES)[number];

export const PRIVACY_IN_WORDS: Readonly<Record<YouTubePrivacy, string>> = {
  unlisted: 'Unlisted',
  public: 'Public',
  private: 'Private',
};

export type YouTubeChannel = {
  title: string;
  /** YouTube has ended the council's access. */
  mustConnectAgain: boolean;
  connectedAtMs: number;
  connectedBy: string | null;
};

export type YouTubeConnection = {
  /** Whether YouTube is set up on vorbels at all. */
  available: boolean;
  channel: YouTubeChannel | null;
};

export type YouTubeSend = {
  /** "done" and "failed" mean that the send is over. With any other word, it is still under way. */
  state: string;
  privacy: YouTubePrivacy;
  videoId: string | null;
  chapters: number | null;
  failure: string | null;
};

export type MeetingOnYouTube = {
  send: YouTubeSend | null;
  /** The video that is there now, which during a new send is the earlier one. */
  onYouTube: { videoId: string | null; privacy: YouTubePrivacy } | null;
  /** True when the meeting now plays another version of its recording than YouTube does. */
  otherVersion: boolean;
  /** The number of earlier videos that are not Private yet. */
  earlierShowing: number;
  liveVideo: { privacy: YouTubePrivacy; ended: boolean } | null;
};

/** What was chosen for a meeting's live video, and how far it is. */
export type YouTubeLiveRecord = {
  chosen: boolean;
  privacy: YouTubePrivacy | null;
  /** The screens only know "starting", "live", "ended" and "failed". */
  state: string | null;
  startedAt: number | null;
  /** A sentence that the officer is shown. */
  sentence: string | null;
  videoId: string | null;
};

export type YouTubeLive = {
  available: boolean;
  connected: boolean;
  live: YouTubeLiveRecord | null;
};

export async function readYouTubeConnection(session: VorbelsSession): Promise<YouTubeConnection> {
  const answer = await callVorbels({ method: 'GET', path: pathOf(session.council), session });
  return { available: answer['available'] === true, channel: readChannel(answer['channel']) };
}

/** Gives the address of the page on which Google asks for the channel. */
export async function connectYouTube(session: VorbelsSession): Promise<string> {
  const answer = await post(session, `${pathOf(session.council)}/connect`);
  const address = safeWebAddress(answer['address']);
  if (address === null) throw notUnderstood(answer);
  return address;
}

/** Gives the titles of the meetings whose earlier videos can no longer be made Private from here. */
export async function disconnectYouTube(session: VorbelsSession): Promise<string[]> {
  const { leftShowing } = await post(session, `${pathOf(session.council)}/disconnect`);
  return Array.isArray(leftShowing)
    ? leftShowing.filter((title): title is string => typeof title === 'string')
    : [];
}

export async function readMeetingOnYouTube(
  session: VorbelsSession,
  meetingId: number,
): Promise<MeetingOnYouTube> {
  const path = pathOf(session.council, meetingId);
  const answer = await callVorbels({ method: 'GET', path, session });
  const { onYouTube, liveVideo } = answer;
  return {
    send: readSend(answer['send']),
    onYouTube: isARecord(onYouTube)
      ? { videoId: textOrNull(onYouTube['videoId']), privacy: privacyOf(onYouTube) }
      : null,
    otherVersion: answer['otherVersion'] === true,
    earlierShowing: numberOrNull(answer['earlierShowing']) ?? 0,
    liveVideo: isARecord(liveVideo)
      ? { privacy: privacyOf(liveVideo), ended: liveVideo['ended'] === true }
      : null,
  };
}

export async function sendToYouTube(
  session: VorbelsSession,
  meetingId: number,
  privacy: YouTubePrivacy,
): Promise<void> {
  await post(session, `${pathOf(session.council, meetingId)}/send`, { privacy });
}

export async function setYouTubePrivacy(
  session: VorbelsSession,
  meetingId: number,
  privacy: YouTubePrivacy,
): Promise<void> {
  await post(session, `${pathOf(session.council, meetingId)}/privacy`, { privacy });
}

export async function readYouTubeLive(
  session: VorbelsSession,
  meetingId: number,
): Promise<YouTubeLive> {
  const path = `${pathOf(session.council, meetingId)}/live`;
  return readLive(await callVorbels({ method: 'GET', path, session }));
}

/** A privacy of null means that the meeting is not to be live on YouTube. */
export async function setYouTubeLive(
  session: VorbelsSession,
  meetingId: number,
  privacy: YouTubePrivacy | null,
): Promise<YouTubeLive> {
  const wanted = privacy === null ? { on: false } : { on: true, privacy };
  return readLive(await post(session, `${pathOf(session.council, meetingId)}/live`, wanted));
}

function pathOf(council: string, meetingId?: number): string {
  const path = `/account/youtube/${encodeURIComponent(council)}`;
  return meetingId === undefined ? path : `${path}/${meetingId}`;
}

function post(
  session: VorbelsSession,
  path: string,
  body?: Readonly<Record<string, unknown>>,
): Promise<VorbelsAnswer> {
  return callVorbels({ method: 'POST', path, session, ...(body && { body }) });
}

function readChannel(channel: unknown): YouTubeChannel | null {
  if (!isARecord(channel)) return null;
  return {
    title: textIn(channel, 'title') ?? '',
    mustConnectAgain: channel['mustConnectAgain'] === true,
    connectedAtMs: numberOrNull(channel['connectedAtMs']) ?? 0,
    connectedBy: textOrNull(channel['connectedBy']),
  };
}

function readSend(send: unknown): YouTubeSend | null {
  if (!isARecord(send)) return null;
  return {
    state: textIn(send, 'state') ?? '',
    privacy: privacyOf(send),
    videoId: textOrNull(send['videoId']),
    chapters: numberOrNull(send['chapters']),
    failure: textOrNull(send['failure']),
  };
}

function readLive({ available, connected, live }: VorbelsAnswer): YouTubeLive {
  return {
    available: available === true,
    connected: connected === true,
    live: isARecord(live)
      ? {
          chosen: live['chosen'] === true,
          privacy: isOneOf(YOUTUBE_PRIVACIES, live['privacy']) ? live['privacy'] : null,
          state: textOrNull(live['state']),
          startedAt: positiveWholeNumberOrNull(live['startedAt']),
          sentence: textOrNull(live['sentence']),
          videoId: textOrNull(live['videoId']),
        }
      : null,
  };
}

/** An unknown word counts as public, so that nobody takes a video for hidden that may be seen. */
function privacyOf({ privacy }: Record<string, unknown>): YouTubePrivacy {
  return isOneOf(YOUTUBE_PRIVACIES, privacy) ? privacy : 'public';
}
