import { type ReactElement, type ReactNode, useEffect, useId, useRef } from 'react';
import { settlingClass, useSettlingAtFirst } from '../state/useSettling.ts';
import { MoreBelow } from './MoreBelow.tsx';

export type ScreenProps = {
  title: string;
  children: ReactNode;
  footer?: ReactNode;
  /** A narrow card in the middle: there is one short thing to do, and nowhere else to go. */
  alone?: boolean;
  /**
   * Its look follows what is in it: a broadcast's console. The browser looks for one at each change within,
   * which other screens are spared: it would take most of the time of a key in a long transcript.
   */
  isOfABroadcast?: boolean;
};

/** One screen in the frame. With each new title the focus goes to its heading. */
export function Screen(props: ScreenProps): ReactElement {
  const { title, children, footer, alone = false, isOfABroadcast = false } = props;
  const heading = useRef<HTMLHeadingElement>(null);
  const body = useRef<HTMLDivElement>(null);
  const id = useId();
  const isSettling = useSettlingAtFirst();
  useEffect(() => {
    document.title = `${title} · Ondraval`;
    // What was scrolled was the screen before: on a phone that is the page itself.
    body.current?.scrollTo(0, 0);
    window.scrollTo(0, 0);
    heading.current?.focus({ preventScroll: true });
  }, [title]);
  const kind = (alone ? ' screen--alone' : '') + (isOfABroadcast ? ' screen--broadcast' : '');
  return (
    <section className={settlingClass(isSettling, `screen${kind}`)} aria-labelledby={id}>
      <header className="screen__head">
        <h1 ref={heading} id={id} tabIndex={-1}>
          {title}
        </h1>
      </header>
      <div ref={body} className="screen__body">
        {children}
        <MoreBelow />
      </div>
      {footer && <footer className="screen__foot">{footer}</footer>}
    </section>
  );
}
