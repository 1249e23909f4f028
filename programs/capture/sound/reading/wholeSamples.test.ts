/*
 * Cuts 64 known bytes into chunks of several sizes and checks that takeWholeSamples, handed its
 * own odd byte back each time, gives them all in order.
 */
import { expect, test } from 'vitest';
import { takeWholeSamples } from './wholeSamples.ts';

test('a stream cut anywhere gives the same samples, though its buffer is used again', () => {
  const stream = Uint8Array.from({ length: 64 }, (_, index) => index);
  for (const chunk of [1, 2, 3, 5, 7]) {
    const buffer = new Uint8Array(chunk);
    const samples: number[] = [];
    let oddByte: Uint8Array | null = null;
    for (let at = 0; at < stream.length; at += chunk) {
      const bytes = stream.subarray(at, at + chunk);
      buffer.set(bytes);
      const taken = takeWholeSamples(oddByte, buffer.subarray(0, bytes.length));
      expect(taken.samples.length % 2).toBe(0);
      samples.push(...taken.samples);
      oddByte = taken.oddByte;
      // An oddByte that was only a view of the buffer would now read 0xff and spoil the next
      // sample.
      buffer.fill(0xff);
    }
    expect(samples).toEqual([...stream]);
    expect(oddByte).toBe(null);
  }
});
