import type { ReactElement, ReactNode } from 'react';
import { type Lamp, LampLine } from './Lamp.tsx';
import './consoleHead.css';

export type ConsoleHeadProps = {
  /** Usually the meeting's name. It is missing where the page's own heading says it. */
  heading?: string;
  lamp?: Lamp;
  /** True on air: the head's height then never changes, so that nothing below it moves. */
  keepsItsHeight?: boolean;
  /** Lines beside the lamp. */
  lines?: ReactNode;
  /** Replaces the lines beside the lamp. */
  alarm?: ReactNode;
  /** Figures at the far side of the head. */
  figures?: ReactNode;
  /** True if the figures begin with a count, which stays in view beside an alarm. */
  hasACount?: boolean;
};

/** A meeting's name that may need two lines on air, which are set smaller. */
const LONG_CHARACTERS = 30;

/** The dark head of a broadcast screen. It says what listeners hear. */
export function ConsoleHead(props: ConsoleHeadProps & { stays: boolean }): ReactElement {
  const { heading, lamp, keepsItsHeight = false, lines, alarm, figures, stays } = props;
  return (
    <div
      className="band"
      data-head={keepsItsHeight ? layoutOf(props) : undefined}
      data-stays={stays || undefined}
    >
      <div className="band__state">
        {heading && <h2 data-long={heading.length > LONG_CHARACTERS || undefined}>{heading}</h2>}
        {lamp && <LampLine {...lamp} />}
        {alarm && <div className="band__alarm">{alarm}</div>}
        {lines && !alarm && (keepsItsHeight ? <div className="band__lines">{lines}</div> : lines)}
      </div>
      {figures}
    </div>
  );
}

/** The style sheet has a layout for each of these. */
type Layout = 'word' | 'sentence' | 'alarm' | 'alarm-below-the-count';

function layoutOf({ lamp, lines, alarm, hasACount }: ConsoleHeadProps): Layout {
  if (alarm) return hasACount ? 'alarm-below-the-count' : 'alarm';
  const isASentence = lamp?.tally === 'not-heard' && lamp.reads !== 'word';
  return isASentence && lines ? 'sentence' : 'word';
}
