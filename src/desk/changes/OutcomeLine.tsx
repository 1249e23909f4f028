import { type ReactElement, useEffect, useRef } from 'react';

/** What became of the last change. */
export type Outcome = { text: string; isRefusal: boolean };

/** Takes the focus with each new one: the button that was pressed can be gone, or far away. */
export function OutcomeLine({ outcome }: { outcome: Outcome | null }): ReactElement {
  const line = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (outcome !== null) line.current?.focus();
  }, [outcome]);
  return (
    <div
      ref={line}
      className={outcome ? 'notice outcome' : 'visually-hidden'}
      data-gravity={outcome?.isRefusal ? 'failure' : undefined}
      role="status"
      tabIndex={-1}
    >
      {outcome?.text}
    </div>
  );
}
