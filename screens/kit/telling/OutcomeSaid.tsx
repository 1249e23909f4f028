import { type ReactElement, useEffect, useRef } from 'react';
import { FormMessage } from './FormMessage.tsx';
import { Notice } from './Notice.tsx';

export type Outcome = { text: string; isRefusal: boolean };

/** Enter sends nothing from these fields, so whoever is in one is not waiting for an outcome. */
const TYPED_IN = 'textarea, [role="combobox"]';

/**
 * Says how a change went. It takes the focus, as the button that was pressed may be gone, but not
 * from whoever has gone on to type.
 */
export function OutcomeSaid({
  outcome,
  asALine = false,
  isHidden = false,
}: {
  outcome: Outcome;
  /**
   * True for one small line, where room is kept for it. That room was in view when the change was
   * asked for, so whoever has scrolled on since isn't brought back.
   */
  asALine?: boolean;
  /** Drawn anew instead, it would take the focus from whoever is typing. */
  isHidden?: boolean;
}): ReactElement {
  const said = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!document.activeElement?.matches(TYPED_IN)) said.current?.focus({ preventScroll: asALine });
  }, [outcome, asALine]);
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
