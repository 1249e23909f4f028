/*
 * Draws the page that a signed-in person starts from, around one question: is this device's
 * capture idle? If it is, the officer can sign out and can broadcast the next meeting directly. If
 * it isn't, a sentence takes the place of the sign-out button, a notice says what the device is
 * doing, and the next meeting loses its own button. The council's readings are made once here and
 * shared by the parts below that show them.
 */
import type { ReactElement } from 'react';
import type { CapturePhase } from '../../../protocol/captureProtocol.ts';
import { SendingNotices } from '../../broadcast/recordings/SendingNotices.tsx';
import type { SendingNotice } from '../../broadcast/words/sending.ts';
import { Button, Notice, Screen, isolated, useAction } from '../../kit/index.ts';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import type { SessionDetails } from '../../vorbels/account/sessionDetails.ts';
import { UpdateDueNotice } from '../updates/UpdateNotices.tsx';
import { CouncilFigures } from './CouncilFigures.tsx';
import { NextMeeting } from './NextMeeting.tsx';
import { SignedInFacts } from './SignedInFacts.tsx';
import { useHomeFigures } from './useHomeFigures.ts';
import './home.css';

export type HomeScreenProps = {
  details: SessionDetails;
  /** What this device's capture is doing. */
  capture: CapturePhase;
  sendingNotices: readonly SendingNotice[];
  /**
   * Handed on to the sending notices. The caller passes 0 while the capture is not idle, so no
   * recordings are pointed out during a broadcast.
   */
  recordingsToLookAt: number;
  onLookAtTheRecordings: () => void;
  onBroadcastThis: (meeting: WindowMeeting) => void;
  onOpenPage: (page: string) => void;
  /**
   * Called when one of the council's readings fails in a way that puts the sign-in in doubt, and
   * at most once for each mount of this screen.
   */
  onCheckSession: () => void;
  onSignOut: () => Promise<void>;
};

/**
 * Leaving 'idle' out of the type means that a phase added to CapturePhase won't compile until it
 * has words here, and that the idle phase can't be looked up by mistake.
 */
const DEVICE_STATES_IN_WORDS: Readonly<Record<Exclude<CapturePhase, 'idle'>, string>> = {
  prepared:
    'This device is connected and ready to broadcast. Press Broadcast a meeting to start it or cancel it.',
  live: 'This device is broadcasting. Press Broadcast a meeting to see it or stop it.',
  resuming:
    'This device is recording a meeting it was broadcasting. Press Broadcast a meeting to carry it on or stop it.',
  recordingOnly:
    'This device is recording a meeting, and nobody is hearing it. Press Broadcast a meeting to stop it.',
};

/**
 * Stands in the footer where the sign-out button would be. It names what has to end first, which
 * differs by phase: a prepared broadcast is cancelled, a live one stopped.
 */
const BEFORE_SIGNING_OUT: Readonly<Record<Exclude<CapturePhase, 'idle'>, string>> = {
  prepared: 'Cancel the broadcast before signing out.',
  live: 'Stop the broadcast before signing out.',
  resuming: 'Stop the broadcast before signing out.',
  recordingOnly: 'Stop recording before signing out.',
};

export function HomeScreen(props: HomeScreenProps): ReactElement {
  const { details, capture, sendingNotices, recordingsToLookAt } = props;
  // Read here and not in the parts below, because the next meeting and the council's figures both
  // use the list of meetings. Reading it in each would ask for it twice.
  const figures = useHomeFigures(props.onCheckSession);
  const { running, run } = useAction();
  // Comparing capture with 'idle' before each lookup also narrows its type, which both tables of
  // words need.
  return (
    <Screen
      title={`Signed in as ${isolated(details.person.name)}`}
      footer={
        capture === 'idle' ? (
          <Button isPending={running !== null} onPress={() => run(props.onSignOut)}>
            {running === null ? 'Sign out' : 'Signing out…'}
          </Button>
        ) : (
          <p>{BEFORE_SIGNING_OUT[capture]}</p>
        )
      }
    >
      <div className="home">
        <UpdateDueNotice update={details.update} />
        <NextMeeting
          meetings={figures.meetings}
          mayBroadcast={capture === 'idle'}
          onBroadcastThis={props.onBroadcastThis}
          onOpenBroadcast={() => props.onOpenPage('broadcast')}
        />
        <SignedInFacts details={details} onOpenPage={props.onOpenPage} />
        {/*
         * Lines that come and go stand below everything that can be pressed, so that no button
         * moves.
         */}
        {capture !== 'idle' && (
          <Notice gravity="warning" role="status">
            {DEVICE_STATES_IN_WORDS[capture]}
          </Notice>
        )}
        <SendingNotices
          notices={sendingNotices}
          toLookAt={recordingsToLookAt}
          onLookAt={props.onLookAtTheRecordings}
        />
        <CouncilFigures figures={figures} />
        <p className="small">
          You stay signed in on this device until you sign out, or until it goes 30 days unused.
        </p>
      </div>
    </Screen>
  );
}
