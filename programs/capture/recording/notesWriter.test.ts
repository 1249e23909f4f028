import { mkdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { writeWhole } from '../../shared/files/writeWhole.ts';
import { newNotes } from '../../../testing/newNotes.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { notePowerEventsTakenIn } from '../../recordings/noteOperations.ts';
import { areOfOneBoot, bootedAtClock } from '../../recordings/notesClocks.ts';
import { createNotesWriter } from './notesWriter.ts';
import { readNotes, type NotesClocks } from '../../recordings/recordingNotes.ts';
import { markTheStop, stopMarkerIn } from '../../recordings/markers.ts';

test('asks made during a write share the next one, and a run of failures is told once', async () => {
  const folder = temporaryFolder();
  let now = 1_766_300_000_500;
  const clocks: NotesClocks = {
    clockMilliseconds: () => now,
    sinceBootMilliseconds: () => 3_600_000,
    processId: 'a',
    processMilliseconds: () => 1,
  };
  const notes = newNotes(clocks);
  const log: string[] = [];
  let writes = 0;
  let fails = false;
  const writer = createNotesWriter(folder, notes, {
    clocks,
    log: (line) => void log.push(line),
    fileSystem: {
      async writeWhole(path, text) {
        writes += 1;
        if (fails) throw new Error('the disk is full');
        await writeWhole(path, text);
      },
    },
  });

  const first = writer.write();
  notePowerEventsTakenIn(notes, 5);
  // This write is asked for the moment that the first ends, before the next has begun.
  const askedAtItsEnd = first.then(() => writer.write());
  expect(await Promise.all([first, writer.write(), writer.write(), askedAtItsEnd])).toEqual(
    Array(4).fill(true),
  );
  expect(writes).toBe(2);
  expect((await readNotes(folder))?.powerEventsTakenIn).toBe(5);

  fails = true;
  now += 1000;
  expect([await writer.write(), await writer.write(), writer.isOwed()]).toEqual([
    false,
    false,
    true,
  ]);
  expect((await readNotes(folder))?.lastRanAtClock).toBe(now - 1000);
  fails = false;
  expect([await writer.write(), writer.isOwed()]).toEqual([true, false]);
  expect(await readNotes(folder)).toEqual(notes);
  expect(notes).toMatchObject({ lastRanAtClock: now, lastRanBootedAtClock: 1_766_296_402_000 });
  expect(log).toEqual([
    "the recording's notes could not be written: the disk is full",
    "the recording's notes have now been written",
  ]);
});

test("the computer's start is reckoned in whole seconds", () => {
  expect(bootedAtClock(1_766_300_000_500, 3_600_000)).toBe(1_766_296_401_000);
  expect(bootedAtClock(1_766_300_000_499, 3_600_000)).toBe(1_766_296_400_000);
  expect(areOfOneBoot(120_000, 0)).toBe(true);
  expect(areOfOneBoot(0, 120_001)).toBe(false);
});

test('a Stop marker is found, and a folder that cannot be looked in is no folder without one', async () => {
  const folder = temporaryFolder();
  const log: string[] = [];
  const mark = (confirms: boolean) => markTheStop(folder, confirms, (line) => log.push(line));
  expect(await stopMarkerIn(folder)).toBeNull();
  expect(await mark(false)).toBe(true);
  expect(await stopMarkerIn(folder)).toBe('stoppedLeavingOut');
  mkdirSync(join(folder, 'stopped'));
  expect(await stopMarkerIn(folder)).toBe('stoppedLeavingOut');
  expect(await mark(true)).toBe(false);
  expect(log[0]).toMatch(/^nor could the recording be marked as stopped: EISDIR/);

  const loop = join(folder, 'loop');
  symlinkSync(loop, loop);
  await expect(stopMarkerIn(loop)).rejects.toThrow('ELOOP');
});
