import { type ReactElement, type ReactNode, useId, useState } from 'react';
import { Button } from 'react-aria-components/Button';
import './fold.css';

export type FoldProps = {
  line: ReactNode;
  /** The line's spoken name, where it is longer than the line. */
  label?: string;
  children: ReactNode;
  /** It has no line then, and is open. What goes on in it does so when the room is gone. */
  hasRoom?: boolean;
};

/** A line that opens and closes what stands below it. It starts closed. */
export function Fold({ line, label, children, hasRoom = false }: FoldProps): ReactElement {
  const [isOpen, setOpen] = useState(hasRoom);
  const content = useId();
  return (
    <>
      {!hasRoom && (
        <Button
          className="fold__line"
          aria-expanded={isOpen}
          {...(isOpen && { 'aria-controls': content })}
          {...(label && { 'aria-label': label })}
          onPress={() => setOpen(!isOpen)}
        >
          {line}
        </Button>
      )}
      {(isOpen || hasRoom) && <div id={content}>{children}</div>}
    </>
  );
}
