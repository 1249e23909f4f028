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

export default defineConfig({
  test: {
    include: ['{protocol,shell,src,practice,tests}/**/*.test.ts'],
    // A process for each file would cost more than most files do. No module keeps anything of a test.
    isolate: false,
    sequence: { sequencer: LongestFirst },
    // Many wait for real processes, on a computer that may have more to do.
    testTimeout: 180_000,
    hookTimeout: 180_000,
    expect: { poll: { timeout: 30_000 } },
  },
});
