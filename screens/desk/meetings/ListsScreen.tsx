import { type ReactElement, useRef } from 'react';
import { Button, CouldNotRead, Screen, Status } from '../../kit/index.ts';
import { ListNotReadAgain } from './ListNotReadAgain.tsx';
import type { CouncilMeetings } from './useCouncilMeetings.ts';

export type ListsScreenProps = {
  list: CouncilMeetings;
  onBack: () => void;
  onNewMeeting: () => void;
  children: ReactElement | null;
};

/** The lists of meetings, or why there are none. */
export function ListsScreen({
  list,
  onBack,
  onNewMeeting,
  children,
}: ListsScreenProps): ReactElement {
  const { isReading, lastChanged, meetings, problem, readAgain } = list;
  const lists = useRef<HTMLDivElement>(null);
  return (
    <Screen title="Meetings" footer={<Button onPress={onBack}>Back</Button>}>
      <div ref={lists} className="stack" tabIndex={-1} role="group" aria-label="Lists of meetings">
        <Button variant="primary" onPress={onNewMeeting}>
          New meeting
        </Button>
        {meetings === null && isReading && <Status>Getting the council's meetings…</Status>}
        {meetings === null && !isReading && problem !== null && (
          <CouldNotRead
            message={problem}
            onTryAgain={() => {
              readAgain();
              lists.current?.focus();
            }}
          />
        )}
        {meetings !== null && problem !== null && (
          <ListNotReadAgain
            problem={problem}
            afterAChange={lastChanged !== null}
            onReadAgain={readAgain}
          />
        )}
        {children}
      </div>
    </Screen>
  );
}
