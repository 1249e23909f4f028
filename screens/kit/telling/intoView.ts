/**
 * For the `ref` of what is said: brings it into view, unless somebody is at work on something else, which
 * must not move under the hand.
 */
export function intoView(said: Element | null): void {
  const focused = document.activeElement;
  const isElsewhere =
    focused instanceof HTMLElement &&
    focused.tabIndex >= 0 &&
    !said?.parentElement?.contains(focused);
  if (!isElsewhere) said?.scrollIntoView({ block: 'nearest' });
}
