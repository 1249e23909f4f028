/**
 * Lets names be looked up one at a time. Each lookup holds one of a handful of threads until the
 * system's resolver answers, which nothing can cancel, and the recording's file writes need the same
 * threads: where the council's name server never answers, a new lookup with every question would
 * soon hold them all.
 */
import { lookup as lookUpByTheSystem, type LookupAddress } from 'node:dns';
import type { LookupFunction } from 'node:net';
import { isDeepStrictEqual } from 'node:util';

type Options = Parameters<LookupFunction>[1];
type Told = Parameters<LookupFunction>[2];
type Lookup = { host: string; options: Options; told: Told[] };

/** Requests for the same name that wait together share one lookup, and each is told its answer. */
export function oneLookupAtATime(lookUp: LookupFunction = lookUpByTheSystem): LookupFunction {
  const queue: Lookup[] = [];

  function lookUpTheFirst(): void {
    const [first] = queue;
    if (!first) return;
    const answered = (
      error: NodeJS.ErrnoException | null,
      address: string | LookupAddress[],
      family?: number,
    ): void => {
      if (queue[0] !== first) return;
      queue.shift();
      // The next lookup begins first, as whoever is told may ask again at once.
      lookUpTheFirst();
      for (const told of first.told) told(error, address, family);
    };
    try {
      lookUp(first.host, first.options, answered);
    } catch (error) {
      answered(error as NodeJS.ErrnoException, '');
    }
  }

  return (host, options, told) => {
    const same = queue.find(
      (lookup) => lookup.host === host && isDeepStrictEqual(lookup.options, options),
    );
    if (same) {
      same.told.push(told);
      return;
    }
    queue.push({ host, options, told: [told] });
    if (queue.length === 1) lookUpTheFirst();
  };
}
