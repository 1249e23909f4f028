import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { getCurrentFuseWire } from '@electron/fuses';
import { build, Platform, type Configuration } from 'electron-builder';
import { expect, onTestFinished, test, vi } from 'vitest';
import packageFile from '../package.json' with { type: 'json' };
import { windowsAppIdToSet } from '../programs/main/computer/desktopFacts.ts';
import type { MessageFromTheFinishing } from '../protocol/finishMessages.ts';
import { SETTINGS } from '../protocol/settings.ts';
import { layoutFor } from '../scripts/package/layout.ts';
import { missingFromTheRelease } from '../scripts/package/missing.ts';
import type { System } from '../scripts/package/systems.ts';
import { writeUpdateFeed } from '../scripts/package/updateFeed.ts';
import { placesOf, type Places } from '../programs/main/places.ts';
import { digestOf, digestRefusal } from '../programs/main/updates/digest.ts';
import { readUpdateRelease } from '../programs/main/updates/updateRelease.ts';
import { macUpdatesSwitch, windowsUpdatesSwitch } from '../programs/main/updates/updatesSwitch.ts';
import { installerRefusal } from '../programs/main/updates/windows/signedFacts.ts';
import { FFMPEG } from '../testing/sound/decodedSound.ts';
import { forkTheFinishing } from '../testing/processes/forkedFinishing.ts';
import { standInElectron } from '../testing/processes/standInElectron.ts';
import { temporaryFolder } from '../testing/temporaryFolder.ts';
import { until } from '../testing/until.ts';
import { howTheStreamsEnded, startCapture, startServers } from './capture/captureUnderTest.ts';

const PACKAGE = join(import.meta.dirname, '..', 'scripts', 'package', 'main.ts');
const { version, buildNumber } = packageFile;

/** Settings as a staging build has them, unlike the release's own. */
const STAGING = {
  downloadUrl: 'https://staging.ondraval.example/download',
  desktopAppId: 'example.ondraval.staging',
};

/** Gives the folder that the system's copy is in. */
function pack(system: System): string {
  const output = temporaryFolder();
  const ffmpegs = temporaryFolder();
  mkdirSync(join(ffmpegs, system));
  const ffmpeg = join(ffmpegs, system, system === 'windows' ? 'ffmpeg.exe' : 'ffmpeg');
  writeFileSync(ffmpeg, `#!/bin/sh\nexec '${FFMPEG}' "$@"\n`, { mode: 0o755 });
  const settings = join(ffmpegs, 'settings.json');
  writeFileSync(settings, JSON.stringify(STAGING));
  const folders = { electron: standInElectron(), ffmpeg: ffmpegs, output };
  const options = Object.entries(folders).map(([name, path]) => `--${name}=${path}`);
  execFileSync(process.execPath, [PACKAGE, system, ...options], {
    stdio: 'pipe',
    env: { ...process.env, ONDRAVAL_SETTINGS: settings },
  });
  return join(output, system);
}

/** The places as the application finds them once it is installed there. */
function placesIn(resourcesFolder: string, platform: string): Places {
  const applicationFolder = join(resourcesFolder, 'app');
  const computer = {
    platform,
    name: 'council-laptop',
    environment: {},
    commandLine: [],
    isInstalled: true,
    isAWindowsStorePackage: false,
    version,
    applicationDataFolder: temporaryFolder(),
    applicationFolder,
    resourcesFolder,
  };
  const { main } = JSON.parse(readFileSync(join(applicationFolder, 'package.json'), 'utf8'));
  return placesOf(computer, 'Ondraval', dirname(join(applicationFolder, main)));
}

async function broadcastsASecond(places: Places): Promise<void> {
  const { runFolder, captureProcess, captureArguments } = places;
  mkdirSync(runFolder, { recursive: true });
  const servers = await startServers();
  const capture = await startCapture(runFolder, {}, captureProcess, captureArguments);
  await capture.goesLive(servers.meeting);
  servers.startTheMeeting();
  await capture.records(1);
  await capture.stops();
  expect(await howTheStreamsEnded(servers)).toEqual(['stopped']);
  expect(servers.streaming.published[0]?.frames.length).toBeGreaterThan(48_000 / 1024);
  expect(await capture.close()).toBe(0);
  expect(capture.messages).toContainEqual(
    expect.objectContaining({
      kind: 'ready',
      ffmpeg: expect.stringContaining('packed with the app'),
    }),
  );
}

