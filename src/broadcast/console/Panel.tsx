import { type ReactElement, type ReactNode, useId } from 'react';
import { settlingClass } from '../../kit/index.ts';
import { ScrollingRegion } from './ScrollingRegion.tsx';

export type PanelProps = {
  heading: string;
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
  const id = useId();
  return (
    <section
      className={settlingClass(isSettling, isWide ? 'panel panel--wide' : 'panel')}
      aria-labelledby={id}
    >
      <h3 id={id}>{heading}</h3>
      {top && <div className="panel__top">{top}</div>}
      <ScrollingRegion label={heading}>{children}</ScrollingRegion>
      {foot && <div className="panel__foot">{foot}</div>}
    </section>
  );
}
