import { createContext, type ReactElement, type ReactNode, useContext, useId } from 'react';
import { settlingClass } from '../../kit/index.ts';
import { Panel } from './Panel.tsx';
import './panel.css';

export type ConsolePartProps = {
  heading: string;
  isWide?: boolean;
  isSettling?: boolean;
  /** Said below all that can be pressed, and always in sight. */
  foot?: ReactNode;
  children: ReactNode;
};

/** Whether a console shows its parts as panels. A phone's tabs and other pages have them in a column. */
export const ArePanels = createContext(false);

/** A part of a broadcast's screen. */
export function ConsolePart(props: ConsolePartProps): ReactElement {
  const { heading, isSettling = false, foot, children } = props;
  const id = useId();
  if (useContext(ArePanels)) return <Panel {...props} />;
  return (
    <section className={settlingClass(isSettling, 'part')} aria-labelledby={id}>
      <h3 id={id}>{heading}</h3>
      {children}
      {foot && <div className="part__foot">{foot}</div>}
    </section>
  );
}
