/** A browser puts the question in its own words, and the desktop application in its. */
export function askBeforeThePageIsLeft(): () => void {
  // One object for each asker: a browser takes the same listener only once.
  const asker = { handleEvent: ask };
  window.addEventListener('beforeunload', asker);
  return () => window.removeEventListener('beforeunload', asker);
}

function ask(event: BeforeUnloadEvent): void {
  event.preventDefault();
  // For Chromium before 119.
  event.returnValue = true;
}
