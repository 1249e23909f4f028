/** Arranges the agenda's markers below the waveform. */

/**
 * `places` are fractions of the recording, the lowest first. Gives each marker's left offset, as
 * near to its place as the others allow, or null when they don't fit on one line.
 */
export function layOutAgendaMarkers(
  places: readonly number[],
  width: number,
  markerWidth: number,
  gap: number,
): number[] | null {
  const step = markerWidth + gap;
  if (places.length * step - gap > width) return null;
  const offsets: number[] = [];
  for (const place of places) {
    offsets.push(Math.max(place * width, (offsets.at(-1) ?? -step) + step));
  }
  // Markers that were pushed past the end now push the others back.
  let furthest = width - markerWidth;
  return offsets
    .toReversed()
    .map((offset) => {
      const placed = Math.min(offset, furthest);
      furthest = placed - step;
      return placed;
    })
    .toReversed();
}
