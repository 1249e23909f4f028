import { type ReactElement, type ReactNode, useId, useState } from 'react';
import { Button } from 'react-aria-components/Button';
import './fold.css';

export type FoldProps = {
  line: ReactNode;
  /** What a screen reader says for the line, if that is more than its text. */
  label?: string;
  children: ReactNode;
  /**
   * True when there is room to show everything. It is then open and has no line to press. Whatever
   * people do in it stays when the room is gone.
   */
  hasRoom?: boolean;
};

/** A line that opens and closes what stands below it. It is closed at first. */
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
