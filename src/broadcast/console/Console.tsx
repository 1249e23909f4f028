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
  /** At the far side of the head. */
  figures?: ReactNode;
  children: ReactNode;
};

/** A sentence that takes two lines. */
const LONG_CHARACTERS = 60;

/** Notices of the whole page, which stand between the head and the panels. */
export const ConsoleNotices = createContext<ReactNode>(null);

/** The screen of a broadcast: a dark head with the lamp, and below it panels that never move. */
export function Console({ heading, lamp, lines, figures, children }: ConsoleProps): ReactElement {
  const notices = useContext(ConsoleNotices);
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
          {lines}
        </div>
        {figures}
      </div>
      {notices}
      {children}
    </div>
  );
}

function isOneWord(says: string): boolean {
  return !says.includes(' ');
}
