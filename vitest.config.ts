import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** Those that take longest: begun last, they would keep the others' processors waiting. */
const BEGUN_FIRST = ['/tests/screens/everyPicture.', '/tests/desktop/', '/tests/'];

class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    return (await super.sort(files)).toSorted((one, other) => turnOf(one) - turnOf(other));
  }
}

function turnOf({ moduleId }: TestSpecification): number {
  const turn = BEGUN_FIRST.findIndex((part) => moduleId.includes(part));
  return turn === -1 ? BEGUN_FIRST.length : turn;
}

/** It starts and ends threads by the dozen, which the engine can fail at in a process that is no longer young. */
const IN_A_PROCESS_OF_ITS_OWN = 'tests/capture/publishing.test.ts';

export default defineConfig({
  test: {
    sequence: { sequencer: LongestFirst },
    projects: [
      {
        extends: true,
        test: {
          name: 'all',
          include: ['{protocol,shell,src,practice,tests}/**/*.test.ts'],
          exclude: ['node_modules', IN_A_PROCESS_OF_ITS_OWN],
          // A process for each file would cost more than most files do. No module keeps anything of a test.
          isolate: false,
        },
      },
      { extends: true, test: { name: 'threads', include: [IN_A_PROCESS_OF_ITS_OWN] } },
    ],
    // Many wait for real processes, on a computer that may have more to do.
    testTimeout: 180_000,
    hookTimeout: 180_000,
    expect: { poll: { timeout: 30_000 } },
  },
});
