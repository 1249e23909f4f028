/*
 * Drives the application from outside: a test waits with shows or says until a state or a logged
 * line is there, then acts and checks. The address handed over is meant to have no server behind
 * it, so none of these tests starts a vorbels. Tests that call launchOndraval themselves register
 * end straight away, so that a failed expectation does not skip the ending. The last test searches
 * files, output and the process list for the token, with two readers that differ in which failures
 * they forgive.
 */
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { launchOndraval } from '../../testing/application/ondraval.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { captureIs, startUnderTest } from './ondravalUnderTest.ts';

const NO_SERVER = 'http://127.0.0.1:9';
/**
 * The plus, slash, spaces and equals sign make the percent-encoded spelling differ from the plain
 * one, so the search below has separate forms to look for.
 */
const TOKEN = 'a+token/that is known=';

test('a start that fails says so in one box, and leaves no copy behind', async () => {
  const dataFolder = temporaryFolder();
  writeFileSync(join(dataFolder, 'capture'), 'a file where the folder has to be');
  const ondraval = launchOndraval({ vorbelsUrl: NO_SERVER, dataFolder });
  onTestFinished(ondraval.end);
  await ondraval.shows('an error', ({ questions }) => questions.length > 0);
  expect(ondraval.seen()).toMatchObject({
    window: null,
    questions: [{ message: 'Ondraval did not start', buttons: ['OK'] }],
  });
  ondraval.act({ press: 'OK' });
  expect(await ondraval.ended).toBe(0);
});

test('the application outlives whoever read its output', async () => {
  const ondraval = await startUnderTest({ vorbelsUrl: NO_SERVER });
  await ondraval.says('the capture process is ready');
  ondraval.stopReading();
  // Each step from here on is logged.
  await ondraval.ask((desktop) => desktop.capture.recordOnly('practice'));
  await captureIs(ondraval, { phase: 'recordingOnly' });
  ondraval.act({ do: 'quit' });
  await ondraval.shows('a question', ({ questions }) => questions.length > 0);
});

test('two starts at once leave one copy, with its window', async () => {
  const dataFolder = temporaryFolder();
  // map does not wait between the two launches, and they share one data folder. Either may be the
  // one that gives way, so the race below finds out which.
  const copies = [1, 2].map(() => launchOndraval({ vorbelsUrl: NO_SERVER, dataFolder }));
  for (const copy of copies) onTestFinished(copy.end);
  const [first, second] = copies.map((copy) => copy.ended.then((code) => ({ copy, code })));
  const gone = await Promise.race([first, second]);
  expect(gone?.code).toBe(0);
  const [left] = copies.filter((copy) => copy !== gone?.copy);
  await left?.shows('the window', ({ window }) => window?.isVisible === true);
});

test('the sign-in is on the disk encrypted, for its owner alone, and nowhere else', async () => {
  const ondraval = await startUnderTest({ vorbelsUrl: NO_SERVER });
  const { dataFolder } = ondraval;
  await ondraval.says('the finishing process is ready');
  await ondraval.ask((desktop, token) => desktop.keepSessionToken(token), TOKEN);
  expect(await ondraval.ask((desktop) => desktop.readSessionToken())).toBe(TOKEN);
  expect(statSync(join(dataFolder, 'session-token-http-127.0.0.1-9')).mode & 0o777).toBe(0o600);

  // A file can vanish between the listing and the look at it, which gives undefined and drops it
  // here, or between the look and the reading, which readIfItIsStillThere covers.
  const written = readdirSync(dataFolder, { recursive: true, encoding: 'utf8' })
    .map((name) => join(dataFolder, name))
    .filter((path) => statSync(path, { throwIfNoEntry: false })?.isFile())
    .map(readIfItIsStillThere);
  const processes = readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .flatMap((name) => ['cmdline', 'environ'].map((file) => textOf(join('/proc', name, file))));
  const everywhere = [ondraval.output(), ...written, ...processes].join('\n');
  // Guards against an empty search: had nothing been read, the absence of the token below would
  // prove nothing.
  expect(everywhere).toContain('ONDRAVAL_VORBELS_URL');
  for (const form of [TOKEN, encodeURIComponent(TOKEN), btoa(TOKEN)]) {
    expect(everywhere.includes(form)).toBe(false);
  }
});

/**
 * Any failure gives an empty text, since a process may end during the search and the environment
 * of another user's process may not be readable.
 */
function textOf(path: string): string {
  try {
    return readFileSync(path, 'latin1');
  } catch {
    return '';
  }
}

/** The window's browser clears its own files up while they are searched. */
function readIfItIsStillThere(path: string): string {
  try {
    return readFileSync(path, 'latin1');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return '';
    throw error;
  }
}
