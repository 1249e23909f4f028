/** Numbers as RTMP writes them, with the high byte first unless a name says otherwise. */

export const VALUES_IN_32_BITS = 2 ** 32;

/** RTMP's counts and times begin again after 32 bits, below zero too. */
export function wrapTo32Bits(value: number): number {
  const rest = value % VALUES_IN_32_BITS;
  return rest < 0 ? rest + VALUES_IN_32_BITS : rest;
}

export function joinBytes(pieces: readonly Uint8Array[]): Uint8Array {
  return Buffer.concat(pieces);
}

export function unsigned16(value: number): Uint8Array {
  return Uint8Array.of(value >>> 8, value);
}

export function unsigned24(value: number): Uint8Array {
  return Uint8Array.of(value >>> 16, value >>> 8, value);
}

export function unsigned32(value: number): Uint8Array {
  return Uint8Array.of(value >>> 24, value >>> 16, value >>> 8, value);
}

export function unsigned16LowByteFirst(value: number): Uint8Array {
  return unsigned16(value).toReversed();
}

export function readUnsigned16(bytes: Uint8Array, at: number): number {
  return (byteAt(bytes, at) << 8) | byteAt(bytes, at + 1);
}

export function readUnsigned24(bytes: Uint8Array, at: number): number {
  return (readUnsigned16(bytes, at) << 8) | byteAt(bytes, at + 2);
}

export function readUnsigned32(bytes: Uint8Array, at: number): number {
  // Multiplied, as a shift past 31 bits gives a negative number.
  return readUnsigned16(bytes, at) * 0x10000 + readUnsigned16(bytes, at + 2);
}

export function readUnsigned16LowByteFirst(bytes: Uint8Array, at: number): number {
  return byteAt(bytes, at) | (byteAt(bytes, at + 1) << 8);
}

function byteAt(bytes: Uint8Array, at: number): number {
  return bytes[at] ?? 0;
}
