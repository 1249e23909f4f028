/*
 * Runs the supervisor against reader programs that the test moves by hand, with ticks called
 * directly, so that no real seconds pass. `supervise` puts events, troubles and log lines into one
 * list, so the tests check their order as well as their content, and each look empties that list.
 * A failure comes from an exit, a start that throws or ticks without samples; the next reader
 * comes from `readFrom` or, with nobody to decide, from the ticks alone.
 */
import { expect, test } from 'vitest';
import { createHandProgram, type HandProgram } from '../../../../testing/processes/handProgram.ts';
import { THE_TONE, type SoundSource } from '../soundSource.ts';
import { createTroubles } from '../troubles.ts';
import { createReaderSupervisor, type ReaderFailure } from './readerSupervisor.ts';

const A_SAMPLE = Buffer.alloc(2);
/**
 * Tests pass copies of this, as `{ ...MICROPHONE }`: a source is the same by its content, not by
 * being the same object.
 */
const MICROPHONE: SoundSource = { kind: 'input', name: 'Microphone' };
const FAILED = { code: 1, signal: null };

/** A supervisor whose readers, and all that it tells, a test can look at. */
function supervise({ startsFail = false, someoneDecides = true, first = MICROPHONE } = {}) {
  const readers: HandProgram[] = [];
  const told: string[] = [];
  const failures: ReaderFailure[] = [];
  const troubles = createTroubles({
    trouble: (word) => told.push(`trouble ${word}`),
    mended: (word) => told.push(`mended ${word}`),
  });
  const supervisor = createReaderSupervisor(
    () => {
      if (startsFail) throw new Error('no such microphone');
      const reader = createHandProgram(['ffmpeg said so']);
      readers.push(reader);
      return reader;
    },
    troubles,
    {
      samples: (samples) => told.push(`${samples.length / 2} samples`),
      quietTick: (fillerIsDue) => told.push(fillerIsDue ? 'filler' : 'quiet'),
      inputWentDown: () => told.push('down'),
      failed: someoneDecides
        ? (failure) => {
            failures.push(failure);
            told.push(`failure ${failure.inARow}`);
          }
        : undefined,
      retryWaitIsOver: someoneDecides ? () => told.push('wait over') : undefined,
      log: (line) => told.push(line),
    },
    first,
  );
  return {
    supervisor,
    readers,
    failures,
    // Before any reader has started, this falls back on a program that no supervisor listens to.
    last: () => readers.at(-1) ?? createHandProgram(),
    /** What was told since the last look, without the lines about processes. */
    told: () => told.splice(0).filter((line) => !line.includes('process none')),
  };
}

// The waits after failures 1, 2 and 3 are 0, 1 and 2 ticks. After the first, `readFrom` starts a
// reader at once; after the second, it starts none until a tick has told `wait over`; the third
// also begins the trouble.
test('a failed reader starts again only when it is told to once the wait is over', async () => {
  const { supervisor, last, told, readers, failures } = supervise();
  supervisor.start();
  await last().exit(FAILED);
  expect(failures[0]).toEqual({
    why: 'the reader ended: exit code 1',
    linesSaid: ['ffmpeg said so'],
    inARow: 1,
    retryWaitIsOver: true,
    logLines: [
      'the reader ended: exit code 1',
      "the reader is started again only once a listing made after the retry schedule's wait of 0 ticks shows its input",
    ],
  });
  supervisor.readFrom({ ...MICROPHONE }, false);
  expect(readers).toHaveLength(2);
  await last().exit(FAILED);
  expect(told()).toEqual(['down', 'failure 1', 'down', 'failure 2']);

  supervisor.readFrom({ ...MICROPHONE }, false);
  expect(told()).toEqual([
    'told to read the input "Microphone" again with 1 ticks of the retry schedule\'s wait to go: ' +
      'not kept, as only word given once it is over starts the next',
  ]);
  supervisor.tick();
  expect(told()).toEqual(['wait over', 'filler']);
  expect(readers).toHaveLength(2);
  supervisor.readFrom({ ...MICROPHONE }, false);
  expect(readers).toHaveLength(3);

  await last().exit(FAILED);
  expect(told()).toEqual(['down', 'failure 3', 'trouble inputCannotBeRead']);
  supervisor.tick();
  expect(told()).toEqual(['filler']);
  supervisor.tick();
  expect(told()).toEqual(['wait over', 'filler']);
  supervisor.readFrom({ ...MICROPHONE }, false);
  await last().give(A_SAMPLE);
  supervisor.tick();
  expect(told()).toEqual(['1 samples', 'mended inputCannotBeRead']);
});

