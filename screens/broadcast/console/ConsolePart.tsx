import { type ReactElement, type ReactNode, useId } from 'react';
import { settlingClass } from '../../kit/index.ts';
import { Panel } from './Panel.tsx';

export type ConsolePartProps = {
  heading: string;
  /** Beside others; else in a column, or a phone's tab. */
  asAPanel: boolean;
  isWide?: boolean;
  isSettling?: boolean;
  /** Said below all that can be pressed, and always in sight. */
  foot?: ReactNode;
  children: ReactNode;
};

/** A part of a broadcast's screen that is a panel where there is room for panels. */
export function ConsolePart(props: ConsolePartProps): ReactElement {
  const { heading, asAPanel, isWide = false, isSettling = false, foot, children } = props;
  const id = useId();
  if (asAPanel) {
    return (
      <Panel heading={heading} isWide={isWide} isSettling={isSettling} foot={foot}>
        {children}
      </Panel>
    );
  }
  return (
    <section className={settlingClass(isSettling, 'part')} aria-labelledby={id}>
      <h3 id={id}>{heading}</h3>
      {children}
      {foot && <div className="part__foot">{foot}</div>}
    </section>
  );
}
