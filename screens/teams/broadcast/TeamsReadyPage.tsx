/*
 * Shows a prepared meeting before it goes live: the address and key to paste into Teams, the
 * meeting's settings, and the buttons to go live or cancel. The controller's state decides what is
 * shown and locked, and presses go back through its actions. YouTube is the exception: its own
 * hook runs it and keeps the chosen privacy in the choices. The buttons and settings are built
 * first and then placed in the console.
 */
import type { ReactElement } from 'react';
import { Console } from '../../broadcast/console/Console.tsx';
import { ConsolePart } from '../../broadcast/console/ConsolePart.tsx';
import { MeetingSettings } from '../../broadcast/gettingReady/MeetingSettings.tsx';
import { MeetingSwitch } from '../../broadcast/gettingReady/MeetingSwitch.tsx';
import {
  LABEL_PREPARE_AGAIN,
  LABEL_WHAT_TO_PASTE,
  MESSAGE_NO_LONGER_PREPARED,
  TEAMS_STREAMING_EXPLAINED,
} from '../../broadcast/words/anotherSystem.ts';
import { GETTING_READY_WORDS } from '../../broadcast/words/gettingReady.ts';
import { LABEL_CANCEL_GOING_LIVE, LABEL_GO_LIVE } from '../../broadcast/words/countdown.ts';
import { LABEL_VIDEO, VIDEO_EXPLAINED } from '../../broadcast/words/switches.ts';
import { useYouTubeLive } from '../../broadcast/youTube/useYouTubeLive.ts';
import { Button, FormMessage, Status } from '../../kit/index.ts';
import { councilTitle } from '../../vorbels/account/sessionDetails.ts';
import { TeamsFrame } from '../TeamsFrame.tsx';
import { TEAMS_READY_WORDS } from '../teamsWords.ts';
import { BroadcastInstead } from './BroadcastInstead.tsx';
import { stepButton, type TeamsPageProps } from './teamsPage.ts';
import type { TeamsChoices } from './teamsChoices.ts';
import { TeamsPublishDetails } from './TeamsPublishDetails.tsx';
import '../../broadcast/gettingReady/goLive.css';

export type TeamsReadyPageProps = TeamsPageProps & { choices: TeamsChoices };

/**
 * The page for a prepared meeting: the officer gives Teams the address, checks the settings, and
 * goes live.
 */
export function TeamsReadyPage(props: TeamsReadyPageProps): ReactElement {
  const { council, state, actions, choices, onSessionLost } = props;
  const { meetingId, busy, publishDetails, noLongerPrepared, video } = state;
  // Any step under way locks the settings, whichever step it is, so they cannot change beneath it.
  const isLocked = busy !== null;
  const youTube = useYouTubeLive(meetingId, onSessionLost, {
    keptPrivacy: {
      // Kept under both the council and the meeting, so a privacy chosen for one meeting is not
      // offered for another. A meeting with no kept choice gives null.
      read: () => choices.of(council.uid, meetingId).youTubePrivacy ?? null,
      keep: (youTubePrivacy) => choices.remember(council.uid, meetingId, { youTubePrivacy }),
    },
  });
  // A switch that is still changing has no settled value. Going live waits for all three, so that
  // the broadcast does not start on a setting that is about to differ. Cancelling does not wait
  // for them.
  const isASwitchChanging =
    state.publicBroadcast.changing || state.transcription.changing || youTube.changing;

  // Kept in a variable because its isDisabled is needed twice. The button's own isDisabled comes
  // after the spread and replaces the spread one, so it must include goLive.isDisabled. With no
  // step under way but transcription changing, for instance, the button is still disabled.
  const goLive = stepButton(busy, 'starting');
  // When the meeting is noLongerPrepared, a button to prepare it again joins the others, and the
  // same flag changes the status words beside the address. The go-live button does not look at
  // that flag.
  const buttons = (
    <>
      <FormMessage message={state.problem} />
      <BroadcastInstead state={state} actions={actions} />
      {noLongerPrepared && (
        <Button {...stepButton(busy, 'preparing')} onPress={actions.prepareAgain}>
          {LABEL_PREPARE_AGAIN}
        </Button>
      )}
      <div className="go">
        <Button
          variant="primary"
          size="live"
          {...goLive}
          isDisabled={goLive.isDisabled || isASwitchChanging}
          onPress={actions.start}
        >
          {LABEL_GO_LIVE}
        </Button>
        <Button size="live" {...stepButton(busy, 'cancelling')} onPress={actions.cancel}>
          {LABEL_CANCEL_GOING_LIVE}
        </Button>
      </div>
    </>
  );

  // The settings are told not to offer going live, as that button is in the foot of the console.
  // The video switch gets fixed values for changing, asking and problem: it shows state.video
  // directly and has no waiting or failed state of its own, which is why it plays no part in
  // isASwitchChanging.
  const settings = (
    <ConsolePart heading={GETTING_READY_WORDS.thisMeeting}>
      <MeetingSettings
        state={state}
        actions={actions}
        youTube={youTube}
        transcriptionOffered={state.transcriptionOffered}
        isLocked={isLocked}
        isGoLiveOffered={false}
        video={
          <MeetingSwitch
            name={LABEL_VIDEO}
            line={VIDEO_EXPLAINED}
            notKnown={VIDEO_EXPLAINED}
            switched={{
              on: video,
              changing: false,
              asking: false,
              problem: null,
              answerLost: false,
            }}
            isLocked={isLocked}
            onChange={actions.setVideo}
          />
        }
      />
    </ConsolePart>
  );

  // The address and key come first and the settings after them, in the order the officer needs
  // them. The details appear only once the state has them, while the status line below is there
  // either way.
  return (
    <TeamsFrame
      title={state.meetingTitle ?? TEAMS_READY_WORDS.heading}
      council={councilTitle(council)}
    >
      <Console
        lamp={{ says: TEAMS_READY_WORDS.lead }}
        parts={{
          first: {
            heading: LABEL_WHAT_TO_PASTE,
            content: (
              <>
                {publishDetails && <TeamsPublishDetails withoutHeading details={publishDetails} />}
                <Status>
                  {noLongerPrepared ? MESSAGE_NO_LONGER_PREPARED : TEAMS_STREAMING_EXPLAINED}
                </Status>
              </>
            ),
          },
          others: [{ heading: GETTING_READY_WORDS.thisMeeting, content: settings }],
        }}
        foot={buttons}
      />
    </TeamsFrame>
  );
}
