/** A page that was loaded again waits for the one before it to be gone. */
const LET_GO_WITHIN_MILLISECONDS = 5000;

/** Until the function that it gives is called, or the page is gone. Null when another tab has it. */
export function claimForThisTab(name: string): Promise<(() => void) | null> {
  return new Promise((resolve) => {
    const signal = AbortSignal.timeout(LET_GO_WITHIN_MILLISECONDS);
    const held = () => new Promise<void>((letGo) => resolve(() => letGo()));
    // A browser that keeps nothing for its pages refuses at once, and then no tab has it.
    const notHeld = () => resolve(signal.aborted ? null : () => {});
    navigator.locks.request(name, { signal }, held).catch(notHeld);
  });
}
