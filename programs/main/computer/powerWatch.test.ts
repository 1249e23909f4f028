import * as fs from 'node:fs';
import { appendFileSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import type { PowerEvent } from '../../../protocol/captureProtocol.ts';
import { POWER_EVENTS_FILE_NAME, powerEventsAfter } from '../../shared/files/powerEventsFile.ts';
import { createPowerWatch, type PowerWatchFileSystem } from './powerWatch.ts';

function watchIn(runFolder: string, failing: Partial<PowerWatchFileSystem> = {}) {
  const path = join(runFolder, POWER_EVENTS_FILE_NAME);
  const fileSystem = { ...fs, ...failing };
  const told: [PowerEvent, number, string][] = [];
  const lines: string[] = [];
  let clock = 1000;
  const watch = createPowerWatch({
    runFolder,
    fileSystem,
    clockMilliseconds: () => (clock += 1),
    log: (line) => void lines.push(line),
    tellTheCapture(event, _atClock, number) {
      const onTheDisk = fs.existsSync(path) ? readFileSync(path, 'utf8') : '';
      told.push([event, number, onTheDisk.split('\n').at(-2) ?? '']);
    },
  });
  return { watch, path, told, lines, fileSystem };
}

const fail = () => {
  throw new Error('the disk is gone');
};

test('each event has its line on the disk before the capture is told, numbered on from every run before', async () => {
  const runFolder = temporaryFolder();
  watchIn(runFolder).watch.happened('suspend');
  const { watch, told } = watchIn(runFolder);
  watch.happened('resume');
  watch.happened('shutdown');
  expect(told).toEqual([
    ['resume', 2, '{"number":2,"what":"resume","atClock":1001}'],
    ['shutdown', 3, '{"number":3,"what":"shutdown","atClock":1002}'],
  ]);
  expect(await powerEventsAfter(runFolder, 1)).toEqual({
    first: { number: 2, what: 'resume', atClock: 1001 },
    highest: 3,
  });
  expect(await powerEventsAfter(runFolder, 3)).toEqual({ first: null, highest: 3 });
});

test('a line cut short by a power cut takes no other with it, and leaves the capture unable to tell', async () => {
  const runFolder = temporaryFolder();
  const { watch, path, told } = watchIn(runFolder);
  watch.happened('suspend');
  appendFileSync(path, '{"number":2,"wh');
  watch.happened('resume');
  expect(told.at(-1)).toEqual(['resume', 2, '{"number":2,"what":"resume","atClock":1002}']);
  expect(await powerEventsAfter(runFolder, 2)).toBe('cannotTell');
});

test('with the disk gone the capture is still told, and no number is ever given twice', async () => {
  const runFolder = temporaryFolder();
  const { watch, told, lines, fileSystem } = watchIn(runFolder, { fsyncSync: fail });
  watch.happened('suspend');
  Object.assign(fileSystem, { openSync: fail, readFileSync: fail });
  watch.happened('resume');
  Object.assign(fileSystem, fs);
  watch.happened('suspend');
  expect(told.map(([, number]) => number)).toEqual([1, 2, 3]);
  expect(lines).toHaveLength(3);

  // A line written while the file could not be read has no number, which no reader takes for one.
  Object.assign(fileSystem, { readFileSync: fail });
  watch.happened('resume');
  expect(told.at(-1)).toEqual(['resume', 4, '{"what":"resume","atClock":1004}']);
  expect(await powerEventsAfter(runFolder, 4)).toBe('cannotTell');
});

test.each([
  ['', { first: null, highest: 0 }],
  ['\n{"number":7,"what":"suspend","atClock":5,"more":1}\n \n', { highest: 7 }],
  ['{"number":0,"what":"suspend","atClock":5}\n', 'cannotTell'],
  ['{"number":1.5,"what":"suspend","atClock":5}\n', 'cannotTell'],
  ['{"number":1,"what":"lockScreen","atClock":5}\n', 'cannotTell'],
])('a file that holds %j', async (text, expected) => {
  const runFolder = temporaryFolder();
  expect(await powerEventsAfter(runFolder, 0)).toEqual({ first: null, highest: 0 });
  fs.writeFileSync(join(runFolder, POWER_EVENTS_FILE_NAME), text);
  const told = await powerEventsAfter(runFolder, 0);
  if (typeof expected === 'string') expect(told).toBe(expected);
  else expect(told).toMatchObject(expected);
});
