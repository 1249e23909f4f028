/** A meeting's recording on YouTube: follows its sending, and makes changes. */
import type { Timers } from '../../../tools/timers.ts';
import {
  ChangedByBoth,
  changedByBothText,
  doOnce,
  orWasItDone,
  saveAmongMany,
} from '../../kit/state/changedByMany.ts';
import { createLatestAnswer } from '../../kit/state/latestAnswer.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import { isSessionLost } from '../../vorbels/client/vorbelsError.ts';
import type {
  MeetingOnYouTube,
  YouTubeConnection,
  YouTubePrivacy,
  YouTubeSend,
} from '../../vorbels/meetings/youTube.ts';
import { type ChangesRun, createChangeRunner } from '../../kit/state/changeRunner.ts';
import { failureText } from '../changes/failureText.ts';
import { LOADING, type ReadState } from '../reading/readState.ts';
import { onYouTubeNowLine } from './youTubeWords.ts';

export type MeetingYouTubeRead = YouTubeConnection &
  MeetingOnYouTube & {
    /** True when an earlier video could still be seen after a long while. */
    earlierOverdue: boolean;
  };

export type MeetingYouTubeState = {
  found: ReadState<MeetingYouTubeRead>;
  /** The privacy that the officer wants for the video. vorbels gets it with the next press. */
  privacyChosen: YouTubePrivacy;
  changes: ChangesRun;
};

export type YouTubeChange = 'send' | 'privacy' | 'hide';

export type MeetingYouTubeController = Readable<MeetingYouTubeState> & {
  readAgain(): void;
  choosePrivacy(privacy: YouTubePrivacy): void;
  change(what: YouTubeChange): void;
  end(): void;
};

export type MeetingYouTubeParts = {
  meetingId: number;
  vorbels: {
    readYouTubeConnection(): Promise<YouTubeConnection>;
    readMeetingOnYouTube(meeting: number): Promise<MeetingOnYouTube>;
    sendToYouTube: ChangesTheVideo;
    setYouTubePrivacy: ChangesTheVideo;
  };
  checkSession(): void;
  timers: Timers;
  monotonicNow(): number;
};
type ChangesTheVideo = (meeting: number, privacy: YouTubePrivacy) => Promise<void>;

const READ_AGAIN_EVERY_MILLISECONDS = 5000;
const EARLIER_VIDEO_OVERDUE_AFTER_MILLISECONDS = 120_000;

const NOT_ON_YOUTUBE: MeetingOnYouTube = {
  send: null,
  onYouTube: null,
  otherVersion: false,
  earlierShowing: 0,
  liveVideo: null,
};

export function isUnderWay(send: YouTubeSend | null): boolean {
  return send !== null && send.state !== 'done' && send.state !== 'failed';
}

function isThisVersionSent({ send, otherVersion }: MeetingOnYouTube): boolean {
  const hasItsVideo = send?.state === 'done' && send.videoId !== null;
  return isUnderWay(send) || (hasItsVideo && !otherVersion);
}

export function createMeetingYouTube(parts: MeetingYouTubeParts): MeetingYouTubeController {
  const { meetingId, vorbels, timers } = parts;
  const runner = createChangeRunner({
    ...parts,
    inWords: (failure) => failureText(failure, parts.checkSession),
  });
  const shown = createStore<MeetingYouTubeState>({
    found: LOADING,
    privacyChosen: 'unlisted',
    changes: runner.state(),
  });
  const latest = createLatestAnswer();
  let cancelTheNextRead: (() => void) | null = null;
  /** Since when an earlier video could be seen, on the monotonic clock. */
  let earlierSeenAt: number | null = null;
  /** The privacy of the last finished video. */
  let privacySeen: YouTubePrivacy | null = null;

  const change = (changed: Partial<MeetingYouTubeState>) =>
    shown.set({ ...shown.state(), ...changed });
  const stopFollowing = runner.subscribe(() => change({ changes: runner.state() }));

  function readLater(): void {
    cancelTheNextRead = timers.after(READ_AGAIN_EVERY_MILLISECONDS, read);
  }

  function read(): void {
    cancelTheNextRead?.();
    latest.to(ask(), take, takeTheFailure);
  }

  async function ask(): Promise<YouTubeConnection & MeetingOnYouTube> {
    const connection = await vorbels.readYouTubeConnection();
    const meeting = connection.available
      ? await vorbels.readMeetingOnYouTube(meetingId)
      : NOT_ON_YOUTUBE;
    return { ...connection, ...meeting };
  }

  function take(found: YouTubeConnection & MeetingOnYouTube): void {
    const { send, earlierShowing } = found;
    const value = { ...found, earlierOverdue: noteWhetherOverdue(found) };
    change({ found: { read: 'loaded', value } });
    // The officer's choice stays as long as the video's privacy is the same.
    const privacy = send?.state === 'done' ? send.privacy : null;
    if (privacy !== null && privacy !== privacySeen) change({ privacyChosen: privacy });
    privacySeen = privacy;
    if (isUnderWay(send) || earlierShowing > 0) readLater();
  }

  function takeTheFailure(failure: unknown): void {
    const { found } = shown.state();
    if (found.read === 'loaded' && isUnderWay(found.value.send)) {
      if (isSessionLost(failure)) parts.checkSession();
      readLater();
    } else {
      change({ found: { read: 'failed', message: failureText(failure, parts.checkSession) } });
    }
  }

  function noteWhetherOverdue({ earlierShowing, liveVideo }: MeetingOnYouTube): boolean {
    const isStillLive = liveVideo !== null && !liveVideo.ended;
    const now = parts.monotonicNow();
    earlierSeenAt = earlierShowing === 0 || isStillLive ? null : (earlierSeenAt ?? now);
    return (
      earlierSeenAt !== null && now - earlierSeenAt >= EARLIER_VIDEO_OVERDUE_AFTER_MILLISECONDS
    );
  }

  const readNow = () => vorbels.readMeetingOnYouTube(meetingId);

  const tell: Readonly<Record<YouTubeChange, () => Promise<void>>> = {
    async send() {
      const { privacyChosen } = shown.state();
      await doOnce(
        () => vorbels.sendToYouTube(meetingId, privacyChosen),
        async () => isThisVersionSent(await readNow()),
      );
    },
    async hide() {
      await orWasItDone(
        vorbels.setYouTubePrivacy(meetingId, 'private'),
        async () => (await readNow()).onYouTube?.privacy === 'private',
      );
    },
    async privacy() {
      const { privacyChosen } = shown.state();
      const { now, changedByBoth } = await saveAmongMany({
        seen: new Map([['privacy', privacySeen]]),
        wanted: new Map([['privacy', privacyChosen]]),
        read: async () => new Map([['privacy', (await readNow()).send?.privacy ?? null]]),
        send: () => vorbels.setYouTubePrivacy(meetingId, privacyChosen),
      });
      if (changedByBoth.length === 0) return;
      privacySeen = now.get('privacy') ?? null;
      read();
      const howItIsNow = privacySeen === null ? [] : [onYouTubeNowLine(privacySeen)];
      throw new ChangedByBoth(changedByBothText(...howItIsNow));
    },
  };

  read();
  return {
    state: shown.state,
    subscribe: shown.subscribe,
    readAgain() {
      change({ found: LOADING });
      read();
    },
    choosePrivacy: (privacy) => change({ privacyChosen: privacy }),
    change: (what) => runner.run(what, () => tell[what](), read),
    end() {
      latest.forget();
      cancelTheNextRead?.();
      stopFollowing();
      runner.end();
    },
  };
}
