import { flushSync } from 'react-dom';
import { scrollerOf } from '../../kit/frame/scrollerOf.ts';

/**
 * Selects a line where it stands: the one selected before loses its buttons, and what is below it would
 * slip away from under the hand. Then brings the line's own buttons into view.
 */
export function selectInPlace(line: HTMLElement, select: () => void): void {
  const before = line.getBoundingClientRect().top;
  flushSync(select);
  const slipped = line.getBoundingClientRect().top - before;
  if (slipped !== 0) scrollerOf(line)?.scrollBy(0, slipped);
  line.lastElementChild?.scrollIntoView({ block: 'nearest' });
}
