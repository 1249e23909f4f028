import { expect, test, vi } from 'vitest';
import { fetchPeaks, peakBars, peaksFitLength } from './peaks.ts';

function peaksFile(peaks: number[], { version = 1, aSecond = 10 } = {}): Uint8Array<ArrayBuffer> {
  const length = [0xe8, 0x03, 0, 0];
  return Uint8Array.from([...Buffer.from('ODPK'), version, aSecond, 0, 0, ...length, ...peaks]);
}

test("reads the waveform beside a recording, and tells one that isn't there yet", async () => {
  const fetch = vi.fn<typeof globalThis.fetch>();
  vi.stubGlobal('fetch', fetch);
  const answer = (bytes: Uint8Array<ArrayBuffer> | null, status = 200) =>
    fetch.mockResolvedValueOnce(new Response(bytes, { status }));

  answer(peaksFile([1, 2]));
  const waveform = { durationMs: 1000, peaks: Uint8Array.of(1, 2) };
  expect(await fetchPeaks('abc', 'a b.MP4', true)).toEqual({ waveform, missing: false });
  expect(fetch.mock.calls[0]?.[0]).toMatch(/\/abc\/a%20b\.peaks$/);
  for (const bytes of [
    peaksFile([]),
    peaksFile([1], { version: 2 }),
    peaksFile([1], { aSecond: 20 }),
  ]) {
    answer(bytes);
    expect(await fetchPeaks('abc', 'a.mp4', false)).toEqual({ waveform: null, missing: false });
  }
  answer(null, 403);
  expect(await fetchPeaks('abc', 'a.mp4', false)).toEqual({ waveform: null, missing: true });
  fetch.mockRejectedValueOnce(new TypeError('no network'));
  expect(await fetchPeaks('abc', 'a.mp4', false)).toEqual({ waveform: null, missing: false });
  fetch.mockClear();
  expect(await fetchPeaks('abc', 'a.webm', false)).toEqual({ waveform: null, missing: false });
  expect(fetch).not.toHaveBeenCalled();
  vi.unstubAllGlobals();
});

test('draws the loudest of each stretch, against the loudest of all', () => {
  expect(peakBars(Uint8Array.of(0, 50, 100, 25, 10), 2)).toEqual([0.5, 1]);
  expect(peakBars(Uint8Array.of(1, 2, 3, 4, 5), 300)).toHaveLength(5);
  expect(peakBars(new Uint8Array(), 300)).toEqual([0]);
  expect(peakBars(new Uint8Array(216_000), 1)).toEqual([0]);
});

test('fits only a recording as long as itself', () => {
  const waveform = { durationMs: 10_000, peaks: new Uint8Array(101) };
  expect(
    [10, 11, 11.1, 8.9, 0, Infinity].map((seconds) => peaksFitLength(waveform, seconds)),
  ).toEqual([true, true, false, false, false, false]);
});
