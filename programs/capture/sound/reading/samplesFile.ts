/** Keeps the first of the reader's samples as they came, to examine a tone played into an input. */
import { createWriteStream } from 'node:fs';
import { BYTES_IN_A_SAMPLE } from '../../../shared/sound/soundFormat.ts';

export type SamplesFile = {
  add(samples: Uint8Array): void;
  close(): Promise<void>;
};

export function createSamplesFile(
  filePath: string,
  samplesToKeep: number,
  log: (line: string) => void,
): SamplesFile {
  const file = createWriteStream(filePath, { flags: 'a' });
  // Listened for from the start: after a failure the stream may close before `close` is called,
  // and a listener added then would wait for ever.
  const closed = new Promise<void>((resolve) => void file.on('close', resolve));
  let samplesKept = 0;
  let hasFailed = false;
  file.on('error', (error) => {
    hasFailed = true;
    log(`the reader's samples could not be kept in ${filePath}: ${error.message}`);
  });
  return {
    add(samples) {
      if (hasFailed || samplesKept === samplesToKeep) return;
      // Cuts the last piece to fit: with 3 to keep and 2 kept, one sample's bytes are taken, so
      // the count lands exactly on the limit that the checks compare it with.
      const wanted = samples.subarray(0, (samplesToKeep - samplesKept) * BYTES_IN_A_SAMPLE);
      file.write(wanted);
      samplesKept += wanted.length / BYTES_IN_A_SAMPLE;
      if (samplesKept === samplesToKeep) {
        log(`kept ${samplesKept} of the reader's samples in ${filePath}`);
      }
    },
    close() {
      file.end();
      return closed;
    },
  };
}
