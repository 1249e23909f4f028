import type { ReactElement } from 'react';
import { Button, FormMessage, Question, useStore } from '../../kit/index.ts';
import { Console } from '../console/Console.tsx';
import { ScrollingRegion } from '../console/ScrollingRegion.tsx';
import { BeforeGoingLive, type BeforeGoingLiveProps } from '../gettingReady/BeforeGoingLive.tsx';
import { CANCEL_WORDS } from '../words/countdown.ts';
import { meetingName } from '../../words/names.ts';
import { changeSoundFrom } from './changeSoundFrom.ts';
import { PreparedElsewhere } from './PreparedElsewhere.tsx';

export type PreparedScreenProps = Omit<BeforeGoingLiveProps, 'onChooseSoundFrom'>;

/**
 * The screen for a prepared meeting. A question to the officer replaces it, for example whether to
 * cancel.
 */
export function PreparedScreen(props: PreparedScreenProps): ReactElement {
  const { broadcast, soundFrom } = props;
  const { actions } = broadcast.thisDevice;
  const { cancelAsked, busy, capture, problem } = useStore(broadcast.thisDevice);
  const elsewhere = useStore(broadcast.anotherSystem);
  const isCancelling = busy === 'cancelling';
  if (soundFrom === 'thisDevice' && cancelAsked && busy !== 'starting' && busy !== 'stopping') {
    return (
      <Console
        heading={meetingName(capture.meetingTitle, capture.meetingId)}
        told={<FormMessage message={problem} />}
      >
        <ScrollingRegion>
          <Question asks={CANCEL_WORDS.question}>
            <Button variant="primary" isPending={isCancelling} onPress={actions.cancel}>
              {CANCEL_WORDS.yes}
            </Button>
            <Button isDisabled={isCancelling} onPress={actions.stopNotWanted}>
              {CANCEL_WORDS.no}
            </Button>
          </Question>
        </ScrollingRegion>
      </Console>
    );
  }
  // Another meeting has replaced this one at vorbels, and the officer wants to prepare this one
  // again.
  if (soundFrom === 'anotherSystem' && elsewhere.askingAbout !== null) {
    return (
      <Console heading={meetingName(elsewhere.meetingTitle, elsewhere.meetingId)}>
        <ScrollingRegion>
          <PreparedElsewhere meeting={elsewhere.askingAbout} {...broadcast.anotherSystem.actions} />
        </ScrollingRegion>
      </Console>
    );
  }
  return (
    <BeforeGoingLive
      {...props}
      onChooseSoundFrom={(chosen) => void changeSoundFrom(broadcast, chosen)}
    />
  );
}
