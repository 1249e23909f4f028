import { existsSync, mkdirSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { recordingFolder } from '../../recordings/recordingsFolder.ts';
import { createJobBench, DAY, HOUR, NOW } from '../../../testing/benches/jobBench.ts';
import { itIsSent } from '../notes/sendingSteps.ts';

const AN_IMPORT = 'northby-0-20261014T120000Z';

test.each<[string, boolean, string[], number]>([
  ['nothing', true, [], HOUR],
  ['recording.mp4.importing', true, ['recording.mp4.importing'], HOUR],
  ['journal.json.writing and recording.mp4', true, ['journal.json.writing', 'recording.mp4'], HOUR],
  ['a file of late', false, ['recording.mp4.importing'], HOUR - 1000],
  ['notes', false, ['recording.mp4', 'journal.json'], HOUR],
  ['sound', false, ['part-1.aac'], HOUR],
])('an import cut short that left %s goes: %s', async (left, goes, files, ago) => {
  const bench = await createJobBench();
  const folder = recordingFolder(bench.runFolder, AN_IMPORT);
  mkdirSync(folder, { recursive: true });
  for (const file of files) writeFileSync(join(folder, file), 'x');
  const written = new Date(NOW - ago);
  for (const path of [...files.map((file) => join(folder, file)), folder]) {
    utimesSync(path, written, written);
  }
  bench.held = [AN_IMPORT];
  await bench.run();
  bench.held = [];
  await bench.run({ importsInProgress: () => new Set([AN_IMPORT]) });
  expect(existsSync(folder)).toBe(true);
  bench.linesSaid();

  const { said } = await bench.run();
  expect(existsSync(folder)).toBe(!goes);
  expect(said).toEqual(goes ? [`an import cut short left ${left} with no notes: removed`] : []);
});

test('what cannot be removed is told once, and tried at every run', async () => {
  const bench = await createJobBench();
  const recording = bench.aRecording();
  await itIsSent(recording.folder, NOW);
  mkdirSync(join(recording.folder, 'more'));
  const left = recordingFolder(bench.runFolder, 'northby-5-20261014T120000Z.removing');
  mkdirSync(join(left, 'more'), { recursive: true });
  bench.now += 30 * DAY;
  const notAFolderOfFiles = 'it is not a folder of plain files directly in the recordings folder';
  const refused = `could not be removed from the computer: ${notAFolderOfFiles}`;
  expect((await bench.run()).said).toEqual([
    `northby-5-20261014T120000Z.removing is left as it is: ${notAFolderOfFiles}`,
    refused,
  ]);
  expect((await bench.run()).said).toEqual([refused]);
  expect(existsSync(recording.folder)).toBe(true);
});
