import { flushSync } from 'react-dom';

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

/** On a phone that is the page itself. */
function scrollerOf(element: HTMLElement): Element | null {
  let parent = element.parentElement;
  while (parent && !/auto|scroll/.test(getComputedStyle(parent).overflowY)) {
    parent = parent.parentElement;
  }
  return parent ?? document.scrollingElement;
}
