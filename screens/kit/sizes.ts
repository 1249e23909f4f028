/** The sizes of files and texts. */

const BYTES_IN_THE_NEXT_UNIT = 1024;
const UNITS = ['KB', 'MB', 'GB', 'TB'] as const;

/** Such as "12.3 MB", or "—" when the size is not known. */
export function bytesInWords(bytes: number | null): string {
  if (bytes === null) return '—';
  if (bytes < BYTES_IN_THE_NEXT_UNIT) return `${bytes} B`;
  let size = bytes / BYTES_IN_THE_NEXT_UNIT;
  let unit = 0;
  while (size >= BYTES_IN_THE_NEXT_UNIT && unit < UNITS.length - 1) {
    size /= BYTES_IN_THE_NEXT_UNIT;
    unit += 1;
  }
  return `${size.toFixed(1)} ${UNITS[unit]}`;
}

/** Counts characters as people do: an emoji is one. */
export function characterCount(text: string): number {
  return Array.from(text).length;
}
