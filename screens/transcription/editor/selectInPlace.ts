import { flushSync } from 'react-dom';
import { scrollerOf } from '../../kit/frame/scrollerOf.ts';

/**
 * Selects a line without moving it. The line selected before loses its buttons, which would move
 * everything below it away from under the finger. Then the new line's own buttons are scrolled into
 * view.
 */
export function selectInPlace(line: HTMLElement, select: () => void): void {
  const before = line.getBoundingClientRect().top;
  flushSync(select);
  const slipped = line.getBoundingClientRect().top - before;
  if (slipped !== 0) scrollerOf(line)?.scrollBy(0, slipped);
  line.lastElementChild?.scrollIntoView({ block: 'nearest' });
}
