/**
 * Keeps when the broadcast first started, beyond this page. The end of a pause gives the control row
 * a new start, and a page that is opened later would take the broadcast to begin there.
 */
import type { Watch } from '../../../kit/state/watches.ts';
import type { Controller } from '../controller.ts';
import { forgetWhenItStarted, noteWhenItFirstStarted } from '../known/row.ts';

const FIRST_START = 'first-start';

export function watchForTheFirstStart({ known, parts }: Controller): Watch {
  const { texts } = parts.memory;
  return {
    // A browser keeps no recording, so nothing tells its broadcasts apart.
    key() {
      const { phase, recording } = known.status;
      const { startedAtVorbelsMs } = known.row;
      const isKnown = phase === 'live' && recording !== null && startedAtVorbelsMs !== null;
      return isKnown ? `${recording} ${startedAtVorbelsMs}` : null;
    },
    begin() {
      const { recording } = known.status;
      const [keptFor, first] = texts.read(FIRST_START)?.split(' ') ?? [];
      if (keptFor === recording) noteWhenItFirstStarted(known.row, Number(first));
      else texts.keep(FIRST_START, `${recording} ${known.row.startedAtVorbelsMs}`);
    },
  };
}

/** vorbels has started the meeting again as a new broadcast. */
export function forgetTheFirstStart({ known, parts }: Controller): void {
  forgetWhenItStarted(known.row);
  parts.memory.texts.forget(FIRST_START);
}
