import {
  createContext,
  type ReactElement,
  type ReactNode,
  useContext,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { settlingClass, useSettlingAtFirst } from '../state/useSettling.ts';
import { MoreBelow } from './MoreBelow.tsx';

export type ScreenProps = {
  title: string;
  children: ReactNode;
  footer?: ReactNode;
  /** A narrow card in the middle: there is one short thing to do, and nowhere else to go. */
  alone?: boolean;
};

const SetTheLook = createContext<(look: string | null) => void>(() => {});

/**
 * Gives the screen around what is shown a look of its own, in words that style sheets find in its
 * `data-look`. They could look for what is in a screen themselves, but only again at each change within:
 * in a long transcript, that took most of the time of a key.
 */
export function useScreenLook(look: string): void {
  const setTheLook = useContext(SetTheLook);
  useLayoutEffect(() => {
    setTheLook(look);
    return () => setTheLook(null);
  }, [look, setTheLook]);
}

/** One screen in the frame. With each new title the focus goes to its heading. */
export function Screen(props: ScreenProps): ReactElement {
  const { title, children, footer, alone = false } = props;
  const heading = useRef<HTMLHeadingElement>(null);
  const body = useRef<HTMLDivElement>(null);
  const id = useId();
  const [look, setLook] = useState<string | null>(null);
  const isSettling = useSettlingAtFirst();
  useEffect(() => {
    document.title = `${title} · Ondraval`;
    // What was scrolled was the screen before: on a phone that is the page itself.
    body.current?.scrollTo(0, 0);
    window.scrollTo(0, 0);
    heading.current?.focus({ preventScroll: true });
  }, [title]);
  return (
    <section
      className={settlingClass(isSettling, alone ? 'screen screen--alone' : 'screen')}
      data-look={look ?? undefined}
      aria-labelledby={id}
    >
      <header className="screen__head">
        <h1 ref={heading} id={id} tabIndex={-1}>
          {title}
        </h1>
      </header>
      <div ref={body} className="screen__body">
        <SetTheLook value={setLook}>{children}</SetTheLook>
        <MoreBelow />
      </div>
      {footer && <footer className="screen__foot">{footer}</footer>}
    </section>
  );
}
