import { createContext, type ReactElement, type ReactNode, useContext, useId } from 'react';
import { Panel } from './Panel.tsx';
import './panel.css';

export type ConsolePartProps = {
  heading: string;
  isWide?: boolean;
  /** Stands below everything that can be pressed, and is always in view. */
  foot?: ReactNode;
  children: ReactNode;
};

/** True where the parts are panels. In a phone's tabs and on other pages they form a column. */
export const ArePanels = createContext(false);

export function ConsolePart(props: ConsolePartProps): ReactElement {
  const { heading, foot, children } = props;
  const id = useId();
  if (useContext(ArePanels)) return <Panel {...props} />;
  return (
    <section className="part" aria-labelledby={id}>
      <h3 id={id}>{heading}</h3>
      {children}
      {foot && <div className="part__foot">{foot}</div>}
    </section>
  );
}
