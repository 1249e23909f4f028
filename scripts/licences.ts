/**
 * Puts the list of the open-source packages that the screens hold, with their licences, into the
 * screens. It is made from the modules that are really in the build, so no package can be
 * forgotten.
 */
import { existsSync, readFileSync, readdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import type { Plugin } from 'vite';
import type { Licences } from '../screens/council/about/licences.ts';

const PLACE = /(["'`])%OPEN_SOURCE_LICENCES%\1/;
const A_LICENCE = /^(licen[cs]e|copying)(\.|-|$)/i;
const IN_A_PACKAGE = /^.*\/node_modules\/((?:@[^/]+\/)?[^/]+)\//;
const IN_THE_OUTERMOST = /^.*?\/node_modules\/(?:@[^/]+\/)?[^/]+\//;

/**
 * These ship around the screens: Electron, which shows them, and ffmpeg, which reads and encodes
 * the sound.
 */
const SHIPS_AROUND_THE_SCREENS = ['node_modules/electron', 'packaging/ffmpeg'];

export function openSourceLicences(project: string): Plugin {
  return {
    name: 'open-source-licences',
    apply: 'build',
    renderChunk(code, _chunk, _options, { chunks }) {
      if (!PLACE.test(code)) return null;
      const folders = new Set(SHIPS_AROUND_THE_SCREENS.map((name) => join(project, name)));
      for (const { modules } of Object.values(chunks)) {
        for (const [id, { renderedLength }] of Object.entries(modules)) {
          const folder = packageOf(id, project);
          if (folder !== undefined && renderedLength > 0) folders.add(folder);
        }
      }
      const list = JSON.stringify(licencesOf([...folders]));
      return { code: code.replace(PLACE, () => JSON.stringify(list)), map: null };
    },
  };
}

/**
 * Some packages hold copies of others without their licences: the installed packages' licences are
 * used.
 */
function packageOf(module: string, project: string): string | undefined {
  const [itself, name = ''] = IN_A_PACKAGE.exec(module) ?? [];
  const [around] = IN_THE_OUTERMOST.exec(module) ?? [];
  if (itself === undefined || around === undefined) return undefined;
  const places = [itself, join(project, name), around].map((place) => resolve(place));
  return places.find((folder) => existsSync(join(folder, 'package.json')));
}

function licencesOf(folders: readonly string[]): Licences {
  const texts: string[] = [];
  const packages = folders
    .map((folder) => {
      const { name, version, license } = JSON.parse(
        readFileSync(join(folder, 'package.json'), 'utf8'),
      ) as Record<'name' | 'version' | 'license', string>;
      const file = readdirSync(folder).find((entry) => A_LICENCE.test(entry));
      const text = file === undefined ? null : readFileSync(join(folder, file), 'utf8').trim();
      return { name, version, licence: license, text };
    })
    .toSorted((one, other) => one.name.localeCompare(other.name));
  return {
    packages: packages.map(({ text, ...entry }) => {
      if (text !== null && !texts.includes(text)) texts.push(text);
      return { ...entry, text: text === null ? null : texts.indexOf(text) };
    }),
    texts,
  };
}
