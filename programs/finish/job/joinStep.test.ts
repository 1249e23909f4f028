import { appendFileSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { NOTHING_CHOSEN } from '../../../testing/newNotes.ts';
import { createJobBench, HOUR } from '../../../testing/benches/jobBench.ts';
import { uploadBegunIfStillOf } from '../notes/sendingSteps.ts';

/** A joined recording, with its stop known and its decision still to come. */
async function aJoinedRecording(partsRecorded = 1) {
  const bench = await createJobBench();
  const recording = bench.aRecording({ partsRecorded });
  await bench.run();
  const joinedFile = join(recording.folder, 'recording.mp4');
  return { bench, recording, joinedFile };
}

const WAITING = "waiting for vorbels to show Wowza's recording of it";

test('a file whose length is the one noted is not looked at again; another is, and its uploads go', async () => {
  const { bench, recording, joinedFile } = await aJoinedRecording();
  const joined = readFileSync(joinedFile);
  await uploadBegunIfStillOf(recording.folder, 3, 'x', NOTHING_CHOSEN);
  writeFileSync(joinedFile, Buffer.alloc(joined.length));
  expect((await bench.run()).said).toEqual([WAITING]);
  expect((await bench.notesOf(recording)).uploads).toHaveLength(1);

  rmSync(join(recording.folder, 'finishing.json'));
  writeFileSync(joinedFile, joined);
  // The file is as the screens' own finish leaves it: in place, and with nothing noted.
  expect((await bench.run()).said).toEqual([
    'vorbels has the stop',
    expect.stringMatching(/^the joined file plays to its end/),
    WAITING,
  ]);
});

test('a file that the check refuses is joined again only once the app is started again', async () => {
  const { bench, joinedFile } = await aJoinedRecording();
  truncateSync(joinedFile, 1000);
  expect((await bench.run()).said).toEqual([
    expect.stringMatching(/does not read as whole.* It is kept as recording.mp4.refused/),
  ]);
  expect(await bench.run()).toEqual({ result: 'nothingMoreToDo', said: [] });
  expect(bench.told).toEqual([{ kind: 'joinFailed', recording: expect.any(String) as string }]);
});

test('a file that does not match and has lost a part may be the only copy: it stays', async () => {
  const { bench, recording, joinedFile } = await aJoinedRecording(2);
  rmSync(join(recording.folder, 'finishing.json'));
  rmSync(join(recording.folder, 'part-2.aac'));
  appendFileSync(joinedFile, 'x');
  expect((await bench.run()).said).toEqual([
    'vorbels has the stop',
    'the joined file cannot be checked against its parts: part-2.aac, which the notes name, is not ' +
      'on the computer. It is left where it is, and is not sent',
  ]);
  expect(readFileSync(joinedFile).at(-1)).toBe('x'.charCodeAt(0));
});

test('a join on a full disk is tried again in an hour, and does not count as failed', async () => {
  const bench = await createJobBench();
  bench.aRecording();
  const joinOptions = { freeBytes: async () => 0 };
  const joinParts = { ...bench.joinParts, joinOptions };
  expect((await bench.run({ joinParts })).said).toEqual([
    'vorbels has the stop',
    expect.stringMatching(
      /^could not join northby-7-\w+: the computer has room for 0 bytes and joining needs \d+\. It is tried again in an hour, and this is not counted as one of its three tries$/,
    ),
  ]);
  bench.now += HOUR - 1;
  expect((await bench.run()).said).toEqual([]);
  bench.now += 1;
  expect((await bench.run()).said[0]).toMatch(/^joined /);
  expect(bench.told).not.toContainEqual(expect.objectContaining({ kind: 'joinFailed' }));
});
