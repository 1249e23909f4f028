import { type ReactElement, useEffect, useRef } from 'react';
import { FormMessage, Notice } from '../../kit/index.ts';

/** What became of a change. The focus goes there, as the button that was pressed may be gone. */
export function OutcomeSaid({
  outcome,
}: {
  outcome: { text: string; isRefusal: boolean };
}): ReactElement {
  const said = useRef<HTMLDivElement>(null);
  useEffect(() => said.current?.focus(), [outcome]);
  const { text, isRefusal } = outcome;
  return (
    <div ref={said} className="outcome" tabIndex={-1}>
      {isRefusal ? <FormMessage message={text} /> : <Notice role="status">{text}</Notice>}
    </div>
  );
}
