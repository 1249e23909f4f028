import type { ReactElement, ReactNode } from 'react';
import { type Lamp, LampLine } from './Lamp.tsx';
import './consoleHead.css';

export type ConsoleHeadProps = {
  /** The meeting's name, most often. None where that is the page's own heading. */
  heading?: string;
  lamp?: Lamp;
  /** On air the head keeps its height whatever it says, and all below it its place. */
  keepsItsHeight?: boolean;
  /** Beside the lamp. */
  lines?: ReactNode;
  /** Beside the lamp, in place of its lines. */
  alarm?: ReactNode;
  /** At the far side. */
  figures?: ReactNode;
  /** The figures begin with a count, which an alarm leaves in sight. */
  hasACount?: boolean;
};

/** The console's dark head: what listeners hear, and what matters beside it. */
export function ConsoleHead(props: ConsoleHeadProps & { stays: boolean }): ReactElement {
  const { heading, lamp, keepsItsHeight = false, lines, alarm, figures, stays } = props;
  return (
    <div
      className="band"
      data-head={keepsItsHeight ? layoutOf(props) : undefined}
      data-stays={stays || undefined}
    >
      <div className="band__state">
        {heading && <h2>{heading}</h2>}
        {lamp && <LampLine {...lamp} />}
        {alarm && <div className="band__alarm">{alarm}</div>}
        {lines && !alarm && (keepsItsHeight ? <div className="band__lines">{lines}</div> : lines)}
      </div>
      {figures}
    </div>
  );
}

/** The style sheet has one layout for each. */
type Layout = 'word' | 'sentence' | 'alarm' | 'alarm-below-the-count';

function layoutOf({ lamp, lines, alarm, hasACount }: ConsoleHeadProps): Layout {
  if (alarm) return hasACount ? 'alarm-below-the-count' : 'alarm';
  const isASentence = lamp?.tally === 'not-heard' && lamp.reads !== 'word';
  return isASentence && lines ? 'sentence' : 'word';
}
