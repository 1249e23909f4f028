import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { keepTheChoice, readTheChoice } from './inputChoice.ts';

test('a name is kept as it is, and the next one in its place', async () => {
  const folder = temporaryFolder();
  const said: string[] = [];
  const log = (line: string) => void said.push(line);
  const name = ' Réunion "2" \\ 麦 ';
  await keepTheChoice(folder, 'first', log);
  expect(await keepTheChoice(folder, name, log)).toBe(true);
  expect(await readTheChoice(folder, log)).toBe(name);
  expect(readFileSync(join(folder, 'input.json'), 'utf8')).toBe(
    '{"name":" Réunion \\"2\\" \\\\ 麦 "}',
  );
  expect(readdirSync(folder)).toEqual(['input.json']);
  expect(await keepTheChoice(join(folder, 'missing'), name, log)).toBe(false);
  expect(said.at(-1)).toContain('could not be kept in input.json: ENOENT');
});

test.each([
  [null, 'there is no input.json'],
  ['{"name":""}', 'input.json holds no name'],
  ['["name"]', 'input.json holds no name'],
  ['7', 'input.json holds no name'],
  ['{"name', 'input.json is not JSON ('],
])('a file that gives no name gives no choice: %s', async (text, why) => {
  const folder = temporaryFolder();
  if (text !== null) writeFileSync(join(folder, 'input.json'), text);
  const said: string[] = [];
  expect(await readTheChoice(folder, (line) => void said.push(line))).toBe(null);
  expect(said).toEqual([expect.stringContaining(`no input is kept: ${why}`)]);
});

test('a file that cannot be read gives no choice', async () => {
  const folder = temporaryFolder();
  mkdirSync(join(folder, 'input.json'));
  expect(await readTheChoice(folder, () => {})).toBe(null);
});
