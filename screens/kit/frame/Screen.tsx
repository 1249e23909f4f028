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
import { MoreBelow } from './MoreBelow.tsx';

export type ScreenProps = {
  title: string;
  children: ReactNode;
  footer?: ReactNode;
  /**
   * True for a screen with one short thing to do and nowhere else to go. It is a narrow card in the
   * middle.
   */
  alone?: boolean;
};

const SetTheLook = createContext<(look: string | null) => void>(() => {});

/**
 * Gives the screen a look, a word that style sheets find in its `data-look`. Style sheets could
 * also test what the screen contains. But the browser would then test again at each change inside,
 * and in a long transcript that took most of the time of each key.
 */
export function useScreenLook(look: string): void {
  const setTheLook = useContext(SetTheLook);
  useLayoutEffect(() => {
    setTheLook(look);
    return () => setTheLook(null);
  }, [look, setTheLook]);
}

/** One screen in the frame. When the title changes, the focus goes to the heading. */
export function Screen(props: ScreenProps): ReactElement {
  const { title, children, footer, alone = false } = props;
  const heading = useRef<HTMLHeadingElement>(null);
  const body = useRef<HTMLDivElement>(null);
  const id = useId();
  const [look, setLook] = useState<string | null>(null);
  useEffect(() => {
    document.title = `${title} · Ondraval`;
    // The old screen may have been scrolled, and on a phone that scrolls the page itself.
    body.current?.scrollTo(0, 0);
    window.scrollTo(0, 0);
    heading.current?.focus({ preventScroll: true });
  }, [title]);
  return (
    <section
      className={alone ? 'screen screen--alone' : 'screen'}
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
