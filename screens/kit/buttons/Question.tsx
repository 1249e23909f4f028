import {
  type ReactElement,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react';
import './buttons.css';

export type QuestionProps = {
  asks: string;
  /** The buttons with the answers. */
  children: ReactNode;
  /** Called when the question appears and when it goes, also if the whole screen goes. */
  onOpenChange?: (isOpen: boolean) => void;
};

/** A question that takes the place of the button that led to it. It gets the focus. */
export function Question({ asks, children, onOpenChange }: QuestionProps): ReactElement {
  const question = useRef<HTMLParagraphElement>(null);
  const tell = useEffectEvent((isOpen: boolean) => onOpenChange?.(isOpen));
  useLayoutEffect(() => {
    tell(true);
    return () => tell(false);
  }, []);
  useEffect(() => question.current?.focus(), []);
  return (
    <div className="ask">
      <p ref={question} className="ask__question" role="alert" tabIndex={-1}>
        {asks}
      </p>
      <div className="buttons">{children}</div>
    </div>
  );
}