async function finishesWithItsOwnFfmpeg(places: Places): Promise<void> {
  const { runFolder, finishProcess, ffmpegArguments } = places;
  const messages: MessageFromTheFinishing[] = [];
  const finishing = forkTheFinishing(
    finishProcess,
    [`--run-folder=${runFolder}`, ...ffmpegArguments],
    {},
    (message) => void messages.push(message),
  );
  onTestFinished(() => void finishing.child.kill('SIGKILL'));
  await until('the finishing to be ready', () => messages.some(({ kind }) => kind === 'ready'));
  expect(messages).toContainEqual(
    expect.objectContaining({
      kind: 'ready',
      ffmpeg: expect.stringContaining('packed with the app'),
    }),
  );
  expect(await finishing.close()).toBe(0);
}

test.each([
  ['windows', 'win32', 'win-unpacked/resources', 'win-unpacked/Ondraval.exe'],
  ['mac', 'darwin', 'mac/Ondraval.app/Contents/Resources', 'mac/Ondraval.app'],
] as const)(
  'the copy for %s broadcasts from where it is, updates itself, and runs nothing else',
  async (system, platform, resources, program) => {
    const output = pack(system);
    const places = placesIn(join(output, resources), platform);
    await broadcastsASecond(places);
    await finishesWithItsOwnFfmpeg(places);
    expect(existsSync(join(places.screensFolder, 'index.html'))).toBe(true);
    expect(readdirSync(join(output, resources, 'sounds'))).toEqual(['adjournment48.wav']);
    const besideTheProgram = system === 'mac' ? resources : dirname(resources);
    expect(readdirSync(join(output, besideTheProgram))).toContain('LICENSES.chromium.html');

    const manifest = JSON.parse(readFileSync(places.manifestFile, 'utf8'));
    expect(manifest.devDependencies).toBeUndefined();
    const facts = { platform, isInstalled: true, isFromAStore: false };
    const feed = `${STAGING.downloadUrl}/${system}/update.json`;
    if (system === 'windows') {
      expect(windowsUpdatesSwitch(manifest, facts)).toEqual({ feed, build: buildNumber });
    } else {
      expect(macUpdatesSwitch(manifest, facts)).toEqual({ feed });
      const bundle = readFileSync(join(output, program, 'Contents', 'Info.plist'), 'utf8');
      const inTheBundle = Object.fromEntries(
        [...bundle.matchAll(/<key>(.*)<\/key>\s*<string>(.*)<\/string>/g)].map(
          ([, ...pair]) => pair,
        ),
      );
      expect(inTheBundle).toMatchObject({
        CFBundleVersion: String(buildNumber),
        CFBundleShortVersionString: version,
        CFBundleIdentifier: STAGING.desktopAppId,
      });
    }

    // These switches let the program run as Node.js, take options from the environment, or be
    // debugged; 48 is off, 49 on.
    expect(await getCurrentFuseWire(join(output, program))).toMatchObject({ 0: 48, 2: 48, 3: 48 });
  },
);

/**
 * Gives what electron-builder would hand to the program that makes installers, which can't be had
 * here.
 */
async function installerMade(config: Configuration): Promise<{
  defines: Record<string, string>;
  commands: { OutFile: string; VIProductVersion: string; VIAddVersionKey: string[] };
}> {
  const packer = join(temporaryFolder(), '7za');
  const makesAnEmptyOne = 'for name in "$@"; do case $name in *.7z) : > "$name";; esac; done';
  writeFileSync(packer, `#!/bin/sh\n${makesAnEmptyOne}\n`, { mode: 0o755 });
  vi.stubEnv('ELECTRON_BUILDER_7ZIP_PATH', packer);
  onTestFinished(() => void vi.unstubAllEnvs());
  const given: unknown[] = [];
  await build({
    targets: Platform.WINDOWS.createTarget(),
    prepackaged: standInElectron(),
    effectiveOptionComputed: async (options) => given.push(...options) > 0,
    config,
  });
  const [defines, commands] = given as [never, never];
  return { defines, commands };
}

