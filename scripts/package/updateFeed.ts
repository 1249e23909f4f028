/** update.json, from which installed copies learn of a release. */
import { writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import packageFile from '../../package.json' with { type: 'json' };
import type { Settings } from '../../protocol/settings.ts';
import { digestOf } from '../../programs/main/updates/digest.ts';
import { readUpdateRelease } from '../../programs/main/updates/updateRelease.ts';
import { SYSTEMS, type System } from './systems.ts';

export function feedFor(system: System, { downloadUrl }: Settings): string {
  return `${downloadUrl}/${system}/update.json`;
}

/** Writes update.json beside the files made, laid out as on the download host. */
export async function writeUpdateFeed(
  system: System,
  settings: Settings,
  filesMade: readonly string[],
): Promise<string> {
  const { ending } = SYSTEMS[system];
  const file = filesMade.find((made) => made.endsWith(ending));
  if (file === undefined) throw new Error(`no ${ending} was made for ${system}`);
  const { version, buildNumber: build } = packageFile;
  const release = { version, build, url: basename(file), ...(await digestOf(file)) };
  const read = readUpdateRelease(release, feedFor(system, settings), ending);
  if (typeof read === 'string') throw new Error(read);
  const feedFile = join(dirname(file), 'update.json');
  await writeFile(feedFile, `${JSON.stringify(release, null, 2)}\n`);
  return feedFile;
}
