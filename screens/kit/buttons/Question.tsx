import {
  type ReactElement,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react';
import { settlingClass, useSettlingAtFirst } from '../state/useSettling.ts';
import './buttons.css';

export type QuestionProps = {
  asks: string;
  /** The buttons that answer it. */
  children: ReactNode;
  /** Told when it appears, and when it goes, be it with its screen. */
  onOpenChange?: (isOpen: boolean) => void;
};

/** Stands in the place of what led to it. It takes the focus, and for a moment no presses. */
export function Question({ asks, children, onOpenChange }: QuestionProps): ReactElement {
  const question = useRef<HTMLParagraphElement>(null);
  const isSettling = useSettlingAtFirst();
  const tell = useEffectEvent((isOpen: boolean) => onOpenChange?.(isOpen));
  useLayoutEffect(() => {
    tell(true);
    return () => tell(false);
  }, []);
  useEffect(() => question.current?.focus(), []);
  return (
    <div className={settlingClass(isSettling, 'ask')}>
      <p ref={question} className="ask__question" role="alert" tabIndex={-1}>
        {asks}
      </p>
      <div className="buttons">{children}</div>
    </div>
  );
}
