/**
 * Has people asked whether they want to leave the page, until the function that this gives is
 * called. A browser asks in its own words, and the desktop application in its.
 */
export function askBeforeThePageIsLeft(): () => void {
  // One object for each asker: a browser takes the same listener only once.
  const asker = { handleEvent: ask };
  window.addEventListener('beforeunload', asker);
  return () => window.removeEventListener('beforeunload', asker);
}

function ask(event: BeforeUnloadEvent): void {
  event.preventDefault();
  // Chromium before 119 asks only if this is set too.
  event.returnValue = true;
}
