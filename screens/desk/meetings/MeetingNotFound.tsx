import type { ReactElement } from 'react';
import { Button, CouldNotRead, Screen, Status } from '../../kit/index.ts';

export type MeetingNotFoundProps = {
  isReading: boolean;
  /** Why the list that should have the meeting could not be read. */
  problem: string | null;
  onBack: () => void;
  onTryAgain: () => void;
};

/** Shown when the council's list doesn't have the meeting, or doesn't have it yet. */
export function MeetingNotFound(props: MeetingNotFoundProps): ReactElement {
  const { isReading, problem } = props;
  return (
    <Screen title="A meeting" footer={<Button onPress={props.onBack}>Back</Button>}>
      {isReading && <Status>Getting the meeting…</Status>}
      {!isReading && problem !== null && (
        <CouldNotRead message={problem} onTryAgain={props.onTryAgain} />
      )}
      {!isReading && problem === null && (
        <p>Ondraval does not list this meeting. It may have been deleted.</p>
      )}
    </Screen>
  );
}
