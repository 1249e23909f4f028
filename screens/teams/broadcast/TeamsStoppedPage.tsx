import { type ReactElement, useState } from 'react';
import { APPROVE_AND_PUBLISH } from '../../broadcast/words/stopping.ts';
import { Button, Notice, useAction } from '../../kit/index.ts';
import { meetingSubPageId } from '../host/tabAddresses.ts';
import { TeamsFrame } from '../TeamsFrame.tsx';
import { TEAMS_STOPPED_WORDS as WORDS } from '../teamsWords.ts';

export type TeamsStoppedPageProps = {
  council: string;
  /** The meeting's id, or 0 when it is not known. */
  meetingId: number;
  openInTheAppTab: (subPageId: string) => Promise<void>;
  onDone: () => void;
};

export function TeamsStoppedPage(props: TeamsStoppedPageProps): ReactElement {
  const { council, meetingId, openInTheAppTab, onDone } = props;
  const [hasFailed, setHasFailed] = useState(false);
  const { running, run } = useAction();
  const canBePublished = meetingId > 0;

  async function publish(): Promise<void> {
    setHasFailed(false);
    await openInTheAppTab(meetingSubPageId({ meetingId, tab: 'publishing' })).catch(() =>
      setHasFailed(true),
    );
  }

  return (
    <TeamsFrame alone title={WORDS.heading} council={council}>
      <div className="form">
        <p>{WORDS.lead}</p>
        {hasFailed && (
          <Notice gravity="warning" role="alert">
            {WORDS.notOpened}
          </Notice>
        )}
        <div className="form form--near">
          {canBePublished && (
            <Button variant="primary" isPending={running !== null} onPress={() => run(publish)}>
              {APPROVE_AND_PUBLISH}
            </Button>
          )}
          <Button {...(!canBePublished && { variant: 'primary' })} onPress={onDone}>
            {WORDS.back}
          </Button>
        </div>
      </div>
    </TeamsFrame>
  );
}
