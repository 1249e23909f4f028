/** Finds what a release still lacks, or has wrong. */
import { accessSync, constants, existsSync, readFileSync } from 'node:fs';
import type { Settings } from '../../protocol/settings.ts';
import { feedAddressAllowed } from '../../programs/main/updates/updateRelease.ts';
import { FFMPEG_FOLDER, ffmpegToPack } from './layout.ts';
import { SYSTEMS, type Environment, type System } from './systems.ts';
import { feedFor } from './updateFeed.ts';
import ffmpeg from '../../packaging/ffmpeg/package.json' with { type: 'json' };

export type ReleaseParts = {
  readonly settings: Settings;
  readonly systems: readonly System[];
  readonly environment: Environment;
  /** The system of the computer that makes the release, in Node.js's word. */
  readonly platform: string;
  readonly ffmpegFolder?: string | undefined;
};

/** Matches domains and ids that nobody can own. */
const PLACEHOLDER = /(^|\.)example(\.|\/|$)|^[0-]+$|^X+$|(\.0){5}$/;

/** A Mac's program for several kinds of processor begins with this, then how many, then each kind. */
const SEVERAL_PROCESSORS = 0xcafebabe;
const ENTRY_BYTES = 20;
const INTEL = 0x01000007;
const APPLE_SILICON = 0x0100000c;

/** Gives finished sentences. */
export function missingFromTheRelease(parts: ReleaseParts): string[] {
  const unfilled = Object.entries(parts.settings)
    .filter(([, value]) => PLACEHOLDER.test(value))
    .map(([name]) => name);
  return [
    ...(unfilled.length > 0
      ? [`protocol/settings.ts has no real ${unfilled.join(', ')} yet.`]
      : []),
    ...(ffmpeg.version === ''
      ? [`${FFMPEG_FOLDER}/package.json does not say which version of ffmpeg is packed.`]
      : []),
    ...parts.systems.flatMap((system) => missingFor(system, parts)),
  ];
}

function missingFor(
  system: System,
  { settings, environment, platform, ffmpegFolder }: ReleaseParts,
): string[] {
  const feed = feedFor(system, settings);
  const { madeOn, signingKeys } = SYSTEMS[system];
  const keys = signingKeys.filter((name) => !environment[name]);
  return [
    ...faultsOfFfmpeg(system, ffmpegToPack(system, ffmpegFolder)),
    ...(feedAddressAllowed(feed)
      ? []
      : [`The copy for ${system} would take no updates from ${feed}, which is no https address.`]),
    ...(platform === madeOn ? [] : [`The release for ${system} has to be made on ${system}.`]),
    ...(keys.length > 0 ? [`To sign for ${system}, set ${keys.join(', ')}.`] : []),
  ];
}

function faultsOfFfmpeg(system: System, file: string): string[] {
  if (!existsSync(file)) return [`The ffmpeg for ${system} is not at ${file}.`];
  if (system === 'windows') return [];
  return [
    ...(isForEveryMac(readFileSync(file))
      ? []
      : [`${file} is not for both Intel and Apple silicon: join one for each with lipo.`]),
    ...(mayBeRun(file) ? [] : [`${file} may not be run: allow it with chmod +x.`]),
  ];
}

function isForEveryMac(program: Buffer): boolean {
  if (program.length < 8 || program.readUInt32BE(0) !== SEVERAL_PROCESSORS) return false;
  const kinds: number[] = [];
  const end = Math.min(8 + program.readUInt32BE(4) * ENTRY_BYTES, program.length - 3);
  for (let place = 8; place < end; place += ENTRY_BYTES) kinds.push(program.readUInt32BE(place));
  return kinds.includes(INTEL) && kinds.includes(APPLE_SILICON);
}

function mayBeRun(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
