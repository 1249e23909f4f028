import { type ReactElement, useEffect, useRef } from 'react';
import { FormMessage } from './FormMessage.tsx';
import { Notice } from './Notice.tsx';

export type Outcome = { text: string; isRefusal: boolean };

/** Says how a change went. It takes the focus, as the button that was pressed may be gone. */
export function OutcomeSaid({
  outcome,
  asALine = false,
  isHidden = false,
}: {
  outcome: Outcome;
  /** True for one small line, where room is kept for it. */
  asALine?: boolean;
  /** Drawn anew instead, it would take the focus from whoever is typing. */
  isHidden?: boolean;
}): ReactElement {
  const said = useRef<HTMLDivElement>(null);
  useEffect(() => said.current?.focus(), [outcome]);
  const { text, isRefusal } = outcome;
  return (
    <div ref={said} tabIndex={-1} hidden={isHidden}>
      {isRefusal && <FormMessage message={text} />}
      {!isRefusal && asALine && (
        <p className="small" role="status">
          {text}
        </p>
      )}
      {!isRefusal && !asALine && <Notice role="status">{text}</Notice>}
    </div>
  );
}
