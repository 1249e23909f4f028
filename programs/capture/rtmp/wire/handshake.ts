/**
 * The client's side of the handshake: C0 and C1 go first, the server answers with S0, S1 and S2,
 * and C2 gives S1 back. Nothing in the server's blocks but its version can end an attempt: servers
 * differ in what they put there.
 */
import { joinBytes } from './bytes.ts';

export const RTMP_VERSION = 3;
const HANDSHAKE_BLOCK_BYTES = 1536;
/** Each block begins with a time and a second field, of four bytes each. */
const BYTES_BEFORE_THE_RANDOM_PART = 8;
export const RANDOM_BYTES_IN_A_BLOCK = HANDSHAKE_BLOCK_BYTES - BYTES_BEFORE_THE_RANDOM_PART;
/** C0, C1 and C2. */
export const CLIENT_HANDSHAKE_BYTES = 1 + 2 * HANDSHAKE_BLOCK_BYTES;
/** S0, S1 and S2, all of which come before C2 goes. */
export const SERVER_HANDSHAKE_BYTES = 1 + 2 * HANDSHAKE_BLOCK_BYTES;

export type ServerHandshake = {
  version: number;
  /** S1, whole. */
  serverBlock: Uint8Array;
  echoedOurRandomPart: boolean;
};

/** C0 and C1. The time may be zero, so no clock is needed. */
export function clientFirstBytes(randomPart: Uint8Array): Uint8Array {
  if (randomPart.length !== RANDOM_BYTES_IN_A_BLOCK) {
    throw new Error(`the handshake needs ${RANDOM_BYTES_IN_A_BLOCK} random bytes`);
  }
  return joinBytes([
    Uint8Array.of(RTMP_VERSION),
    new Uint8Array(BYTES_BEFORE_THE_RANDOM_PART),
    randomPart,
  ]);
}

export function readServerHandshake(
  bytes: Uint8Array,
  randomPartSent: Uint8Array,
): ServerHandshake {
  const secondBlockAt = 1 + HANDSHAKE_BLOCK_BYTES;
  const randomPartGivenBack = bytes.subarray(
    secondBlockAt + BYTES_BEFORE_THE_RANDOM_PART,
    SERVER_HANDSHAKE_BYTES,
  );
  return {
    version: bytes[0] ?? 0,
    serverBlock: bytes.subarray(1, secondBlockAt),
    echoedOurRandomPart: Buffer.compare(randomPartGivenBack, randomPartSent) === 0,
  };
}

/** C2. */
export function clientSecondBytes(serverBlock: Uint8Array): Uint8Array {
  return Uint8Array.from(serverBlock);
}
