/** Writes raw AAC frames to an .aac file, each behind the ADTS header that lets it be played. */
import { closeSync, openSync, writeSync } from 'node:fs';

export type AacFile = {
  /** Says how the frames are coded. Must come before the first of them. */
  soundConfig(config: Uint8Array): void;
  frame(sound: Uint8Array): void;
  close(): void;
};

const HEADER_BYTES = 7;

export function createAacFile(path: string): AacFile {
  const file = openSync(path, 'w');
  let config = Buffer.alloc(2);
  return {
    soundConfig: (given) => void (config = Buffer.from(given)),
    frame(sound) {
      const [first = 0, second = 0] = config;
      const profile = (first >> 3) - 1;
      const frequency = ((first & 0b111) << 1) | (second >> 7);
      const channels = (second >> 3) & 0b1111;
      const length = sound.length + HEADER_BYTES;
      writeSync(
        file,
        Buffer.of(
          0xff,
          // MPEG-4, with no checksum.
          0xf1,
          (profile << 6) | (frequency << 2) | (channels >> 2),
          ((channels & 0b11) << 6) | (length >> 11),
          (length >> 3) & 0xff,
          // The low bits of the length, then a buffer fullness that says the rate varies.
          ((length & 0b111) << 5) | 0b11111,
          0b11111100,
        ),
      );
      writeSync(file, sound);
    },
    close: () => closeSync(file),
  };
}
