import { createContext, type ReactElement, type ReactNode, useContext } from 'react';
import { MoreBelow, settlingClass } from '../../kit/index.ts';
import { ScrollingRegion } from './ScrollingRegion.tsx';
import './panel.css';

/** What the headings are below a meeting's name, which in Teams is the page's own heading. */
export const ConsoleHeadings = createContext<{ part: 'h2' | 'h3'; within: 'h2' | 'h4' }>({
  part: 'h3',
  within: 'h4',
});

export type PanelProps = {
  /** None where what is in it is a question or a heading itself. */
  heading?: string;
  isWide?: boolean;
  isSettling?: boolean;
  /** Always in sight, above and below what scrolls. */
  top?: ReactNode;
  foot?: ReactNode;
  children?: ReactNode;
};

/** One of the console's panels, side by side. */
export function Panel(props: PanelProps): ReactElement {
  const { heading, isWide = false, isSettling = false, top, foot, children } = props;
  const { part: Heading } = useContext(ConsoleHeadings);
  return (
    // What scrolls in it bears its name.
    <section className={settlingClass(isSettling, isWide ? 'panel panel--wide' : 'panel')}>
      {heading && <Heading>{heading}</Heading>}
      {top && (
        <div className="panel__top">
          {top}
          <MoreBelow />
        </div>
      )}
      <ScrollingRegion {...(heading && { label: heading })}>{children}</ScrollingRegion>
      {foot && <div className="panel__foot">{foot}</div>}
    </section>
  );
}
