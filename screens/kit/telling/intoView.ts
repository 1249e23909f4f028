/**
 * Used as the `ref` of a message: scrolls to it, unless somebody is working on something else,
 * which must not move.
 */
export function intoView(said: Element | null): void {
  const focused = document.activeElement;
  const isElsewhere =
    focused instanceof HTMLElement &&
    focused.tabIndex >= 0 &&
    !said?.parentElement?.contains(focused);
  if (!isElsewhere) said?.scrollIntoView({ block: 'nearest' });
}
