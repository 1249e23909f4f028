/** What the reader reads: the capture's own tone, an input by the name ffmpeg lists, or nothing. */

export type SoundSource =
  | { readonly kind: 'testTone' }
  | { readonly kind: 'input'; readonly name: string };

export const THE_TONE: SoundSource = { kind: 'testTone' };

/** Compares what the records hold, as each time a new one is made for the same input. */
export function isTheSameSource(first: SoundSource | null, second: SoundSource | null): boolean {
  if (first === null || second === null) return first === second;
  if (first.kind === 'input' && second.kind === 'input') return first.name === second.name;
  return first.kind === second.kind;
}

export function describeSource(source: SoundSource | null): string {
  if (source === null) return 'nothing';
  return source.kind === 'testTone' ? 'the test tone' : `the input "${source.name}"`;
}
