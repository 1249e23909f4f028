/** Which ffmpeg a development run uses. */
import { existsSync } from 'node:fs';
import { delimiter, isAbsolute, join } from 'node:path';
import type { Computer } from './computer.ts';

/** Names the ffmpeg of a development run; an installed copy ignores it. */
export const FFMPEG_SETTING = 'ONDRAVAL_FFMPEG';

export type FfmpegPlaces = {
  /** An installed copy's own ffmpeg; only an installed copy has one. */
  readonly packedFfmpeg: string | null;
  readonly namedBySetting: string | null;
  readonly resourcesFolder: string | null;
  /** The PATH of a development run. */
  readonly searchPath: string | null;
  /** The system's own words for them, such as "win32" and "x64". */
  readonly platform: string;
  readonly architecture: string;
  exists(path: string): boolean;
};

export type FfmpegChoice = {
  readonly path: string;
  /** A phrase for the log: where it was found. */
  readonly from: string;
};

export const PACKED_WITH_THE_APP = 'packed with the app';

const OWN_BUILDS: Partial<Record<string, string>> = {
  'darwin arm64': 'mac-arm64',
  'win32 x64': 'windows-x64',
  'linux x64': 'linux-x64',
};

/** The main process hands over both paths. */
export function ffmpegPlacesOn(
  { platform, architecture, environment }: Computer,
  packedFfmpeg: string | null,
  resourcesFolder: string | null,
): FfmpegPlaces {
  return {
    packedFfmpeg,
    namedBySetting: environment[FFMPEG_SETTING] ?? null,
    resourcesFolder,
    searchPath: environment['PATH'] ?? null,
    platform,
    architecture,
    exists: existsSync,
  };
}

export function chooseFfmpeg(places: FfmpegPlaces): FfmpegChoice | null {
  const { namedBySetting, resourcesFolder, searchPath, platform, architecture } = places;
  // Whether the file exists isn't asked: a wrong path must fail when it is run, and never lead to
  // another ffmpeg.
  if (namedBySetting) return { path: namedBySetting, from: `named by ${FFMPEG_SETTING}` };
  if (!resourcesFolder) return null;
  const fileName = ffmpegFileName(platform);
  const ownBuild = OWN_BUILDS[`${platform} ${architecture}`];
  const inTheirOrder = [
    { path: join(resourcesFolder, 'bin', fileName), from: PACKED_WITH_THE_APP },
    {
      path: ownBuild && join(resourcesFolder, 'ffmpeg-build', ownBuild, fileName),
      from: "the app's own build, made by tools/ffmpeg",
    },
    ...placesOnThePath(searchPath, fileName).map((path) => ({
      path,
      from: "ffmpeg's, which may be run here and may not be shipped",
    })),
  ];
  for (const { path, from } of inTheirOrder) {
    if (path !== undefined && places.exists(path)) return { path, from };
  }
  return null;
}

/**
 * The file's possible places in the folders of the search path. Relative folders are left out, as
 * they depend on where the process was started.
 */
export function placesOnThePath(searchPath: string | null, fileName: string): string[] {
  const folders = (searchPath ?? '').split(delimiter).filter((folder) => isAbsolute(folder));
  return folders.map((folder) => join(folder, fileName));
}

export function ffmpegFileName(platform: string): string {
  return platform === 'win32' ? 'ffmpeg.exe' : 'ffmpeg';
}
