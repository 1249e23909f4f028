/*
 * Checks that a recording's folder is removed whole or left alone, and that a removal stopped part
 * way can be taken up again. The tests work on real folders and links. Where another program has
 * to hold a file, one function of the disk is replaced by one that fails.
 */
import { existsSync, mkdirSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs';
import * as disk from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { finishTheRemovalsLeft, removeRecording } from './removal.ts';

const ID = 'abc-57-20261014T090507Z';
const ANOTHER = 'abc-58-20261014T090507Z';

function recordingIn(recordings: string, name = ID): string {
  const folder = join(recordings, name);
  mkdirSync(folder, { recursive: true });
  for (const file of ['finishing.json', 'journal.json', 'part-1.aac']) {
    writeFileSync(join(folder, file), 'x');
  }
  return folder;
}

async function fail(): Promise<never> {
  throw new Error('EBUSY');
}

test('a recording is removed whole, also when the recordings folder is reached by a link', async () => {
  const recordings = temporaryFolder();
  recordingIn(recordings);
  const link = join(temporaryFolder(), 'recordings');
  symlinkSync(recordings, link);
  // Both paths are resolved before they are compared, so a link to the recordings folder itself
  // does no harm.
  expect(await removeRecording(link, join(link, ID))).toEqual({ done: 'removed' });
  expect(readdirSync(recordings)).toEqual([]);
});

test('nothing is touched of what is not a recording of this folder with plain files only', async () => {
  const recordings = temporaryFolder();
  const elsewhere = temporaryFolder();
  const withAFolder = recordingIn(recordings);
  mkdirSync(join(withAFolder, 'more'));
  // In order: a folder within the recording, a name that is no id, a recording of another folder,
  // a link that leads out of this folder, and a link to a recording here under a different name.
  const untouched = [
    withAFolder,
    recordingIn(recordings, 'notes'),
    recordingIn(elsewhere, ANOTHER),
    join(recordings, ANOTHER),
    join(recordings, 'abc-59-20261014T090507Z'),
  ];
  symlinkSync(join(elsewhere, ANOTHER), join(recordings, ANOTHER));
  symlinkSync(recordingIn(recordings, 'abc-60-20261014T090507Z'), untouched[4]!);
  const before = readdirSync(recordings, { recursive: true });
  // The last path does not exist, so resolving it fails, which is also a refusal.
  for (const folder of [...untouched, join(recordings, 'gone-1-20261014T090507Z')]) {
    expect(await removeRecording(recordings, folder)).toEqual({ done: 'refused' });
  }
  expect(readdirSync(recordings, { recursive: true })).toEqual(before);
  expect(readdirSync(join(elsewhere, ANOTHER))).toHaveLength(3);
});

test('a removal that another program stops is no recording any more, and is finished later', async () => {
  const recordings = temporaryFolder();
  const folder = recordingIn(recordings);
  const notRenamed = await removeRecording(recordings, folder, { ...disk, rename: fail });
  // The rename comes before any file is removed, so when it fails all three files are still there.
  expect(notRenamed).toEqual({ done: 'nothingRemoved', because: 'EBUSY' });
  expect(readdirSync(folder)).toHaveLength(3);

  const held = {
    ...disk,
    // Fails for one file only. The removal stops there, before the folder itself would go, and the
    // folder keeps its new name.
    unlink: (path: string) => (path.endsWith('journal.json') ? fail() : disk.unlink(path)),
  };
  const partLeft = { done: 'partLeft', because: 'EBUSY' };
  expect(await removeRecording(recordings, folder, held)).toEqual(partLeft);
  expect(readdirSync(recordings)).toEqual([`${ID}.removing`]);
  // While the file is still held, a later run ends the same way and leaves the folder for the next
  // one.
  expect(await finishTheRemovalsLeft(recordings, held)).toEqual([{ id: ID, removal: partLeft }]);
  expect(await finishTheRemovalsLeft(recordings)).toEqual([
    { id: ID, removal: { done: 'removed' } },
  ]);
  expect(readdirSync(recordings)).toEqual([]);
});

test('only what a removal left is finished, and only with plain files in it', async () => {
  const recordings = temporaryFolder();
  recordingIn(recordings);
  recordingIn(recordings, 'notes.removing');
  // A link is not listed as a directory, so it is passed over and gets no entry in the result,
  // unlike the real folder below, which is looked into and refused.
  symlinkSync(recordingIn(temporaryFolder()), join(recordings, `${ID}.removing`));
  mkdirSync(join(recordingIn(recordings, `${ANOTHER}.removing`), 'more'));
  expect(await finishTheRemovalsLeft(recordings)).toEqual([
    { id: ANOTHER, removal: { done: 'refused' } },
  ]);
  expect(readdirSync(recordings)).toHaveLength(4);
  expect(existsSync(join(recordings, `${ANOTHER}.removing`, 'journal.json'))).toBe(true);
  // A recordings folder that cannot be listed counts as one with no removals left.
  expect(await finishTheRemovalsLeft(join(recordings, 'none'))).toEqual([]);
});
