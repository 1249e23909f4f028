import { createContext, type ReactElement, type ReactNode, useContext } from 'react';
import './console.css';

/**
 * What listeners hear now, on the one lamp that says so: red while they hear the room, amber while
 * they should and don't, and unlit while nothing is said of it.
 */
export type Lamp = {
  says: string;
  tally?: 'on-air' | 'not-heard';
};

export type ConsoleProps = {
  /** The meeting's name, most often. None where that is the page's own heading. */
  heading?: string;
  lamp?: Lamp;
  /** After the lamp. */
  lines?: ReactNode;
  /** Beside the lamp, in place of its lines: the head keeps its height. */
  alarm?: ReactNode;
  /** At the far side of the head. */
  figures?: ReactNode;
  /** Why a press failed, and what else is told meanwhile: below the panels, where it moves none of them. */
  told?: ReactNode;
  children: ReactNode;
};

/** A sentence that takes two lines. */
const LONG_CHARACTERS = 60;

/** Notices of the whole page: what stays as it is stands above the panels, what comes and goes below. */
export const ConsoleNotices = createContext<{ lasting: ReactNode; passing: ReactNode }>({
  lasting: null,
  passing: null,
});

/** The screen of a broadcast: a dark head with the lamp, and below it panels that never move. */
export function Console(props: ConsoleProps): ReactElement {
  const { heading, lamp, lines, alarm, figures, told, children } = props;
  const { lasting, passing } = useContext(ConsoleNotices);
  return (
    <div className="console" data-tally={lamp?.tally}>
      <div className="band">
        <div className="band__state">
          {heading && <h2>{heading}</h2>}
          {lamp && (
            <p
              className="lamp"
              role="status"
              data-tally={lamp.tally}
              data-sentence={lamp.says.endsWith('.') || undefined}
              data-short={isOneWord(lamp.says) || undefined}
              data-long={lamp.says.length > LONG_CHARACTERS || undefined}
            >
              {lamp.says}
            </p>
          )}
          {alarm && <div className="band__alarm">{alarm}</div>}
          {lines}
        </div>
        {figures}
      </div>
      {lasting}
      {children}
      <div className="console__told">
        {passing}
        {told}
      </div>
    </div>
  );
}

function isOneWord(says: string): boolean {
  return !says.includes(' ');
}
