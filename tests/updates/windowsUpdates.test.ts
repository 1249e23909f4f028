/*
 * Takes a copy of build 11 through finding, downloading, checking and installing build 12, with
 * shell scripts as the installer and as Windows' own tools. The tests call look to pass the first
 * wait, wait until the state is ready or a line is logged, and then call quit. What happened is
 * read from files: the installer and the registry tool each write down their arguments, and the
 * data folder holds the kept installer and the count of tries.
 */
import { chmodSync, existsSync, readdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { SETTINGS } from '../../protocol/settings.ts';
import { startWindowsUpdates } from '../../programs/main/updates/windows/startWindowsUpdates.ts';
import { until } from '../../testing/until.ts';
import { aCopy, FIRST_LOOK_AFTER, fileIn, startHost, textOf, toolIn } from './updatesUnderTest.ts';

const NO_BUNDLE_UPDATER = { name: 'none', listen: () => () => {}, check() {} };

/** Build 11 on Windows, and a host with the installer of build 12, which says that it ran. */
async function aCopyWithANewerBuild() {
  // Each run adds one line with its arguments and working folder, so a test sees whether and how
  // it was started.
  const installer = '#!/bin/sh\necho "ran $* in $PWD" >> "$LOCALAPPDATA/installer-ran"\n';
  // Shell comments of 16 bytes each, 320,000 bytes in all: they change nothing in a run, but make
  // the file long enough for a download to be caught half way.
  const padding = '# and much more\n'.repeat(20_000);
  const host = await startHost({
    build: 12,
    version: '1.0.4',
    ending: '.exe',
    file: Buffer.from(installer + padding),
  });
  const manifest = { windowsUpdates: { feed: host.feed, build: 11 } };
  const copy = aCopy('win32', manifest, 'local/Programs/Ondraval.exe', NO_BUNDLE_UPDATER);
  const { folder, dataFolder, parts, timers, lines } = copy;
  // The installer gets this process's environment, as it gets the application's.
  vi.stubEnv('LOCALAPPDATA', join(folder, 'local'));
  fileIn(folder, 'local/Programs/Uninstall Ondraval.exe', '');
  // Each call adds its arguments as one line, so the order of the lines is the order of the calls.
  toolIn(folder, 'System32/reg.exe', `echo "$*" >> '${join(folder, 'registry')}'`);
  const { publisher, publisherCountry, artifactSigningProfile } = SETTINGS;
  toolIn(
    folder,
    'System32/WindowsPowerShell/v1.0/powershell.exe',
    // Windows knows a program by its ending; here the file must be marked as one.
    'chmod +x "$ONDRAVAL_FILE_TO_READ"',
    'echo status=Valid',
    `echo 'subject=CN=${publisher}, O=${publisher}, C=${publisherCountry}'`,
    'echo usage=1.3.6.1.4.1.311.97.1.0',
    `echo usage=${artifactSigningProfile}`,
    'echo timeStamped=True',
    'echo product=Ondraval',
    'echo fileVersion=1.0.4.12',
  );
  // Left over from an earlier run. The first test expects the whole folder to be gone once the
  // updates have started.
  fileIn(dataFolder, 'windows-update-ready/of-the-last-run.exe', '');

  const updates = await startWindowsUpdates(parts);
  if (!updates) throw new Error(lines.join('\n'));
  // The spread copies the answer as it is now, while the dialog reads it from copy. A test must
  // therefore set copy.answer; setting it on this result would change nothing.
  return {
    ...copy,
    // Keeps the order of a real quit: the question first, then the end of whatever was under way,
    // then the quit itself. The busy state ends only after the question, so a refusal for being
    // busy has to outlast it.
    async quit() {
      await updates.askWhetherToInstall();
      // A send is cut by the quit.
      updates.busyChanged(false);
      updates.quitting();
    },
    copy,
    host,
    updates,
    look: () => timers.pass(FIRST_LOOK_AFTER),
    ready: () => readdirSync(join(dataFolder, 'windows-update-ready')),
    ranWith: () => textOf(folder, 'local', 'installer-ran'),
  };
}

test('a download cut by a broadcast begins again after it, and installs at the quit', async () => {
  const { copy, host, updates, look, lines, dataFolder, folder, ready, quit, ranWith } =
    await aCopyWithANewerBuild();
  expect(existsSync(join(dataFolder, 'windows-update-ready'))).toBe(false);
  host.isSlow = true;
  look();
  const download = join(dataFolder, 'windows-update', 'update.exe');
  // Any text at all shows that the download has begun; the slow host leaves time to cut it before
  // it is whole.
  await until('half of the installer', () => textOf(download).length > 0);
  updates.busyChanged(true);
  await until('the download to be taken away', () => !existsSync(download));
  expect(lines.at(-1)).toBe(
    'windows update: the download was stopped, as something is under way; it is started again once nothing is',
  );
  expect(host.downloads).toBe(1);

  host.isSlow = false;
  updates.busyChanged(false);
  await until('the installer to be kept', () => updates.state() === 'ready');
  // The second download shows that it was fetched anew after the broadcast, with no further look
  // from the test.
  expect(host.downloads).toBe(2);
  expect(ready()).toEqual([expect.stringMatching(/^Ondraval-1\.0\.4-12-\d+\.exe$/)]);

  copy.answer = 'Install now';
  await quit();
  expect(textOf(dataFolder, 'windows-update-tries.json')).toBe('{"build":12,"tries":1}\n');
  // The first two calls at the quit: an older entry is taken away, then the new one is added.
  const [takenBack, added] = textOf(folder, 'registry').split('\n');
  expect(takenBack).toMatch(/^delete HKCU.*RunOnce \/v !OndravalUpdate \/f$/);
  expect(added).toContain(`${ready()[0]}" /S --updated /f`);
  await until('the installer to run', () => ranWith() !== '');
  // Started directly, the installer gets --updated alone; the command in the registry has /S as
  // well.
  expect(ranWith()).toBe(`ran --updated in ${tmpdir()}\n`);
  await quit();
  expect(lines.at(-1)).toBe('windows update: build 12 is being installed, as Ondraval has quit');
});

test('one changed byte is told with both digests, and nothing is kept or run', async () => {
  const { copy, host, look, lines, dataFolder, quit, ranWith } = await aCopyWithANewerBuild();
  // Buffer.from copies the bytes, so the change below does not reach the buffer that the host was
  // started with.
  host.file = Buffer.from(host.file);
  // The file is plain text and holds no zero byte, so this is sure to change its digest; the
  // length stays the same.
  host.file[40_000] = 0;
  look();
  await until('the refusal', () => /refused/.test(lines.at(-1) ?? ''));
  expect(lines.at(-1)).toMatch(
    /^windows update: build 12 was refused: the installer's SHA-256 is [0-9a-f]{64}, and update\.json says [0-9a-f]{64}$/,
  );
  await until('it to be taken away', () => !existsSync(join(dataFolder, 'windows-update')));
  copy.answer = 'Install now';
  await quit();
  expect(existsSync(join(dataFolder, 'windows-update-ready'))).toBe(false);
  expect(ranWith()).toBe('');
});

// The first text of a row chooses what is done before the quit, and the second is looked for in
// the last line logged. The first two rows share a reason, so both are made busy below.
test.each([
  ['a broadcast is under way', 'as a broadcast or a send was under way'],
  ['it was agreed to at a quit that was given up', 'as a broadcast or a send was under way'],
  ['Windows closes down', 'as Windows is closing down'],
  ['the officer says not now', 'as the answer was not now'],
  ['the installer was changed since', "was refused at the quit: the installer's SHA-256 is"],
])('at a quit, nothing is installed when %s', async (what, why) => {
  const { copy, updates, look, lines, dataFolder, ready, quit, ranWith } =
    await aCopyWithANewerBuild();
  look();
  await until('the installer to be kept', () => updates.state() === 'ready');
  if (what !== 'the officer says not now') copy.answer = 'Install now';
  // Here the officer agrees once and the quit goes no further. That consent must not count at the
  // later quit, when a broadcast is under way.
  if (what.includes('given up')) await updates.askWhetherToInstall();
  if (why.includes('was under way')) updates.busyChanged(true);
  if (what === 'Windows closes down') updates.sessionEnding();
  if (what === 'the installer was changed since') {
    const [installer = ''] = ready();
    const text = textOf(dataFolder, 'windows-update-ready', installer);
    // Only the first 'much' is replaced, so the file keeps its length and its digest alone gives
    // the change away.
    fileIn(dataFolder, `windows-update-ready/${installer}`, text.replace('much', 'MUCH'));
  }
  await quit();
  expect(lines.at(-1)).toContain(why);
  // An empty text means that no try was counted, so these quits do not use up the build's tries.
  expect(textOf(dataFolder, 'windows-update-tries.json')).toBe('');
  expect(ranWith()).toBe('');
});

test('an installer that does not start is not left for Windows to run at the next sign-in', async () => {
  const { copy, updates, look, lines, folder, dataFolder, ready, quit } =
    await aCopyWithANewerBuild();
  look();
  await until('the installer to be kept', () => updates.state() === 'ready');
  // Takes away the mark that lets the file be run: its bytes and digest stay right, but the system
  // will not start it.
  chmodSync(join(dataFolder, 'windows-update-ready', ready()[0] ?? ''), 0o644);
  copy.answer = 'Install now';
  await quit();
  expect(lines.at(-1)).toContain('build 12 was not installed: the installer did not start');
  const asked = textOf(folder, 'registry').trim().split('\n');
  // The first word of each call. The last delete takes back the entry that add made before the
  // start failed.
  expect(asked.map((line) => line.split(' ', 1)[0])).toEqual(['delete', 'add', 'delete']);
});

test('an installer that was run twice and left this copy in place is not downloaded again', async () => {
  const { host, look, lines, dataFolder } = await aCopyWithANewerBuild();
  fileIn(dataFolder, 'windows-update-tries.json', '{"build":12,"tries":2}');
  look();
  // Waits for more than one line, as the first to be logged is not yet the reason.
  await until('the reason', () => lines.length > 1);
  expect(lines.at(-1)).toBe(
    'windows update: build 12 is out, but this copy cannot update itself: its installer has been run 2 times and build 11 is still here',
  );
  expect(host.downloads).toBe(0);
});
