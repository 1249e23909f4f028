import { expect, test } from 'vitest';
import { adtsHeaderFor, createAdtsSplitter, readAdtsFrames } from './adts.ts';

const frame = (byte: number, length = 20) => Buffer.alloc(length, byte);
const framed = (...frames: Uint8Array[]) =>
  Buffer.concat(frames.flatMap((raw) => [adtsHeaderFor(raw.length), raw]));

/** A framed frame with some bits of its header changed. */
function changed(place: number, bits: number): Buffer {
  const bytes = framed(frame(9));
  bytes.writeUInt8(bytes.readUInt8(place) ^ bits, place);
  return bytes;
}

test('the header is the one that other programs read', () => {
  const written = [0, 4, 200, 8184].map((length) => Buffer.from(adtsHeaderFor(length)));
  expect(written.map((header) => header.toString('hex'))).toEqual([
    'fff14c4000fffc',
    'fff14c40017ffc',
    'fff14c4019fffc',
    'fff14c43fffffc',
  ]);
  expect(() => adtsHeaderFor(8185)).toThrow('a frame of 8185 bytes cannot be given an ADTS header');
  expect(() => adtsHeaderFor(-1)).toThrow('a frame of -1 bytes');
});

test('a stream gives the same frames however it is cut, though its buffer is used again', () => {
  const frames = [frame(1), frame(2, 0), frame(3, 700)];
  const stream = Buffer.concat([framed(...frames), Buffer.of(1, 2, 3), framed(...frames)]);
  for (const chunk of [1, 2, 6, 7, 8, 26, 500, stream.length]) {
    const splitter = createAdtsSplitter();
    const buffer = Buffer.alloc(chunk);
    const taken: Uint8Array[] = [];
    let skipped = 0;
    for (let at = 0; at < stream.length; at += chunk) {
      const length = stream.copy(buffer, 0, at, at + chunk);
      const found = splitter.push(buffer.subarray(0, length));
      taken.push(...found.frames);
      skipped += found.bytesSkipped;
      buffer.fill(0xff);
    }
    expect(taken).toEqual([...frames, ...frames]);
    expect([skipped, splitter.bytesWaiting()]).toEqual([3, 0]);
  }
});

test('after stray bytes a frame is trusted only when another header follows it', () => {
  const falseHeader = Buffer.from(adtsHeaderFor(30));
  const stream = Buffer.concat([Buffer.of(0), falseHeader, framed(frame(1), frame(2))]);
  expect(readAdtsFrames(stream)).toMatchObject({ frames: [frame(1), frame(2)], bytesSkipped: 8 });

  const alone = Buffer.concat([Buffer.of(0), framed(frame(1))]);
  expect(readAdtsFrames(alone)).toMatchObject({ frames: [], bytesSkipped: 1, bytesLeftOver: 27 });
});

test.each([
  [changed(2, 0b0100_0000), 'profile bits 0, not AAC-LC'],
  [changed(2, 0b0000_1100), 'sample rate index 0, not 48000 Hz'],
  [changed(3, 0b1100_0000), 'channel configuration 2, not mono'],
  [changed(1, 1), 'a checksum after the header, which is not read here'],
  [changed(6, 1), '2 frames behind one header'],
])('a frame of another format is passed over whole', (strange, reason) => {
  const stream = Buffer.concat([framed(frame(1)), strange, framed(frame(2))]);
  expect(readAdtsFrames(stream)).toEqual({
    frames: [frame(1), frame(2)],
    bytesSkipped: 0,
    headersOfAnotherFormat: [reason],
    bytesLeftOver: 0,
  });
});
