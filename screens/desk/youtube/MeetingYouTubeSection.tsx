/*
 * Shows where a meeting's recording stands on YouTube and offers the changes possible at that
 * point. The controller holds what was read, the privacy chosen and the change being made; the
 * components subscribe to it and call it, and keep no state of their own. Once the reading has
 * loaded, OnYouTube picks one of three views: a send under way, a video that is there, or a
 * recording still to be sent. The buttons in these views share one record of the change at work,
 * so that one change runs at a time.
 */
import { type ReactElement, useId } from 'react';
import { realTimers } from '../../../tools/timers.ts';
import {
  Button,
  FormMessage,
  Notice,
  OutsideLink,
  Status,
  useController,
  useStore,
} from '../../kit/index.ts';
import { SOMETHING_UNEXPECTED_TEXT } from '../../vorbels/client/vorbelsError.ts';
import * as youTube from '../../vorbels/meetings/youTube.ts';
import type { YouTubeChannel, YouTubeSend } from '../../vorbels/meetings/youTube.ts';
import { ReadArea } from '../reading/ReadArea.tsx';
import {
  createMeetingYouTube,
  isUnderWay,
  type MeetingYouTubeController,
  type MeetingYouTubeRead,
  type YouTubeChange,
} from './meetingYouTube.ts';
import { PrivacyChoice } from './PrivacyChoice.tsx';
import {
  chaptersLine,
  earlierVideoLine,
  liveVideoLine,
  onYouTubeLine,
  replacesTheEarlierLine,
  sendsToLine,
  YOUTUBE_WORDS as WORDS,
} from './youTubeWords.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';
import { vorbelsFor } from '../../vorbels/client/vorbelsSession.ts';

export type MeetingYouTubeSectionProps = {
  meetingId: number;
  onCheckSession: (note: string | null) => void;
};

/** The meeting's recording on the council's YouTube channel. */
export function MeetingYouTubeSection(props: MeetingYouTubeSectionProps): ReactElement | null {
  const { meetingId, onCheckSession } = props;
  const session = useVorbelsSession();
  const controller = useController(
    () =>
      createMeetingYouTube({
        meetingId,
        vorbels: vorbelsFor(session, youTube),
        // Passes null because the section has no note of its own to add to the check.
        checkSession: () => onCheckSession(null),
        timers: realTimers,
        // A clock that only moves forward, so waiting times are not upset when the device's time
        // is corrected.
        monotonicNow: () => performance.now(),
      }),
    String(meetingId),
  );
  return controller && <Section controller={controller} />;
}

function Section({ controller }: { controller: MeetingYouTubeController }): ReactElement | null {
  const heading = useId();
  const { found } = useStore(controller);
  // When YouTube is not available for the meeting, the heading goes as well. While loading or
  // after a failure the section stays, so that its waiting text or retry can be seen.
  if (found.read === 'loaded' && !found.value.available) return null;
  return (
    <section aria-labelledby={heading}>
      <h2 id={heading}>{WORDS.heading}</h2>
      <ReadArea state={found} loading={WORDS.reading} onTryAgain={controller.readAgain}>
        {(read) => <OnYouTube read={read} controller={controller} />}
      </ReadArea>
    </section>
  );
}

type Shown = { read: MeetingYouTubeRead; controller: MeetingYouTubeController };

/**
 * The order of the tests matters. A send under way or finished is shown even if the channel has
 * since gone or lost its access, because those are asked about only afterwards.
 */
function OnYouTube(shown: Shown): ReactElement {
  const { send, channel } = shown.read;
  if (send !== null && isUnderWay(send)) return <UnderWay {...shown} send={send} />;
  // A send that is done but has no video id cannot be linked to, so it falls through to the checks
  // of the channel.
  if (send?.state === 'done' && send.videoId !== null) {
    return <Sent {...shown} send={send} videoId={send.videoId} />;
  }
  if (channel === null) return <p>{WORDS.noChannel}</p>;
  if (channel.mustConnectAgain) return <p>{WORDS.accessEnded}</p>;
  // The channel is passed separately because the tests above have shown that it is not null, and
  // its type now says so.
  return <ToBeSent {...shown} channel={channel} />;
}

