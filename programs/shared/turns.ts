/** Work that must not overlap, done one piece at a time in the order asked. */

/** Gives what the work gives, or fails as it fails; a failure never holds up what comes after. */
export type Turns = <Result>(work: () => Promise<Result>) => Promise<Result>;

export function createTurns(): Turns {
  let last: Promise<unknown> = Promise.resolve();
  return (work) => {
    const turn = last.then(work);
    last = turn.catch(() => {});
    return turn;
  };
}
