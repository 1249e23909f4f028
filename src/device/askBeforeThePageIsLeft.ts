/** For a browser alone, which puts the question in its own words: a computer's window would only not close. */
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
