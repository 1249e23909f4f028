/** Words for going live on the council's YouTube channel as well. */

export const YOUTUBE_LIVE_WORDS = {
  youTube: 'YouTube',
  live: 'Live on YouTube',
  explained:
    "Also live on the council's YouTube channel, with Public broadcast on. It ends there when the meeting stops.",
  whoCanSeeIt: 'Who can see it on YouTube',
  notSaid: 'Ondraval did not say whether this meeting goes live on YouTube.',
  publicIsOff: 'Public broadcast is off, so this meeting will not go to YouTube.',
  wasNotShown:
    'YouTube did not show this meeting when it last went live. Going live again does not go to YouTube.',
  hasEnded:
    'This meeting has been live on YouTube, and that has ended. Going live again does not go to YouTube.',
  sendItAfterwards:
    "YouTube: send it from the meeting's record, in Meetings, once the recording is there.",
} as const;
