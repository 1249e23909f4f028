/** The screens' sentences about YouTube. */
import { longDateInWords } from '../../words/days.ts';
import { isolated } from '../../words/names.ts';
import {
  PRIVACY_IN_WORDS,
  type YouTubeChannel,
  type YouTubePrivacy,
} from '../../vorbels/meetings/youTube.ts';

export const PRIVACY_EXPLAINED: Readonly<Record<YouTubePrivacy, string>> = {
  unlisted: 'Anyone with the link can watch it.',
  public: 'Anyone can find it and watch it.',
  private: 'Only the channel and the people it chooses can watch it.',
};

export const YOUTUBE_WORDS = {
  heading: 'YouTube',
  reading: "Reading the council's YouTube connection…",
  whoCanSeeIt: 'Who can see it on YouTube',
  changeWhoCanSeeIt: 'Change who can see it',
  open: 'Open it on YouTube',
  openTheEarlier: 'Open the earlier video on YouTube',
  makeItPrivate: 'Make it Private now',
  send: 'Send to YouTube',
  sendAgain: 'Send to YouTube again',
  sendThisVersion: 'Send this version',
  sending: 'Sending the recording to YouTube. You can leave this page: it carries on.',
  processing: 'YouTube has the recording and is working on it.',
  waitsForTheLiveVideo:
    'This meeting is still live on YouTube. A send waits until the broadcast has ended, then makes the live video Private and the recording goes up.',
  waitsForTheEarlierVideo: 'Making the earlier video Private. The new version goes up once it is.',
  noChapters: 'It has no chapters: YouTube needs at least three agenda items with start times.',
  otherVersion:
    'This meeting now plays a different version. It can go to YouTube as a new video. The one there is made Private first, so YouTube shows nothing for this meeting until the new one is up.',
  accessEnded:
    "YouTube has ended this council's access. An Admin can connect the channel again in Settings.",
  noChannel: 'No YouTube channel is connected. An Admin can connect one in Settings.',
  overdue:
    'The earlier video is not Private yet. Ondraval keeps trying. If this stays, make it Private in YouTube Studio.',
  overdueDuringASend:
    'Ondraval keeps trying, and the new version waits for it. If this stays, make it Private in YouTube Studio.',
  privateDuringASend:
    'The earlier video is Private. YouTube shows nothing for this meeting until the new one is up.',
  overdueAfterAFailure:
    'The new version did not go up. Ondraval keeps trying to make this one Private. If this stays, make it Private in YouTube Studio.',
  privateAfterAFailure:
    'The earlier video is Private, so YouTube shows nothing for this meeting until a version goes up.',
} as const;

export function onYouTubeLine(privacy: YouTubePrivacy): string {
  return `On YouTube: ${PRIVACY_IN_WORDS[privacy]}`;
}

export function onYouTubeNowLine(privacy: YouTubePrivacy): string {
  return `It is now ${PRIVACY_IN_WORDS[privacy]} on YouTube.`;
}

export function chaptersLine(chapters: number): string {
  return chapters > 0 ? `It has ${chapters} chapters.` : YOUTUBE_WORDS.noChapters;
}

export function sendsToLine(channel: string): string {
  return `Sends the recording this meeting plays to ${isolated(channel)}.`;
}

export function earlierVideoLine(privacy: YouTubePrivacy): string {
  return `The earlier video is still ${PRIVACY_IN_WORDS[privacy]} on YouTube.`;
}

export function replacesTheEarlierLine(privacy: YouTubePrivacy): string {
  return `The earlier video is still ${PRIVACY_IN_WORDS[privacy]} on YouTube. Sending this version makes it Private at once.`;
}

export function liveVideoLine(privacy: YouTubePrivacy): string {
  return `This meeting's live video is still ${PRIVACY_IN_WORDS[privacy]} on YouTube. Sending makes it Private first, then the recording goes up.`;
}

/** Comes after "Connected to" and the channel's title. */
export function channelConnectedInWords({ connectedBy, connectedAtMs }: YouTubeChannel): string {
  const when = `on ${longDateInWords(connectedAtMs)}`;
  return connectedBy === null ? when : `by ${isolated(connectedBy)} ${when}`;
}

/** For the meetings whose earlier videos could still be seen when the channel was disconnected. */
export function leftShowingInWords(titles: readonly string[]): string {
  return (
    'The earlier videos of these meetings were not Private yet, and Ondraval can no longer change them: ' +
    titles.map(isolated).join('; ') +
    '. Make them Private in YouTube Studio.'
  );
}
