/** Where everything goes in the installed copy, for electron-builder. */
import { existsSync } from 'node:fs';
import { join, relative } from 'node:path';
import type { Configuration } from 'electron-builder';
import electron from 'electron/package.json' with { type: 'json' };
import packageFile from '../../package.json' with { type: 'json' };
import { SETTINGS } from '../../protocol/settings.ts';
import { packedFfmpegPath } from '../../shell/shared/programs/appFfmpeg.ts';

export type System = 'windows' | 'mac';

const PROJECT = join(import.meta.dirname, '..', '..');
/** For each system a folder with its program, which the release puts there. */
export const FFMPEG_FOLDER = join(PROJECT, 'packaging', 'ffmpeg');
const PACKAGES = join(PROJECT, 'run', 'packages');

export function ffmpegToPack(system: System, folder = FFMPEG_FOLDER): string {
  return join(folder, system, system === 'windows' ? 'ffmpeg.exe' : 'ffmpeg');
}

export type LayoutOptions = {
  /** Electron's own program, unpacked; null downloads it. */
  electronFolder: string | null;
  /** Then what can't be signed is not made. */
  isRelease: boolean;
  ffmpegFolder?: string | undefined;
  output?: string | undefined;
};

export function layoutFor(
  system: System,
  { electronFolder, isRelease, ffmpegFolder, output = PACKAGES }: LayoutOptions,
): Configuration {
  const { buildNumber } = packageFile;
  const feed = `${SETTINGS.downloadUrl}/${system}/update.json`;
  const ffmpeg = ffmpegToPack(system, ffmpegFolder);
  return {
    appId: SETTINGS.macAppId,
    productName: packageFile.productName,
    copyright: SETTINGS.copyrightLine,
    buildVersion: String(buildNumber),
    electronVersion: electron.version,
    ...(electronFolder !== null && { electronDist: electronFolder }),
    directories: { output: join(output, system), buildResources: join(PROJECT, 'packaging') },
    // The programs hold all packages that they use.
    npmRebuild: false,
    files: ['out/**', '!out/mainOverChromium.js', '!**/*.map'],
    extraMetadata:
      system === 'windows'
        ? { windowsUpdates: { feed, build: buildNumber } }
        : { macUpdates: { feed } },
    extraResources: [{ from: join(PROJECT, 'sounds'), to: 'sounds' }],
    // A trial can do without.
    extraFiles: existsSync(ffmpeg) ? [{ from: ffmpeg, to: besideTheApplication(system) }] : [],
    publish: null,
    forceCodeSigning: isRelease,
    win: { target: 'nsis' },
    mac: {
      // One for every Mac, as there is one feed; installed copies update from the ZIP.
      target: ['dmg', 'zip'].map((target) => ({ target, arch: 'universal' })),
      category: 'public.app-category.business',
      hardenedRuntime: true,
      entitlements: join(PROJECT, 'packaging', 'entitlements.plist'),
      entitlementsInherit: join(PROJECT, 'packaging', 'entitlements.plist'),
      extendInfo: {
        NSMicrophoneUsageDescription: 'Ondraval broadcasts and records the meeting that it hears.',
      },
    },
  };
}

/** From the folder that electron-builder takes extra files for: a Mac's is the bundle's "Contents". */
function besideTheApplication(system: System): string {
  const platform = system === 'mac' ? 'darwin' : 'win32';
  return relative('/', packedFfmpegPath(platform, system === 'mac' ? '/Resources' : '/resources'));
}
