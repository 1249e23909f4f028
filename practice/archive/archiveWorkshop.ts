/** Works on the recordings in the archive, and puts what it makes beside them. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Store } from '../council/store.ts';
import type { Workshop } from '../vorbels/workshop.ts';
import {
  SENTENCE_MILLISECONDS,
  cutTheRecording,
  keyFramesOf,
  pausesIn,
  peaksFileOf,
} from './recordingTools.ts';

export function createArchiveWorkshop(store: Store, folder: string): Workshop {
  mkdirSync(folder, { recursive: true });
  // Throws for a file that the store lacks, and also for one kept in memory, as the tools are
  // given a path on the disk.
  const pathOf = (council: string, file: string): string => {
    const kept = store.files.get(`/${council}/${file}`);
    if (!kept || !('path' in kept)) throw new Error(`the archive has no recording ${file}`);
    return kept.path;
  };
  /** Beside other work it takes half a minute to make: one that the archive has is read. */
  const peaksOf = (council: string, file: string): Promise<Buffer> => {
    const kept = store.files.get(`/${council}/${peaksNameOf(file)}`);
    return kept && 'path' in kept ? readFile(kept.path) : peaksFileOf(pathOf(council, file));
  };
  // Called once the file is written, so a cut or a waveform that fails adds no entry to the store.
  const keep = (council: string, file: string, type: string): void => {
    const addedAt = new Date().toISOString();
    store.files.set(`/${council}/${file}`, { type, path: join(folder, file), addedAt });
  };

  return {
    sentenceMilliseconds: SENTENCE_MILLISECONDS,
    async cut(council, original, pieces, made) {
      await cutTheRecording(pathOf(council, original), pieces, join(folder, made));
      keep(council, made, 'video/mp4');
    },
    // Pauses are found in the peaks, so a waveform made earlier spares going through the recording
    // again; key frames come from the recording itself.
    pausesOf: async (council, file) => pausesIn(await peaksOf(council, file)),
    keyFramesOf: async (council, file) => keyFramesOf(pathOf(council, file)),
    // Makes the peaks anew even where the archive has them, and the new entry takes the old one's
    // place.
    async makeTheWaveform(council, file) {
      const made = peaksNameOf(file);
      writeFileSync(join(folder, made), await peaksFileOf(pathOf(council, file)));
      keep(council, made, 'application/octet-stream');
    },
  };
}

/**
 * The waveform is stored and looked up by this one name: 'northby_7.MP4' gives 'northby_7.peaks'.
 */
function peaksNameOf(file: string): string {
  return file.replace(/\.mp4$/i, '.peaks');
}
