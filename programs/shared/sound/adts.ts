/**
 * ADTS, the framing of AAC in files and in an encoder's output: a 7-byte header before each raw
 * frame. Frames are taken only in this program's own format (AAC-LC, 48 kHz, mono, no checksum).
 */

export const ADTS_HEADER_BYTES = 7;
/** The largest value of the header's 13-bit length, which counts the header too. */
export const LONGEST_FRAME_BYTES = 0x1fff;

const AAC_LC_PROFILE = 1;
const INDEX_OF_48000_HZ = 3;
const MONO = 1;

export type AdtsFrames = {
  /** Raw frames without their headers. They share memory: copy one to keep it or send it away. */
  frames: Uint8Array[];
  bytesSkipped: number;
  /** For each frame of another format the reason, which reads after "a frame with". */
  headersOfAnotherFormat: string[];
};

export type AdtsSplitter = {
  /** The next bytes of the stream, however they are cut. The caller may use its buffer again. */
  push(bytes: Uint8Array): AdtsFrames;
  bytesWaiting(): number;
};

export function adtsHeaderFor(rawFrameBytes: number): Uint8Array {
  const length = rawFrameBytes + ADTS_HEADER_BYTES;
  if (rawFrameBytes < 0 || length > LONGEST_FRAME_BYTES) {
    throw new Error(`a frame of ${rawFrameBytes} bytes cannot be given an ADTS header`);
  }
  return Uint8Array.of(
    0xff,
    0xf1,
    (AAC_LC_PROFILE << 6) | (INDEX_OF_48000_HZ << 2),
    (MONO << 6) | (length >> 11),
    (length >> 3) & 0xff,
    // The buffer fullness is all ones, which says a variable bit rate.
    ((length & 0b111) << 5) | 0x1f,
    0xfc,
  );
}

/** One splitter serves one stream. */
export function createAdtsSplitter(): AdtsSplitter {
  let waiting: Uint8Array = new Uint8Array();
  let isInStep = true;

  return {
    push(bytes) {
      const found: AdtsFrames = { frames: [], bytesSkipped: 0, headersOfAnotherFormat: [] };
      const stream = Buffer.concat([waiting, bytes]);
      let at = 0;
      while (stream.length - at >= ADTS_HEADER_BYTES) {
        const length = frameLengthAt(stream, at);
        if (length !== null) {
          const end = at + length;
          // After stray bytes a header is trusted only when another follows its frame.
          if (stream.length < (isInStep ? end : end + ADTS_HEADER_BYTES)) break;
          if (isInStep || frameLengthAt(stream, end) !== null) {
            isInStep = true;
            const reason = whyItIsOfAnotherFormat(stream, at);
            if (reason === null) {
              found.frames.push(stream.subarray(at + ADTS_HEADER_BYTES, end));
            } else {
              found.headersOfAnotherFormat.push(reason);
            }
            at = end;
            continue;
          }
        }
        isInStep = false;
        at += 1;
        found.bytesSkipped += 1;
      }
      waiting = stream.subarray(at);
      return found;
    },
    bytesWaiting: () => waiting.length,
  };
}

export function readAdtsFrames(bytes: Uint8Array): AdtsFrames & { bytesLeftOver: number } {
  const splitter = createAdtsSplitter();
  const found = splitter.push(bytes);
  return { ...found, bytesLeftOver: splitter.bytesWaiting() };
}

/** The whole length that a header here gives its frame, or null where no header begins. */
function frameLengthAt(stream: Buffer, at: number): number | null {
  if (stream[at] !== 0xff || (stream.readUInt8(at + 1) & 0xf6) !== 0xf0) return null;
  const length = (stream.readUIntBE(at + 3, 3) >> 5) & LONGEST_FRAME_BYTES;
  return length < ADTS_HEADER_BYTES ? null : length;
}

function whyItIsOfAnotherFormat(stream: Buffer, at: number): string | null {
  const profile = stream.readUInt8(at + 2) >> 6;
  const rateIndex = (stream.readUInt8(at + 2) >> 2) & 0b1111;
  const channels = (stream.readUInt16BE(at + 2) >> 6) & 0b111;
  const hasAChecksum = (stream.readUInt8(at + 1) & 1) === 0;
  const frames = (stream.readUInt8(at + 6) & 0b11) + 1;

  if (profile !== AAC_LC_PROFILE) return `profile bits ${profile}, not AAC-LC`;
  if (rateIndex !== INDEX_OF_48000_HZ) return `sample rate index ${rateIndex}, not 48000 Hz`;
  if (channels !== MONO) return `channel configuration ${channels}, not mono`;
  if (hasAChecksum) return 'a checksum after the header, which is not read here';
  if (frames > 1) return `${frames} frames behind one header`;
  return null;
}
