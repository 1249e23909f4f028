import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** Fewer than the computer has where a process may use only some. */
const CORES = availableParallelism();

/** Those that take longest: begun last, they would keep the others' processors waiting. */
const BEGUN_FIRST = [
  '/desktop/aWholeNight.',
  '/screens/browserBroadcast.',
  '/screens/everyPicture.',
  '/tests/desktop/',
  '/tests/screens/',
];

class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    return (await super.sort(files)).toSorted((one, other) => turnOf(one) - turnOf(other));
  }
}

function turnOf({ moduleId }: TestSpecification): number {
  const turn = BEGUN_FIRST.findIndex((part) => moduleId.includes(part));
  return turn === -1 ? BEGUN_FIRST.length : turn;
}

export default defineConfig({
  test: {
    globalSetup: './testing/temporaryFolderOfTheRun.ts',
    sequence: { sequencer: LongestFirst },
    maxWorkers: CORES,
    // Only the pictures are tried side by side in one file, each in a browser. Those beside them wait as
    // much as they work, so that about one process is busy for each core.
    maxConcurrency: Math.ceil((CORES * 3) / 4),
    projects: [
      {
        extends: true,
        test: {
          name: 'modules',
          include: ['{protocol,tools,programs,screens,practice}/**/*.test.ts'],
          // A process for each file would cost more than most files do. No module keeps anything of a test.
          isolate: false,
          sequence: { groupOrder: 0 },
        },
      },
      {
        extends: true,
        test: {
          name: 'programs',
          include: ['tests/**/*.test.ts'],
          isolate: false,
          // By the clock, as their sound is: they would miss time while modules take every core.
          sequence: { groupOrder: 1 },
        },
      },
    ],
    // Many wait for real processes, on a computer that may have more to do.
    testTimeout: 180_000,
    hookTimeout: 180_000,
    expect: { poll: { timeout: 30_000 } },
  },
});
