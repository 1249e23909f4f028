/** Keeps a program's bytes in whole samples: one chunk may end half-way through a sample. */
import { BYTES_IN_A_SAMPLE } from '../../../shared/sound/soundFormat.ts';

export type WholeSamples = {
  samples: Uint8Array;
  /** The first half of a sample whose second half comes with the next chunk. */
  oddByte: Uint8Array | null;
};

export function takeWholeSamples(
  oddByteFromBefore: Uint8Array | null,
  bytes: Uint8Array,
): WholeSamples {
  const all = oddByteFromBefore === null ? bytes : Buffer.concat([oddByteFromBefore, bytes]);
  if (all.length % BYTES_IN_A_SAMPLE === 0) return { samples: all, oddByte: null };
  // Copied, as the caller may use its buffer again.
  return { samples: all.subarray(0, -1), oddByte: Uint8Array.from(all.subarray(-1)) };
}
