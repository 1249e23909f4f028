/** Reads the sound that is played in place of the room while a meeting is adjourned: a WAV file. */
import { readFile } from 'node:fs/promises';
import { messageOf } from '../../shared/errors.ts';
import { BYTES_IN_A_SAMPLE, CHANNELS, SAMPLE_RATE } from '../../shared/sound/soundFormat.ts';

/** The samples, or why the file cannot be used, in words that follow "as". */
export type AdjournmentSound = { ok: true; samples: Uint8Array } | { ok: false; why: string };

const RIFF_HEADER_BYTES = 12;
const CHUNK_HEAD_BYTES = 8;
/**
 * A longer format chunk is taken too, and what follows these 16 bytes is skipped.
 */
const FORMAT_BYTES_READ = 16;
const PCM = 1;
const BITS_IN_A_SAMPLE = BYTES_IN_A_SAMPLE * 8;

type WavFormat = { kind: number; channels: number; rate: number; bits: number };

/**
 * A failed read becomes a refusal with its reason, so the caller gets a result and not a
 * rejection.
 */
export async function readTheAdjournmentSound(filePath: string): Promise<AdjournmentSound> {
  try {
    return adjournmentSoundFrom(await readFile(filePath));
  } catch (error) {
    return refused(`it could not be read: ${messageOf(error)}`);
  }
}

/**
 * Walks the chunks from byte 12 on and returns at the first `data` chunk, so the format must have
 * come before it. Chunks of other names are stepped over by their size.
 */
export function adjournmentSoundFrom(bytes: Buffer, sampleRate = SAMPLE_RATE): AdjournmentSound {
  const word = (at: number): string => bytes.toString('latin1', at, at + 4);
  if (bytes.length < RIFF_HEADER_BYTES || word(0) !== 'RIFF' || word(8) !== 'WAVE') {
    return refused('it is not a WAV file');
  }
  let format: WavFormat | null = null;
  let at = RIFF_HEADER_BYTES;
  while (at + CHUNK_HEAD_BYTES <= bytes.length) {
    const name = word(at);
    const size = bytes.readUInt32LE(at + 4);
    const start = at + CHUNK_HEAD_BYTES;
    if (name === 'fmt ') {
      // Both the size said and the bytes really left must reach 16, since the reads below throw
      // past the end of the buffer.
      if (Math.min(size, bytes.length - start) < FORMAT_BYTES_READ) {
        return refused('its format chunk is cut short');
      }
      format = {
        kind: bytes.readUInt16LE(start),
        channels: bytes.readUInt16LE(start + 2),
        rate: bytes.readUInt32LE(start + 4),
        bits: bytes.readUInt16LE(start + 14),
      };
    }
    if (name === 'data') {
      const why = whyTheFormatIsNotTaken(format, sampleRate);
      if (why !== null) return refused(why);
      // `subarray` stops at the buffer's end, so a size larger than the file gives the sound there
      // is.
      const samples = wholeSamplesOf(bytes.subarray(start, start + size));
      return samples.length === 0 ? refused('it holds no sound') : { ok: true, samples };
    }
    // Chunks begin at even places: one of 5 bytes whose head is at 12 has its content at 20, and
    // the next head is at 26, not 25.
    at = start + size + (size % 2);
  }
  return refused(format === null ? 'it has no format chunk' : 'it has no sound in it');
}

/**
 * Gives the first reason that applies, or null when the format is taken. A missing format has to
 * be ruled out before its fields are read.
 */
function whyTheFormatIsNotTaken(format: WavFormat | null, sampleRate: number): string | null {
  if (format === null) return 'its sound comes before its format';
  if (format.kind !== PCM) return `its sound is not PCM (format ${format.kind})`;
  if (format.channels !== CHANNELS) return `its sound has ${format.channels} channels, not one`;
  if (format.bits !== BITS_IN_A_SAMPLE) return `its samples are ${format.bits} bits, not 16`;
  if (format.rate !== sampleRate) {
    return `its rate is ${format.rate} Hz, not the capture's ${sampleRate} Hz, and it is never resampled`;
  }
  return null;
}

/** Copied, so that the rest of the file leaves the memory. */
function wholeSamplesOf(bytes: Uint8Array): Uint8Array {
  // With samples of 2 bytes, 5 bytes give 4 and a single byte gives none, which the caller
  // refuses.
  return Uint8Array.from(bytes.subarray(0, bytes.length - (bytes.length % BYTES_IN_A_SAMPLE)));
}

function refused(why: string): AdjournmentSound {
  return { ok: false, why };
}