test('installed copies take the installer that is made, and its shortcuts may notify', async () => {
  const config = layoutFor('windows', {
    settings: SETTINGS,
    environment: {
      ARTIFACT_SIGNING_ENDPOINT: 'https://neu.codesigning.azure.net',
      ARTIFACT_SIGNING_ACCOUNT: 'account',
      ARTIFACT_SIGNING_PROFILE: 'profile',
    },
    electronFolder: null,
    isRelease: true,
    output: temporaryFolder(),
  });
  expect(config.win?.azureSignOptions).toEqual({
    publisherName: SETTINGS.publisher,
    endpoint: 'https://neu.codesigning.azure.net',
    codeSigningAccountName: 'account',
    certificateProfileName: 'profile',
  });
  const { defines, commands } = await installerMade(config);
  expect(defines).toMatchObject({
    APP_ID: windowsAppIdToSet('win32', false),
    PRODUCT_FILENAME: 'Ondraval',
    COMPANY_NAME: SETTINGS.publisher,
  });

  const installer = JSON.parse(commands.OutFile);
  writeFileSync(installer, 'an installer');
  const feedFile = await writeUpdateFeed('windows', SETTINGS, [`${installer}.blockmap`, installer]);
  const folder = `${SETTINGS.downloadUrl}/windows`;
  const given = JSON.parse(readFileSync(feedFile, 'utf8'));
  const release = readUpdateRelease(given, `${folder}/update.json`, '.exe');
  if (typeof release === 'string') throw new Error(release);
  expect(release.url).toBe(`${folder}/Ondraval-${version}-${buildNumber}.exe`);
  expect(digestRefusal('installer', await digestOf(installer), release)).toBeNull();
  const [, product = ''] = /ProductName "(.*?)"/.exec(commands.VIAddVersionKey.join()) ?? [];
  const { publisher, publisherCountry, artifactSigningProfile } = SETTINGS;
  const signed = {
    status: 'Valid',
    subject: `CN=${publisher}, O=${publisher}, C=${publisherCountry}`,
    usages: ['1.3.6.1.4.1.311.97.1.0', artifactSigningProfile],
    timeStamped: true,
  };
  const facts = { ...signed, product, fileVersion: commands.VIProductVersion };
  expect(installerRefusal(facts, release)).toBeNull();
});

test('without the internet, packaging says in a sentence what it wanted there', () => {
  const { status, stderr } = spawnSync(
    process.execPath,
    [PACKAGE, 'windows', `--output=${temporaryFolder()}`],
    {
      encoding: 'utf8',
      env: {
        ...process.env,
        ELECTRON_MIRROR: 'http://127.0.0.1:9/',
        // An Electron that was downloaded before is passed over.
        ELECTRON_DOWNLOAD_CACHE_MODE: '3',
      },
    },
  );
  expect(status).toBe(1);
  expect(stderr).toBe(
    `The copy for windows could not be made: connect ECONNREFUSED 127.0.0.1:9
The first time, Electron is downloaded. Without the internet, --electron=FOLDER names it, unpacked.
`,
  );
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

/** The head of a Mac's program: how many processors it is for, and of which kinds. */
function programFor(...kinds: number[]): Buffer {
  const words = [0xcafebabe, kinds.length, ...kinds.flatMap((kind) => [kind, 0, 0, 0, 0])];
  const program = Buffer.alloc(words.length * 4);
  for (const [place, word] of words.entries()) program.writeUInt32BE(word, place * 4);
  return program;
}

const INTEL = 0x01000007;
const APPLE_SILICON = 0x0100000c;

test.each([
  [{}, []],
  [{ program: programFor(INTEL) }, [/ffmpeg is not for both Intel and Apple silicon: /]],
  [{ program: 'for no Mac', mode: 0o644 }, [/ is not for both /, / may not be run: /]],
  [{ platform: 'linux' }, ['The release for mac has to be made on mac.']],
  [{ downloadUrl: 'http://ondraval.test' }, [/^The copy for mac would take no updates from http:/]],
  [{ APPLE_API_KEY: '' }, ['To sign for mac, set APPLE_API_KEY.']],
])('with %j, a Mac release lacks %j', (changed, sentences) => {
  const has = {
    program: programFor(INTEL, APPLE_SILICON),
    mode: 0o755,
    platform: 'darwin',
    downloadUrl: 'https://ondraval.test',
    CSC_LINK: 'certificate',
    CSC_KEY_PASSWORD: 'password',
    APPLE_API_KEY: 'key',
    APPLE_API_KEY_ID: 'id',
    APPLE_API_ISSUER: 'issuer',
    ...changed,
  };
  const { program, mode, platform, downloadUrl, ...environment } = has;
  const ffmpegFolder = temporaryFolder();
  mkdirSync(join(ffmpegFolder, 'mac'));
  writeFileSync(join(ffmpegFolder, 'mac', 'ffmpeg'), program, { mode });
  const settings = { ...SETTINGS, downloadUrl };
  const parts = { settings, environment, platform, ffmpegFolder };
  const whatever = missingFromTheRelease({ ...parts, systems: [] });
  const lacking = missingFromTheRelease({ ...parts, systems: ['mac'] }).slice(whatever.length);
  expect(lacking).toEqual(sentences.map((sentence) => expect.stringMatching(sentence)));
});
