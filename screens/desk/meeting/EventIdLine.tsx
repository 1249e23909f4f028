/*
 * Shows the meeting's id with a button that copies it as text, and says in a status line what came
 * of the copying.
 */
import type { ReactElement } from 'react';
import { useCopying, copyThisLabel } from '../../kit/state/useCopying.ts';
import { Button } from '../../kit/index.ts';

/**
 * Serves as the visible label, in the button's spoken label and as the name given to copy.
 */
const EVENT_ID = 'Event id';

/** The meeting's id at vorbels, which support asks for. */
export function EventIdLine({ id }: { id: number }): ReactElement {
  const { copied, copy } = useCopying();
  return (
    <div className="event-id">
      {EVENT_ID} {id}
      <Button
        variant="quiet"
        aria-label={copyThisLabel(EVENT_ID)}
        onPress={() => copy(EVENT_ID, String(id))}
      >
        <svg viewBox="0 0 24 24" aria-hidden="true">
          <path d="M8.5 8.5h11v11h-11zM15.5 8.5v-4h-11v11h4" />
        </svg>
      </Button>
      <span className="small" role="status">
        {copied?.says}
      </span>
    </div>
  );
}
