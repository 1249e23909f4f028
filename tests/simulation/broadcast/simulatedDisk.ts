/** The computer's disk: real files, written when the simulated disk gets to it, if it is not full. */
import {
  appendFileSync,
  closeSync,
  openSync,
  readdirSync,
  renameSync,
  writeFileSync,
} from 'node:fs';
import type { Random } from '../../../testing/random.ts';
import type { RecorderFileSystem } from '../../../programs/capture/recording/partFile.ts';
import type { NotesFileSystem } from '../../../programs/capture/recording/notesWriter.ts';
import { notesFromJson } from '../../../programs/recordings/recordingNotes.ts';
import type { SimulatedTime } from './simulatedTime.ts';

export type SimulatedDisk = {
  isFull: boolean;
  isSlow: boolean;
  /** How many bytes of sound were written since the simulation began. */
  soundBytesWritten(): number;
  /**
   * The disk as one process sees it: once the process is dead, nothing that it waited for is done.
   */
  filesFor(process: { isAlive: boolean }): {
    notes: NotesFileSystem;
    recorder: RecorderFileSystem;
    /** How many writes of notes were asked for, and how many have been done or have failed. */
    writesOfNotes(): { readonly asked: number; readonly settled: number };
  };
};

const SLOW_FOR_AT_MOST_MILLISECONDS = 2500;

export function createSimulatedDisk(
  time: SimulatedTime,
  random: Random,
  broken: (promise: string) => void,
): SimulatedDisk {
  let soundBytes = 0;

  const disk: SimulatedDisk = {
    isFull: false,
    isSlow: false,
    soundBytesWritten: () => soundBytes,
    filesFor(process) {
      /** Waits until the disk gets to it. For a process that dies meanwhile, that never comes. */
      const getToIt = () =>
        new Promise<void>((resolve) => {
          const most = disk.isSlow ? SLOW_FOR_AT_MOST_MILLISECONDS : 20;
          time.after(random.between(0, most), () => process.isAlive && resolve());
        });
      const write = async (bytes: number): Promise<void> => {
        await getToIt();
        if (disk.isFull && bytes > 0) throw new Error('ENOSPC: no space left on device, write');
      };
      let asked = 0;
      let settled = 0;
      return {
        notes: {
          async writeWhole(path, text) {
            asked += 1;
            const number = asked;
            try {
              await write(text.length);
              if (notesFromJson(text) === null) broken('the journal is whole');
              writeFileSync(path, text);
            } finally {
              settled = number;
            }
          },
        },
        writesOfNotes: () => ({ asked, settled }),
        recorder: {
          async createNew(path) {
            await getToIt();
            const file = openSync(path, 'wx');
            return {
              async append(bytes) {
                await write(bytes.length);
                appendFileSync(file, bytes);
                soundBytes += bytes.length;
              },
              sync: getToIt,
              async close() {
                await getToIt();
                closeSync(file);
              },
            };
          },
          namesIn: async (folder) => readdirSync(folder),
          rename: async (from, to) => renameSync(from, to),
        },
      };
    },
  };
  return disk;
}
