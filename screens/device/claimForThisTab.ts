/**
 * How long to wait for the claim. When a page is loaded again, the one before it may need a moment
 * to let go.
 */
const LET_GO_WITHIN_MILLISECONDS = 5000;

/**
 * Claims a name, so that no other tab can have it, until the function that this gives is called or
 * the page is gone. Null when another tab has it.
 */
export function claimForThisTab(name: string): Promise<(() => void) | null> {
  return new Promise((resolve) => {
    const signal = AbortSignal.timeout(LET_GO_WITHIN_MILLISECONDS);
    const held = () => new Promise<void>((letGo) => resolve(() => letGo()));
    // A browser that stores nothing for its pages refuses at once, and then no other tab can have
    // the name.
    const notHeld = () => resolve(signal.aborted ? null : () => {});
    navigator.locks.request(name, { signal }, held).catch(notHeld);
  });
}
