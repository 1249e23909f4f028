/** Where everything goes in the installed copy, for electron-builder. */
import { existsSync } from 'node:fs';
import { join, relative } from 'node:path';
import type { Configuration, WindowsConfiguration } from 'electron-builder';
import electron from 'electron/package.json' with { type: 'json' };
import packageFile from '../../package.json' with { type: 'json' };
import { ADJOURNMENT_SOUND_FILE } from '../../protocol/captureProtocol.ts';
import type { Settings } from '../../protocol/settings.ts';
import { packedFfmpegPath } from '../../programs/shared/processes/appFfmpeg.ts';
import type { Environment, System } from './systems.ts';
import { feedFor } from './updateFeed.ts';

const PROJECT = join(import.meta.dirname, '..', '..');
/** The release puts an ffmpeg here, in a folder for each system. */
export const FFMPEG_FOLDER = join(PROJECT, 'packaging', 'ffmpeg');
const PACKAGES = join(PROJECT, 'run', 'packages');

export function ffmpegToPack(system: System, folder = FFMPEG_FOLDER): string {
  return join(folder, system, system === 'windows' ? 'ffmpeg.exe' : 'ffmpeg');
}

export type LayoutOptions = {
  /** The settings that the programs were built with. */
  settings: Settings;
  /** Electron's own program, unpacked; null downloads it. */
  electronFolder: string | null;
  /** True for a release: what can't be signed is then not made. */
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
    // Windows shows the build's number as the last part of the version. It tells an update from the
    // copy installed.
    buildNumber: String(buildNumber),
    // Each release has a name of its own on the download host.
    artifactName: `${productName}-${version}-${buildNumber}.\${ext}`,
    electronVersion: electron.version,
    ...(electronFolder !== null && { electronDist: electronFolder }),
    directories: { output: join(output, system), buildResources: join(PROJECT, 'packaging') },
    // The built programs hold all packages that they use.
    npmRebuild: false,
    // No archive: the capture, the finishing and the sending thread each start from a plain file,
    // and so depend on nothing that must first read an archive.
    asar: false,
    electronFuses: {
      // Else any program could run its own code as Ondraval, with its microphone and its sign-in.
      // The application starts its processes in Electron's own way, which needs none of these.
      runAsNode: false,
      enableNodeOptionsEnvironmentVariable: false,
      enableNodeCliInspectArguments: false,
      // A Mac runs no program that was changed since it was signed. A trial has no certificate, so
      // it is signed anew without one.
      resetAdHocDarwinSignature: system === 'mac' && !isRelease && process.platform === 'darwin',
    },
    files: ['out/**', '!out/mainOverChromium.js', '!**/*.map'],
    extraMetadata: {
      // Windows shows the publisher among the installed applications.
      author: { name: settings.publisher },
      ...(system === 'windows'
        ? { windowsUpdates: { feed, build: buildNumber } }
        : { macUpdates: { feed } }),
    },
    extraResources: [
      // The screens have their own sound built in, and the scripts beside it only make them.
      { from: join(PROJECT, 'sounds'), to: 'sounds', filter: [ADJOURNMENT_SOUND_FILE] },
      // From an Electron that was unpacked before, only the program itself is taken for a Mac.
      ...(system === 'mac' && electronFolder !== null
        ? [{ from: electronFolder, filter: ['LICENSE*'] }]
        : []),
    ],
    // A trial may be made without ffmpeg.
    extraFiles: existsSync(ffmpeg) ? [{ from: ffmpeg, to: besideTheApplication(system) }] : [],
    publish: null,
    forceCodeSigning: isRelease,
    win: {
      target: { target: 'nsis', arch: 'x64' },
      ...(isRelease && { azureSignOptions: artifactSigning(settings, environment) }),
    },
    // The installer is for one person, and needs no more rights for that.
    nsis: { packElevateHelper: false },
    mac: {
      // One copy serves every Mac, as there is one update feed. Installed copies update from the
      // ZIP.
      target: ['dmg', 'zip'].map((target) => ({ target, arch: 'universal' })),
      // Installed copies tell by this number alone what is newer.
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

/** How Windows programs are signed. Installed copies take no update that was signed otherwise. */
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

/**
 * A path from the folder that electron-builder puts extra files in: on a Mac, the bundle's
 * "Contents".
 */
function besideTheApplication(system: System): string {
  const platform = system === 'mac' ? 'darwin' : 'win32';
  return relative('/', packedFfmpegPath(platform, system === 'mac' ? '/Resources' : '/resources'));
}
