import type { ReactElement } from 'react';
import { AskFirstButton, FormMessage, MoreBelow, useStore } from '../../kit/index.ts';
import { Console } from '../console/Console.tsx';
import { BeforeGoingLive, type BeforeGoingLiveProps } from '../gettingReady/BeforeGoingLive.tsx';
import { CANCEL_WORDS } from '../words/countdown.ts';
import { meetingName } from '../../words/names.ts';
import { changeSoundFrom } from './changeSoundFrom.ts';

export type PreparedScreenProps = Omit<BeforeGoingLiveProps, 'onChooseSoundFrom'>;

/** A meeting is prepared. A cancel asked outside the page comes before everything else. */
export function PreparedScreen(props: PreparedScreenProps): ReactElement {
  const { broadcast, soundFrom } = props;
  const { actions } = broadcast.thisDevice;
  const { cancelAsked, busy, capture, problem } = useStore(broadcast.thisDevice);
  if (soundFrom === 'thisDevice' && cancelAsked && busy !== 'starting' && busy !== 'stopping') {
    return (
      <Console
        heading={meetingName(capture.meetingTitle, capture.meetingId)}
        told={<FormMessage message={problem} />}
      >
        <div className="scroll">
          <AskFirstButton
            ask={CANCEL_WORDS.yes}
            question={CANCEL_WORDS.question}
            yes={CANCEL_WORDS.yes}
            no={CANCEL_WORDS.no}
            alreadyAsked
            isPending={busy === 'cancelling'}
            onYes={actions.cancel}
            onNo={actions.stopNotWanted}
          />
          <MoreBelow />
        </div>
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
