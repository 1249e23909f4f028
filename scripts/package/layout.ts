/** Where everything goes in the installed copy, for electron-builder. */
import { existsSync } from 'node:fs';
import { join, relative } from 'node:path';
import type { Configuration, WindowsConfiguration } from 'electron-builder';
import electron from 'electron/package.json' with { type: 'json' };
import packageFile from '../../package.json' with { type: 'json' };
import type { Settings } from '../../protocol/settings.ts';
import { packedFfmpegPath } from '../../programs/shared/processes/appFfmpeg.ts';
import type { Environment, System } from './systems.ts';
import { feedFor } from './updateFeed.ts';

const PROJECT = join(import.meta.dirname, '..', '..');
/** For each system a folder with its program, which the release puts there. */
export const FFMPEG_FOLDER = join(PROJECT, 'packaging', 'ffmpeg');
const PACKAGES = join(PROJECT, 'run', 'packages');

export function ffmpegToPack(system: System, folder = FFMPEG_FOLDER): string {
  return join(folder, system, system === 'windows' ? 'ffmpeg.exe' : 'ffmpeg');
}

export type LayoutOptions = {
  /** The same that the programs were built with. */
  settings: Settings;
  /** Electron's own program, unpacked; null downloads it. */
  electronFolder: string | null;
  /** Then what can't be signed is not made. */
  isRelease: boolean;
  /** Holds the keys that a release is signed with. */
  environment: Environment;
  ffmpegFolder?: string | undefined;
  output?: string | undefined;
};

export function layoutFor(system: System, options: LayoutOptions): Configuration {
  const { settings, electronFolder, isRelease, environment, output = PACKAGES } = options;
  const { productName, version, buildNumber } = packageFile;
  const feed = feedFor(system, settings);
  const ffmpeg = ffmpegToPack(system, options.ffmpegFolder);
  return {
    appId: settings.desktopAppId,
    productName,
    copyright: settings.copyrightLine,
    // Windows shows it as the last part of the version, by which an update is known.
    buildNumber: String(buildNumber),
    // Each release has a name of its own on the download host.
    artifactName: `${productName}-${version}-${buildNumber}.\${ext}`,
    electronVersion: electron.version,
    ...(electronFolder !== null && { electronDist: electronFolder }),
    directories: { output: join(output, system), buildResources: join(PROJECT, 'packaging') },
    // The programs hold all packages that they use.
    npmRebuild: false,
    // The capture and the finishing run outside the main process, and the sending in a thread of the
    // capture's: each starts from a plain file, as nothing then hangs on what can read an archive.
    asar: false,
    electronFuses: {
      // Any program could else run its own code as Ondraval, with its microphone and its sign-in. The
      // application starts its processes in Electron's own way, which needs none of these.
      runAsNode: false,
      enableNodeOptionsEnvironmentVariable: false,
      enableNodeCliInspectArguments: false,
      // A Mac runs nothing that was changed since it was signed, and a trial has no certificate.
      resetAdHocDarwinSignature: system === 'mac' && !isRelease && process.platform === 'darwin',
    },
    files: ['out/**', '!out/mainOverChromium.js', '!**/*.map'],
    extraMetadata: {
      // Windows names it among the installed applications.
      author: { name: settings.publisher },
      ...(system === 'windows'
        ? { windowsUpdates: { feed, build: buildNumber } }
        : { macUpdates: { feed } }),
    },
    extraResources: [{ from: join(PROJECT, 'sounds'), to: 'sounds' }],
    // A trial can do without.
    extraFiles: existsSync(ffmpeg) ? [{ from: ffmpeg, to: besideTheApplication(system) }] : [],
    publish: null,
    forceCodeSigning: isRelease,
    win: {
      target: { target: 'nsis', arch: 'x64' },
      ...(isRelease && { azureSignOptions: artifactSigning(settings, environment) }),
    },
    // It installs for one person, who needs no more rights for that.
    nsis: { packElevateHelper: false },
    mac: {
      // One for every Mac, as there is one feed; installed copies update from the ZIP.
      target: ['dmg', 'zip'].map((target) => ({ target, arch: 'universal' })),
      // By the build alone an installed copy knows what is newer.
      bundleVersion: String(buildNumber),
      // Updates signed by another team, or with another kind of certificate, are refused.
      type: 'distribution',
      identity: settings.appleTeam,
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

/** Installed copies take no update that was signed otherwise. */
function artifactSigning(
  { publisher }: Settings,
  environment: Environment,
): NonNullable<WindowsConfiguration['azureSignOptions']> {
  return {
    publisherName: publisher,
    endpoint: environment['ARTIFACT_SIGNING_ENDPOINT'] ?? '',
    codeSigningAccountName: environment['ARTIFACT_SIGNING_ACCOUNT'] ?? '',
    certificateProfileName: environment['ARTIFACT_SIGNING_PROFILE'] ?? '',
  };
}

/** From the folder that electron-builder takes extra files for: a Mac's is the bundle's "Contents". */
function besideTheApplication(system: System): string {
  const platform = system === 'mac' ? 'darwin' : 'win32';
  return relative('/', packedFfmpegPath(platform, system === 'mac' ? '/Resources' : '/resources'));
}
