/** What a release still has to fill in: it stands in protocol/settings.ts and packaging/ffmpeg/. */
import { existsSync } from 'node:fs';
import type { Settings } from '../../protocol/settings.ts';
import { FFMPEG_FOLDER, ffmpegToPack, type System } from './layout.ts';
import ffmpeg from '../../packaging/ffmpeg/package.json' with { type: 'json' };

/** Domains and ids that nobody can own. */
const PLACEHOLDER = /(^|\.)example(\.|\/|$)|^[0-]+$|^X+$|(\.0){5}$/;

/** Finished sentences. */
export function missingFromTheRelease(settings: Settings, systems: readonly System[]): string[] {
  const unfilled = Object.entries(settings)
    .filter(([, value]) => PLACEHOLDER.test(value))
    .map(([name]) => name);
  return [
    ...(unfilled.length > 0
      ? [`protocol/settings.ts has no real ${unfilled.join(', ')} yet.`]
      : []),
    ...systems
      .filter((system) => !existsSync(ffmpegToPack(system)))
      .map((system) => `The ffmpeg for ${system} is not at ${ffmpegToPack(system)}.`),
    ...(ffmpeg.version === ''
      ? [`${FFMPEG_FOLDER}/package.json does not say which version of ffmpeg is packed.`]
      : []),
  ];
}
