/**
 * Which ffmpeg the capture and the finishing process run. An installed copy runs its own and no
 * other: neither a setting nor a file in some folder can put another program in its place.
 */
import { join } from 'node:path';
import {
  chooseFfmpeg,
  FFMPEG_SETTING,
  ffmpegFileName,
  PACKED_WITH_THE_APP,
  type FfmpegChoice,
  type FfmpegPlaces,
} from './whichFfmpeg.ts';

export const MESSAGE_NO_FFMPEG =
  'This device cannot broadcast: the program that reads and encodes the sound was not found. Call support.';

const AS_THE_SETTING_IS_IGNORED = `, as an installed app ignores ${FFMPEG_SETTING}`;

/** Where an installed copy keeps its ffmpeg. */
export function packedFfmpegPath(platform: string, resourcesFolder: string): string {
  // A Mac's app bundle keeps its extra programs in a folder of their own.
  return platform === 'darwin'
    ? join(resourcesFolder, '..', 'Helpers', ffmpegFileName(platform))
    : join(resourcesFolder, 'bin', ffmpegFileName(platform));
}

export function ffmpegForTheApp(places: FfmpegPlaces): FfmpegChoice | null {
  const { packedFfmpeg } = places;
  if (!packedFfmpeg) return chooseFfmpeg(places);
  if (!places.exists(packedFfmpeg)) return null;
  return { path: packedFfmpeg, from: PACKED_WITH_THE_APP + whyTheSettingIsIgnored(places) };
}

/** Why `ffmpegForTheApp` found none, for the log. */
export function whereNoFfmpegWasFound(places: FfmpegPlaces): string {
  if (places.packedFfmpeg) {
    return (
      `the installed app's own ffmpeg is not at ${places.packedFfmpeg}` +
      whyTheSettingIsIgnored(places)
    );
  }
  const folder = places.resourcesFolder || 'a resources folder, as none was given';
  return `none is named by ${FFMPEG_SETTING}, and none is in ${folder}`;
}

function whyTheSettingIsIgnored({ namedBySetting }: FfmpegPlaces): string {
  return namedBySetting ? AS_THE_SETTING_IS_IGNORED : '';
}
