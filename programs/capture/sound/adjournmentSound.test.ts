/*
 * Builds small WAV files in memory, chunk by chunk, and checks that `adjournmentSoundFrom` gives
 * their samples or the exact reason for refusing them. The last test goes through
 * `readTheAdjournmentSound` and the disk instead, where a missing file must come back as a refusal
 * and not as an error thrown.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { adjournmentSoundFrom, readTheAdjournmentSound } from './adjournmentSound.ts';

/**
 * `sizeSaid` is the size written in the chunk's head when it is to differ from the real one.
 */
type Chunk = { name: string; content: Buffer; sizeSaid?: number };

function wav(...chunks: Chunk[]): Buffer {
  const parts = chunks.flatMap(({ name, content, sizeSaid = content.length }) => {
    const head = Buffer.from(`${name}....`, 'latin1');
    head.writeUInt32LE(sizeSaid, 4);
    // An odd chunk is followed by a pad byte that its size does not count, as RIFF asks.
    return [head, content, Buffer.alloc(content.length % 2)];
  });
  // The four dots fill the place of the file's overall size, which the reader does not look at.
  return Buffer.concat([Buffer.from('RIFF....WAVE', 'latin1'), ...parts]);
}

function format({ kind = 1, channels = 1, rate = 48_000, bits = 16 } = {}): Chunk {
  const content = Buffer.alloc(16);
  content.writeUInt16LE(kind, 0);
  content.writeUInt16LE(channels, 2);
  content.writeUInt32LE(rate, 4);
  // Bytes 8 to 13 stay zero, as the reader skips them.
  content.writeUInt16LE(bits, 14);
  return { name: 'fmt ', content };
}

const sound: Chunk = { name: 'data', content: Buffer.from([1, 2, 3, 4]) };

test.each([
  {
    what: 'an odd chunk before its format',
    file: wav({ name: 'LIST', content: Buffer.alloc(5) }, format(), sound),
  },
  {
    what: 'more sound said than there is',
    file: wav(format(), { ...sound, sizeSaid: 4_000_000_000 }),
  },
  {
    what: 'half a sample at its end',
    file: wav(format(), { name: 'data', content: Buffer.from([1, 2, 3, 4, 5]) }),
  },
])('a file with $what is taken', ({ file }) => {
  // All three come to the same 4 bytes: the 4,000,000,000 said are cut to what is there, and a
  // fifth byte is dropped as half a sample.
  expect(adjournmentSoundFrom(file)).toEqual({ ok: true, samples: Uint8Array.of(1, 2, 3, 4) });
});

test.each([
  ['it is not a WAV file', Buffer.from('RIFF')],
  ['it is not a WAV file', Buffer.from('RIFX....WAVE')],
  ['its format chunk is cut short', wav({ name: 'fmt ', content: Buffer.alloc(14) })],
  ['its format chunk is cut short', wav(format()).subarray(0, -1)],
  ['its sound comes before its format', wav(sound, format())],
  ['its sound is not PCM (format 65534)', wav(format({ kind: 65_534 }), sound)],
  ['its sound has 2 channels, not one', wav(format({ channels: 2 }), sound)],
  ['its samples are 24 bits, not 16', wav(format({ bits: 24 }), sound)],
  [
    "its rate is 44100 Hz, not the capture's 48000 Hz, and it is never resampled",
    wav(format({ rate: 44_100 }), sound),
  ],
  ['it holds no sound', wav(format(), { name: 'data', content: Buffer.alloc(1) })],
  ['it has no format chunk', wav({ name: 'LIST', content: Buffer.alloc(4) })],
  ['it has no sound in it', wav(format())],
])('a file is not taken, as %s', (why, file) => {
  expect(adjournmentSoundFrom(file)).toEqual({ ok: false, why });
});

test('the sound that comes with the application is taken, and a missing one is not', async () => {
  const folder = join(import.meta.dirname, '../../../sounds');
  expect(await readTheAdjournmentSound(join(folder, 'adjournment48.wav'))).toMatchObject({
    ok: true,
  });
  const missing = await readTheAdjournmentSound(join(folder, 'missing.wav'));
  expect(missing).toMatchObject({ ok: false, why: expect.stringContaining('could not be read') });
});