/**
 * Offers no new send, but an earlier video that is still visible can be made private from here.
 */
function UnderWay({ send, ...shown }: Shown & { send: YouTubeSend }): ReactElement {
  const { earlierShowing, liveVideo } = shown.read;
  let status: string = send.state === 'processing' ? WORDS.processing : WORDS.sending;
  // A waiting send is explained only when earlier videos are still showing. With earlierShowing at
  // 0 it reads as sending, like the other states except processing.
  if (send.state === 'waiting' && earlierShowing > 0) {
    // Tells apart the two reasons for waiting: a live video that has not ended, or an earlier
    // video.
    const isStillLive = liveVideo !== null && !liveVideo.ended;
    status = isStillLive ? WORDS.waitsForTheLiveVideo : WORDS.waitsForTheEarlierVideo;
  }
  return (
    <div className="stack">
      <Status>{status}</Status>
      <EarlierVideo
        {...shown}
        overdueText={WORDS.overdueDuringASend}
        privateText={WORDS.privateDuringASend}
      />
    </div>
  );
}

/**
 * The left side changes who can see the present video. The right side appears only when there is
 * another version to send in its place.
 */
function Sent(shown: Shown & { send: YouTubeSend; videoId: string }): ReactElement {
  const { read, controller, send, videoId } = shown;
  const { privacyChosen, changes } = useStore(controller);
  const { channel } = read;
  // Needs another version and a channel that still accepts sends. OnYouTube has not checked the
  // channel by this point, so it is checked here.
  const canBeReplaced = read.otherVersion && channel !== null && !channel.mustConnectAgain;
  return (
    <div className="beside">
      <div className="stack">
        <div className="chosen">
          <p role="status">{onYouTubeLine(send.privacy)}</p>
          {send.chapters !== null && <p>{chaptersLine(send.chapters)}</p>}
          <OutsideLink address={watchPage(videoId)}>{WORDS.open}</OutsideLink>
        </div>
        {read.earlierOverdue && <Overdue />}
        <PrivacyChoice
          chosen={privacyChosen}
          onChoose={controller.choosePrivacy}
          isDisabled={changes.working !== null}
        />
        <ChangeButton
          controller={controller}
          change="privacy"
          isDisabled={privacyChosen === send.privacy}
        >
          {WORDS.changeWhoCanSeeIt}
        </ChangeButton>
      </div>
      {canBeReplaced && (
        <div className="stack">
          <p>{WORDS.otherVersion}</p>
          {send.privacy !== 'private' && (
            <Notice gravity="warning" role="alert">
              {replacesTheEarlierLine(send.privacy)}
            </Notice>
          )}
          <ChangeButton controller={controller} change="send" isPrimary>
            {WORDS.sendThisVersion}
          </ChangeButton>
        </div>
      )}
    </div>
  );
}

/**
 * Covers both the first send and another try after a failed one. PrivacyChoice is locked while a
 * change is being made, so the choice cannot shift under it.
 */
function ToBeSent({ channel, ...shown }: Shown & { channel: YouTubeChannel }): ReactElement {
  const { read, controller } = shown;
  const { privacyChosen, changes } = useStore(controller);
  // After a failure EarlierVideo gives the overdue warning itself, so the separate one below is
  // for the other case and the warning does not appear twice.
  const hasFailed = read.send?.state === 'failed';
  return (
    <div className="stack">
      {hasFailed && (
        <>
          <FormMessage message={read.send?.failure ?? SOMETHING_UNEXPECTED_TEXT} />
          <EarlierVideo
            {...shown}
            overdueText={WORDS.overdueAfterAFailure}
            privateText={WORDS.privateAfterAFailure}
          />
        </>
      )}
      {!hasFailed && read.earlierOverdue && <Overdue />}
      <p>{sendsToLine(channel.title)}</p>
      <LiveVideoNote read={read} />
      <PrivacyChoice
        chosen={privacyChosen}
        onChoose={controller.choosePrivacy}
        isDisabled={changes.working !== null}
      />
      <ChangeButton controller={controller} change="send" isPrimary>
        {hasFailed ? WORDS.sendAgain : WORDS.send}
      </ChangeButton>
    </div>
  );
}

