/*
 * Frames the lists of meetings, which come in as children, and says above them how the reading of
 * the council's list went. While there are no meetings yet, a status or a problem with a retry
 * stands there; once there are some, a failed reading only adds a warning. When the screen is
 * hidden and shown again, it returns to the same scroll position and focus.
 */
import { type ReactElement, type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { Button, CouldNotRead, Screen, Status } from '../../kit/index.ts';
import { scrollerOf } from '../../kit/frame/scrollerOf.ts';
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
  useBackInPlace(lists);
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
              // The retry is drawn only while nothing is being read, so its button goes away when
              // reading starts. Focus moves to the group first, which tabIndex -1 lets a script
              // focus.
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

/** Whoever comes back from a meeting goes on at its row, where they left the lists. */
function useBackInPlace(lists: RefObject<HTMLElement | null>): void {
  // Null until the lists have been hidden once, so the first showing moves neither scroll nor
  // focus.
  const goBack = useRef<() => void>(null);
  useLayoutEffect(() => {
    const shown = lists.current;
    return () => {
      // Read in the cleanup of a layout effect, while the rows are still displayed; a hidden
      // element can hold neither focus nor scroll position.
      const scroller = shown && scrollerOf(shown);
      const scrolled = scroller?.scrollTop ?? 0;
      const focused = document.activeElement as HTMLElement | null;
      goBack.current = () => {
        scroller?.scrollTo(0, scrolled);
        // Focusing would otherwise scroll the row into view and undo the position just set.
        focused?.focus({ preventScroll: true });
      };
    };
  }, [lists]);
  useEffect(() => {
    // The tabs, which stand above the rows, are back only in the next frame.
    const frame = requestAnimationFrame(() => goBack.current?.());
    return () => cancelAnimationFrame(frame);
  }, []);
}