test('with nobody to decide, a reader that cannot start is tried again on the schedule', () => {
  const { supervisor, told } = supervise({ startsFail: true, someoneDecides: false });
  supervisor.start();
  const startsAt: number[] = [];
  for (let tick = 1; tick <= 30; tick += 1) {
    const startsBefore = supervisor.restarts();
    supervisor.tick();
    if (supervisor.restarts() > startsBefore) startsAt.push(tick);
  }
  // The waits are 1, 2, 5, 10 and 10 ticks, each counted from the attempt before: 1, 1 + 2 = 3, 3
  // + 5 = 8, and so on. A start that throws counts as a restart too.
  expect(startsAt).toEqual([1, 3, 8, 18, 28]);
  expect(told()).toContain('the reader could not be started: no such microphone');
});

test('a reader that stops giving is filled in for and ended at the second quiet tick', async () => {
  const { supervisor, last, told } = supervise();
  supervisor.start();
  const frozen = last();
  // One byte is half a sample and is held back. With the next four it makes five bytes: two
  // samples are handed on and one byte waits.
  await frozen.give(Buffer.alloc(1));
  await frozen.give(Buffer.alloc(4));
  supervisor.tick();
  expect(supervisor.isGivingSound()).toBe(true);
  supervisor.tick();
  expect(told()).toEqual(['2 samples', 'quiet']);
  // The reader is judged before the quiet tick is told, so the failure comes ahead of the filler.
  supervisor.tick();
  expect(frozen.hasBeenEnded()).toBe(true);
  expect(told()).toEqual(['trouble noSoundFromTheInput', 'down', 'failure 1', 'filler']);

  // What the old reader still gives is ignored, though the next one runs.
  supervisor.readFrom({ ...MICROPHONE }, false);
  await frozen.give(A_SAMPLE);
  expect(told()).toEqual([]);
});

test('a reader that is still opening has ten ticks, with filler from the second', () => {
  const { supervisor, last, told } = supervise();
  supervisor.start();
  for (let tick = 1; tick <= 9; tick += 1) supervisor.tick();
  // The input does not count as down while its first reader opens, so the first quiet tick asks
  // for no filler; from the second on, the number of quiet ticks does.
  expect(told()).toEqual(['quiet', ...Array.from({ length: 8 }, () => 'filler')]);
  expect(last().hasBeenEnded()).toBe(false);
  supervisor.tick();
  expect(last().hasBeenEnded()).toBe(true);
});

test.each(['a failure', 'a change of input'])(
  'a reader has all its ticks to open, though the one before %s gave sound in the same tick',
  async (what) => {
    const { supervisor, readers, last } = supervise();
    supervisor.start();
    // The supervisor's own note of this sample outlives the reader, but the next reader's watch
    // goes by a flag of its own. Were that flag shared, the new reader would pass for one that had
    // opened and be ended at tick 3.
    await last().give(A_SAMPLE);
    if (what === 'a failure') await last().exit(FAILED);
    supervisor.readFrom(what === 'a failure' ? MICROPHONE : THE_TONE, false);
    for (let tick = 1; tick <= 9; tick += 1) supervisor.tick();
    expect([readers.length, last().hasBeenEnded()]).toEqual([2, false]);
  },
);

test('a change of source is no failure, and ends what was counted for the last one', async () => {
  const { supervisor, readers, last, told } = supervise();
  supervisor.start();
  for (let failure = 1; failure <= 3; failure += 1) {
    await last().exit(FAILED);
    // Two ticks outlast even the third failure's wait, so each `readFrom` here starts a reader:
    // four in all with the first.
    supervisor.tick();
    supervisor.tick();
    supervisor.readFrom({ ...MICROPHONE }, false);
  }
  await last().give(A_SAMPLE);
  told();

  supervisor.readFrom(THE_TONE, true);
  expect(readers).toHaveLength(5);
  expect(readers[3]?.hasBeenEnded()).toBe(true);
  // The switch has mended the trouble at once and forgotten the sample just given, so this tick is
  // a quiet one. A switch does not mark the input as down, so no filler is due yet.
  supervisor.tick();
  expect(told()).toEqual(['mended inputCannotBeRead', 'quiet']);

  supervisor.readFrom(null, false);
  supervisor.tick();
  expect(told()).toEqual(['filler']);
  expect([supervisor.isRunning(), readers.length]).toEqual([false, 5]);

  supervisor.stop();
  supervisor.readFrom(MICROPHONE, false);
  supervisor.tick();
  expect([told(), readers.length]).toEqual([[], 5]);
});
