/*
 * Shows whether the council has a YouTube channel and lets an Admin connect or disconnect it. The
 * outer component makes one controller, and the components below it read that controller's store,
 * so a change started in one of them shows in the others. ReadArea calls its child function only
 * once the connection is loaded; from there the channel decides which buttons appear. Presses go
 * back to the controller, whose new state draws the panel again.
 */
import { type ReactElement, useId } from 'react';
import { PRIVACY_POLICY_LINK } from '../../council/links.tsx';
import { openInBrowser } from '../../device/view.ts';
import { realTimers } from '../../../tools/timers.ts';
import {
  AskFirstButton,
  Button,
  FormMessage,
  Notice,
  OutsideLink,
  isolated,
  useController,
  useStore,
} from '../../kit/index.ts';
import * as youTube from '../../vorbels/meetings/youTube.ts';
import { ReadArea } from '../reading/ReadArea.tsx';
import { channelConnectedInWords, leftShowingInWords } from '../youtube/youTubeWords.ts';
import {
  type ChannelConnection,
  createChannelConnection,
  isConnected,
} from './channelConnection.ts';
import { CHANNEL_WORDS as WORDS } from './settingsWords.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';
import { vorbelsFor } from '../../vorbels/client/vorbelsSession.ts';

/**
 * The note is text to go with the session check, or null for none.
 */
export type YouTubePanelProps = {
  onCheckSession: (note: string | null) => void;
};

/** The YouTube channel to which the council's recordings may be sent. */
export function YouTubePanel({ onCheckSession }: YouTubePanelProps): ReactElement | null {
  const session = useVorbelsSession();
  const controller = useController(() =>
    createChannelConnection({
      vorbels: vorbelsFor(session, youTube),
      openInBrowser,
      // The controller calls this without arguments, so the null note is filled in here.
      checkSession: () => onCheckSession(null),
      timers: realTimers,
      now: Date.now,
    }),
  );
  // Nothing is drawn for as long as `useController` gives no controller.
  return controller && <Panel controller={controller} />;
}

function Panel({ controller }: { controller: ChannelConnection }): ReactElement {
  const heading = useId();
  // `leftShowing` is drawn here and not in `Channel`'s connected view, because it is filled by a
  // disconnect, after which `channel` is null and that view is gone.
  const { connection, leftShowing } = useStore(controller);
  return (
    <section aria-labelledby={heading}>
      <h2 id={heading}>YouTube</h2>
      <ReadArea state={connection} loading={WORDS.reading} onTryAgain={controller.tryAgain}>
        {(read) => (
          <>
            {!read.available && <p>{WORDS.notSetUp}</p>}
            {leftShowing.length > 0 && (
              <Notice gravity="warning" role="alert">
                {leftShowingInWords(leftShowing)}
              </Notice>
            )}
            {read.available && <Channel connection={read} controller={controller} />}
          </>
        )}
      </ReadArea>
    </section>
  );
}

function Channel({
  connection,
  controller,
}: {
  connection: youTube.YouTubeConnection;
  controller: ChannelConnection;
}): ReactElement {
  const { channel } = connection;
  // The order of the checks matters: null means no channel at all, and `isConnected` then tells a
  // working channel from one with `mustConnectAgain` set.
  if (channel === null) return <ToConnect controller={controller} />;
  if (isConnected(connection)) {
    return (
      <div className="chosen">
        <p>
          Connected to {isolated(channel.title)} {channelConnectedInWords(channel)}
        </p>
        <Disconnect controller={controller} />
      </div>
    );
  }
  // Here a channel is still held but its access has ended, so it can be connected again or given
  // up.
  return (
    <>
      <Notice gravity="warning">{WORDS.accessEnded}</Notice>
      <ToConnect controller={controller} />
      <Disconnect controller={controller} />
    </>
  );
}

function ToConnect({ controller }: { controller: ChannelConnection }): ReactElement {
  // `waiting` and `hasStoppedWaiting` are not shown together: starting to wait clears the flag,
  // and stopping sets `waiting` to null.
  const { waiting, hasStoppedWaiting, changes } = useStore(controller);
  // `working` names the change under way. While it is 'connect' this button is pending and the one
  // to disconnect is disabled, and the other way round.
  const { working, outcome } = changes;
  return (
    <div className="beside">
      <div className="stack">
        <p>{WORDS.explained}</p>
        <OutsideLink address={PRIVACY_POLICY_LINK.address}>{WORDS.privacyPolicy}</OutsideLink>
      </div>
      <div className="stack">
        <Button
          variant="primary"
          isPending={working === 'connect'}
          isDisabled={working === 'disconnect'}
          onPress={controller.connect}
        >
          {WORDS.connect}
        </Button>
        {outcome?.change === 'connect' && <FormMessage message={outcome.text} />}
        {waiting && (
          <Notice>
            <p role="status">{WORDS.chooseOnGooglesPage}</p>
            <p>
              <OutsideLink address={waiting.googlesPage}>{WORDS.openGooglesPage}</OutsideLink>
            </p>
          </Notice>
        )}
        {waiting?.problem && <FormMessage message={`${waiting.problem} ${WORDS.asksAgain}`} />}
        {hasStoppedWaiting && (
          <Notice gravity="warning" role="status">
            {WORDS.stoppedWaiting}
          </Notice>
        )}
      </div>
    </div>
  );
}

function Disconnect({ controller }: { controller: ChannelConnection }): ReactElement {
  // The outcome carries the name of its change, so a refusal to disconnect appears under this
  // button and not under the one to connect.
  const { working, outcome } = useStore(controller).changes;
  return (
    <>
      <AskFirstButton
        ask={WORDS.disconnect}
        question={WORDS.disconnectQuestion}
        yes={WORDS.disconnectYes}
        no={WORDS.disconnectNo}
        isPending={working === 'disconnect'}
        isDisabled={working === 'connect'}
        onYes={controller.disconnect}
        onNo={controller.forget}
      />
      {outcome?.change === 'disconnect' && <FormMessage message={outcome.text} />}
    </>
  );
}
