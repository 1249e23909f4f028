import { createContext, type ReactElement, type ReactNode, useContext } from 'react';
import { ScrollingRegion } from './ScrollingRegion.tsx';
import './panel.css';

/**
 * The levels of the headings. In Teams they differ, as the page's own heading is the meeting's
 * name.
 */
export const ConsoleHeadings = createContext<{ part: 'h2' | 'h3'; within: 'h2' | 'h4' }>({
  part: 'h3',
  within: 'h4',
});

export type PanelProps = {
  /** Missing if the content is a question or brings its own heading. */
  heading?: string;
  isWide?: boolean;
  /** Doesn't scroll with the rest. */
  foot?: ReactNode;
  children?: ReactNode;
};

export function Panel(props: PanelProps): ReactElement {
  const { heading, isWide = false, foot, children } = props;
  const { part: Heading } = useContext(ConsoleHeadings);
  return (
    // The scrolling region has the panel's name, so the section needs none.
    <section className={isWide ? 'panel panel--wide' : 'panel'}>
      {heading && <Heading>{heading}</Heading>}
      <ScrollingRegion {...(heading && { label: heading })}>{children}</ScrollingRegion>
      {foot && <div className="panel__foot">{foot}</div>}
    </section>
  );
}
