/** Chance that a seed decides: the same seed gives the same answers in the same order. */
export type Random = {
  /** A number from 0 up to but not including 1. */
  fraction(): number;
  chance(probability: number): boolean;
  /** A whole number, both ends included. */
  between(least: number, most: number): number;
  oneOf<Thing>(things: readonly [Thing, ...Thing[]]): Thing;
};

/** The generator known as mulberry32. */
export function createRandom(seed: number): Random {
  let state = seed | 0;

  function fraction(): number {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  }

  const between = (least: number, most: number) =>
    least + Math.floor(fraction() * (most - least + 1));
  return {
    fraction,
    chance: (probability) => fraction() < probability,
    between,
    oneOf: (things) => things[between(0, things.length - 1)] ?? things[0],
  };
}
