/** Finds the element that scrolls the given one. On a phone that is the page itself. */
export function scrollerOf(element: Element): Element | null {
  let parent = element.parentElement;
  while (parent && !/auto|scroll/.test(getComputedStyle(parent).overflowY)) {
    parent = parent.parentElement;
  }
  return parent ?? document.scrollingElement;
}