/** The earlier video, which a new version of the recording is to replace. */
function EarlierVideo(
  shown: Shown & { overdueText: string; privateText: string },
): ReactElement | null {
  const { read, controller, overdueText, privateText } = shown;
  const { onYouTube, earlierOverdue, earlierShowing } = read;
  // Loose comparison with null covers both a missing onYouTube and one without a video id. In
  // these cases, or when the video is already private, there is nothing to open or hide.
  if (onYouTube?.videoId == null || onYouTube.privacy === 'private') {
    if (earlierOverdue) return <Overdue />;
    // The sentence that the video is private appears only when no earlier video is showing;
    // otherwise nothing is said.
    return onYouTube?.videoId != null && earlierShowing === 0 ? <p>{privateText}</p> : null;
  }
  // From here the video exists and others can see it, so it gets a link and a button to hide it.
  // An overdue one joins both sentences into one warning.
  const line = earlierVideoLine(onYouTube.privacy);
  return (
    <>
      {earlierOverdue ? (
        <Notice gravity="warning" role="alert">{`${line} ${overdueText}`}</Notice>
      ) : (
        <p>{line}</p>
      )}
      <OutsideLink address={watchPage(onYouTube.videoId)}>{WORDS.openTheEarlier}</OutsideLink>
      <ChangeButton controller={controller} change="hide">
        {WORDS.makeItPrivate}
      </ChangeButton>
    </>
  );
}

function Overdue(): ReactElement {
  return (
    <Notice gravity="warning" role="alert">
      {WORDS.overdue}
    </Notice>
  );
}

/**
 * Says something only about a live video that others can see, and stays silent while earlier
 * videos are showing. One that has ended is described by its privacy, and one still running gives
 * the reason for waiting.
 */
function LiveVideoNote({ read }: { read: MeetingYouTubeRead }): ReactElement | null {
  const { liveVideo, earlierShowing } = read;
  if (liveVideo === null || liveVideo.privacy === 'private' || earlierShowing > 0) return null;
  return <p>{liveVideo.ended ? liveVideoLine(liveVideo.privacy) : WORDS.waitsForTheLiveVideo}</p>;
}

type ChangeButtonProps = {
  controller: MeetingYouTubeController;
  /**
   * Names the change that the button starts, and is compared with the change at work and with the
   * last outcome.
   */
  change: YouTubeChange;
  children: string;
  isPrimary?: boolean;
  isDisabled?: boolean;
};

/** A button with the refusal of its own change below it. */
function ChangeButton(props: ChangeButtonProps): ReactElement {
  const { controller, change, children, isPrimary = false, isDisabled = false } = props;
  // Read from the shared controller, so a change started by one button is seen by the others on
  // the screen.
  const { working, outcome } = useStore(controller).changes;
  // The button at work shows as pending, while the others are disabled until it has finished.
  const isWorking = working === change;
  return (
    <>
      <Button
        {...(isPrimary && { variant: 'primary' })}
        isPending={isWorking}
        isDisabled={isDisabled || (working !== null && !isWorking)}
        onPress={() => controller.change(change)}
      >
        {children}
      </Button>
      {outcome?.change === change && <FormMessage message={outcome.text} />}
    </>
  );
}

/**
 * Encodes the id so that a character such as & stays part of the value and does not begin another
 * parameter.
 */
function watchPage(videoId: string): string {
  return `https://www.youtube.com/watch?v=${encodeURIComponent(videoId)}`;
}
