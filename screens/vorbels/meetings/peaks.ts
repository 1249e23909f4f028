/** A recording's waveform: the peaks file that the archive holds beside it, and its bars. */
import { archivedFileAddress } from '../addresses.ts';

export type Waveform = {
  durationMs: number;
  /** The loudest sound in each tenth of a second, from 0 to 255. */
  peaks: Uint8Array;
};

const RECORDING_NAME_END = /\.mp4$/i;
const MAGIC = 'ODPK';
const VERSION = 1;
const PEAKS_A_SECOND = 10;
const HEADER_BYTES = 12;
const DURATION_AT = 8;

const DURATION_MAY_DIFFER_MILLISECONDS = 1000;
/** The last peak may stand for only a part of its tenth of a second. */
const PEAKS_MAY_DIFFER_MILLISECONDS = 1100;

/**
 * `missing` is true when the archive has no peaks file yet. It is false for a file that can't be
 * reached or read.
 */
export async function fetchPeaks(
  council: string,
  file: string,
  fresh: boolean,
): Promise<{ waveform: Waveform | null; missing: boolean }> {
  const nothing = { waveform: null, missing: false };
  if (!RECORDING_NAME_END.test(file)) return nothing;
  const address = archivedFileAddress(council, file.replace(RECORDING_NAME_END, '.peaks'));
  try {
    const response = await fetch(address, { cache: fresh ? 'reload' : 'default' });
    if (response.status === 403 || response.status === 404) return { ...nothing, missing: true };
    if (!response.ok) return nothing;
    return { ...nothing, waveform: readPeaks(await response.arrayBuffer()) };
  } catch {
    return nothing;
  }
}

export function peaksFitLength({ durationMs, peaks }: Waveform, seconds: number): boolean {
  if (!Number.isFinite(seconds) || seconds <= 0) return false;
  const length = seconds * 1000;
  const peaksLength = (peaks.length * 1000) / PEAKS_A_SECOND;
  return (
    Math.abs(durationMs - length) <= DURATION_MAY_DIFFER_MILLISECONDS &&
    Math.abs(peaksLength - length) <= PEAKS_MAY_DIFFER_MILLISECONDS
  );
}

/** Heights from 0 to 1, where 1 is the loudest of all. */
export function peakBars(peaks: Uint8Array, count: number): number[] {
  const bars = Math.max(1, Math.min(count, peaks.length));
  const highest = loudest(peaks, 0, peaks.length);
  return Array.from({ length: bars }, (_, bar) => {
    const from = Math.floor((bar * peaks.length) / bars);
    const to = Math.max(from + 1, Math.floor(((bar + 1) * peaks.length) / bars));
    return highest === 0 ? 0 : loudest(peaks, from, to) / highest;
  });
}

function readPeaks(bytes: ArrayBuffer): Waveform | null {
  if (bytes.byteLength <= HEADER_BYTES) return null;
  const view = new DataView(bytes);
  const magic = new TextDecoder().decode(bytes.slice(0, MAGIC.length));
  const [version, peaksASecond] = [view.getUint8(4), view.getUint8(5)];
  if (magic !== MAGIC || version !== VERSION || peaksASecond !== PEAKS_A_SECOND) return null;
  return {
    durationMs: view.getUint32(DURATION_AT, true),
    peaks: new Uint8Array(bytes, HEADER_BYTES),
  };
}

/** Math.max can't take all peaks at once: six hours have more than a call may have arguments. */
function loudest(peaks: Uint8Array, from: number, to: number): number {
  let most = 0;
  for (let at = from; at < to; at += 1) most = Math.max(most, peaks[at] ?? 0);
  return most;
}
