/** For a browser alone, which puts the question in its own words: a computer's window would only not close. */
export function askBeforeThePageIsLeft(): () => void {
  // Each asker's own, so that one that stops leaves the others'.
  const ask = (event: BeforeUnloadEvent) => {
    event.preventDefault();
    // For Chromium before 119.
    event.returnValue = true;
  };
  window.addEventListener('beforeunload', ask);
  return () => window.removeEventListener('beforeunload', ask);
}
