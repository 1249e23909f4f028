import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { extractFile, listPackage } from '@electron/asar';
import { expect, test } from 'vitest';
import packageFile from '../package.json' with { type: 'json' };
import { packedFfmpegPath } from '../shell/shared/programs/appFfmpeg.ts';
import { temporaryFolder } from '../testing/temporaryFolder.ts';

const require = createRequire(import.meta.url);
const PACKAGE = join(import.meta.dirname, '..', 'scripts', 'package', 'main.ts');
const HELPERS = ['', ' (GPU)', ' (Plugin)', ' (Renderer)'].map((of) => `Electron Helper${of}`);

/** The files of Electron that are renamed or filled in. */
function standInElectron(): string {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'electron.exe'), emptyWindowsProgram());
  const contents = join(folder, 'Electron.app', 'Contents');
  mkdirSync(join(contents, 'Resources'), { recursive: true });
  makeABundle(contents, 'Electron');
  for (const helper of HELPERS) {
    makeABundle(join(contents, 'Frameworks', `${helper}.app`, 'Contents'), helper);
  }
  return folder;
}

/** One whose facts can be changed. */
function emptyWindowsProgram(): Buffer {
  // Their types bring in a browser's, and with them other ones for all tests.
  const { NtExecutable, NtExecutableResource, Resource } = require('resedit');
  const program = NtExecutable.createEmpty(false, false);
  const resources = NtExecutableResource.from(program);
  const facts = Resource.VersionInfo.createEmpty();
  facts.setStringValues({ lang: 1033, codepage: 1200 }, { ProductName: 'Electron' });
  facts.outputToResourceEntries(resources.entries);
  resources.outputResource(program);
  return Buffer.from(program.generate());
}

function makeABundle(contents: string, name: string): void {
  mkdirSync(join(contents, 'MacOS'), { recursive: true });
  writeFileSync(join(contents, 'MacOS', name), 'electron');
  const keys = `<key>CFBundleExecutable</key><string>${name}</string>`;
  writeFileSync(join(contents, 'Info.plist'), `<plist version="1.0"><dict>${keys}</dict></plist>`);
}

test.each([
  [
    'windows',
    'windows/win-unpacked/resources',
    { windowsUpdates: { build: packageFile.buildNumber } },
  ],
  ['mac', 'mac/mac/Ondraval.app/Contents/Resources', { macUpdates: {} }],
])('the copy for %s has everything where it looks for it', (system, resources, updates) => {
  const output = temporaryFolder();
  const ffmpegs = temporaryFolder();
  const ffmpeg = join(system, system === 'windows' ? 'ffmpeg.exe' : 'ffmpeg');
  mkdirSync(join(ffmpegs, system));
  writeFileSync(join(ffmpegs, ffmpeg), 'ffmpeg');
  const folders = { electron: standInElectron(), ffmpeg: ffmpegs, output };
  const options = Object.entries(folders).map(([name, path]) => `--${name}=${path}`);
  execFileSync(process.execPath, [PACKAGE, system, ...options], { stdio: 'pipe' });
  const folder = join(output, resources);
  expect(existsSync(join(folder, 'sounds', 'adjournment48.wav'))).toBe(true);
  const platform = system === 'windows' ? 'win32' : 'darwin';
  expect(readFileSync(packedFfmpegPath(platform, folder), 'utf8')).toBe('ffmpeg');

  const archive = join(folder, 'app.asar');
  const manifest = JSON.parse(extractFile(archive, 'package.json').toString());
  const feed = `https://www.ondraval.example/download/${system}/update.json`;
  const [[name, facts] = ['']] = Object.entries(updates);
  expect(manifest).toMatchObject({
    main: 'out/main.js',
    version: packageFile.version,
    [name]: { ...facts, feed },
  });
  expect(manifest.devDependencies).toBeUndefined();
  expect(listPackage(archive, { isPack: false })).toEqual(
    expect.arrayContaining(
      [
        'main.js',
        'bridge.cjs',
        'capture.js',
        'sendingThread.js',
        'finish.js',
        'screens/index.html',
      ].map((file) => `/out/${file}`),
    ),
  );
  if (system === 'mac') {
    const facts = readFileSync(join(dirname(folder), 'Info.plist'), 'utf8');
    expect(facts).toContain(
      `<key>CFBundleVersion</key>\n    <string>${packageFile.buildNumber}</string>`,
    );
  }
});

test('a release is refused in plain sentences while something is missing', () => {
  const { status, stderr } = spawnSync(process.execPath, [PACKAGE, '--release'], {
    encoding: 'utf8',
  });
  expect(status).toBe(1);
  expect(stderr).toContain(
    'This can be no release yet.\nprotocol/settings.ts has no real vorbelsUrl,',
  );
  expect(stderr).toContain('The ffmpeg for mac is not at ');
});
