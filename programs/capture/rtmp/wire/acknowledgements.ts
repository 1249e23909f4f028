/**
 * Counts the bytes received, to acknowledge them to the server, and reads the server's own
 * acknowledgements.
 */
import { VALUES_IN_32_BITS, wrapTo32Bits } from './bytes.ts';

/** One for each connection, from the end of its handshake. */
export type ReceivedCount = {
  /** 0 until the server names another: nothing is acknowledged. */
  setWindow(windowBytes: number): void;
  /** Gives the figure to acknowledge now, or null. */
  received(byteCount: number): number | null;
};

export type AcknowledgedCount = {
  /** A figure that goes back is not believed. */
  acknowledged(figure: number, bytesSent: number): 'countedOn' | 'wentBack';
  /** The full count, which goes on past 32 bits; null until there is one. */
  bytesAcknowledged(): number | null;
  /** Includes those that were not believed. */
  acknowledgements(): number;
  longestGapInBytesSent(): number;
};

/**
 * The server's figure begins again at 0 after 32 bits, so a step back looks like a very long step
 * forward. Nobody sends this much between two acknowledgements.
 */
const STEP_THAT_IS_A_STEP_BACK = VALUES_IN_32_BITS / 2;

export function createReceivedCount(): ReceivedCount {
  let bytesReceived = 0;
  let receivedAtTheLast = 0;
  let window = 0;
  return {
    setWindow: (windowBytes) => void (window = windowBytes),
    received(byteCount) {
      bytesReceived += byteCount;
      if (window === 0 || bytesReceived - receivedAtTheLast < window) return null;
      receivedAtTheLast = bytesReceived;
      return wrapTo32Bits(bytesReceived);
    },
  };
}

export function createAcknowledgedCount(): AcknowledgedCount {
  let fullCount: number | null = null;
  let acknowledgements = 0;
  let sentAtTheLast = 0;
  let longestGap = 0;
  return {
    acknowledged(figure, bytesSent) {
      acknowledgements += 1;
      longestGap = Math.max(longestGap, bytesSent - sentAtTheLast);
      sentAtTheLast = bytesSent;
      const before = fullCount ?? 0;
      const step = wrapTo32Bits(figure - before);
      if (step >= STEP_THAT_IS_A_STEP_BACK) return 'wentBack';
      fullCount = before + step;
      return 'countedOn';
    },
    bytesAcknowledged: () => fullCount,
    acknowledgements: () => acknowledgements,
    longestGapInBytesSent: () => longestGap,
  };
}
