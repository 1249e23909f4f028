/**
 * Runs a simulation on one seed after another. Each seed is one short life of a program, on a clock
 * that the simulation holds, among peers that fail it by chance; what it finds is thrown.
 */
import { inspect } from 'node:util';

/** Leads one life. Throws when a promise was broken, with the last lines of that life's log. */
export type Simulation = (seed: number, show?: (line: string) => void) => Promise<void>;

const SEEDS = 2 ** 31;

/** Gives how many lives were led. If one fails, the error names the seed that leads it again. */
export async function simulateFor(
  name: string,
  simulate: Simulation,
  milliseconds: number,
): Promise<number> {
  const until = performance.now() + milliseconds;
  let lives = 0;
  while (performance.now() < until) {
    await simulateOnce(name, simulate, Math.floor(Math.random() * SEEDS));
    lives += 1;
  }
  return lives;
}

export async function simulateOnce(
  name: string,
  simulate: Simulation,
  seed: number,
  show?: (line: string) => void,
): Promise<void> {
  // An error that nobody waits for would end the process without a word of the seed.
  const unawaited = Promise.withResolvers<never>();
  process.on('uncaughtException', unawaited.reject);
  const fault = await Promise.race([simulate(seed, show), unawaited.promise]).then(
    () => null,
    (error: unknown) => inspect(error),
  );
  process.off('uncaughtException', unawaited.reject);
  if (fault === null) return;
  // The seed comes last, as the log of a life is long.
  const again = `npm run simulate ${name} 0 ${seed}`;
  throw new Error(`${fault}\nthe ${name} simulation found a fault; "${again}" leads to it again`);
}
