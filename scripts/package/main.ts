/**
 * Lays out the installed copies in run/packages/, to be looked at or run:
 *
 *     npm run package                        for Windows and macOS; on Windows, for itself alone
 *     npm run package -- mac                 for one of them
 *     npm run package -- windows --release   with its installer, once everything is filled in
 *
 * --electron=FOLDER names Electron's own program, unpacked, where it can't be downloaded; --ffmpeg= and
 * --output= name other folders than packaging/ffmpeg/ and run/packages/.
 */
import { parseArgs } from 'node:util';
import { Arch, Platform, build } from 'electron-builder';
import { codeOf, messageOf } from '../../programs/shared/errors.ts';
import { settingsOfTheBuild } from '../builtInSettings.ts';
import { layoutFor } from './layout.ts';
import { missingFromTheRelease } from './missing.ts';
import type { System } from './systems.ts';
import { writeUpdateFeed } from './updateFeed.ts';

const PLATFORMS: Readonly<Record<System, Platform>> = {
  windows: Platform.WINDOWS,
  mac: Platform.MAC,
};

const ELECTRON_IS_DOWNLOADED =
  'The first time, Electron is downloaded. Without the internet, --electron=FOLDER names it, unpacked.';

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    release: { type: 'boolean', default: false },
    electron: { type: 'string' },
    ffmpeg: { type: 'string' },
    output: { type: 'string' },
  },
});
const { env: environment, platform } = process;
const all = Object.keys(PLATFORMS) as System[];
// A Mac's copy can't be laid out on Windows, for the links in it.
const usual = platform === 'win32' ? ['windows'] : all;
const wanted = positionals.length > 0 ? positionals : usual;
const systems = all.filter((system) => wanted.includes(system));
if (systems.length === 0) {
  console.error(`Ondraval is packaged for ${all.join(' and ')}, not for ${wanted.join(' or ')}.`);
  process.exit(1);
}

const settings = settingsOfTheBuild();
const { ffmpeg: ffmpegFolder, output } = values;
const missing = missingFromTheRelease({ settings, systems, environment, platform, ffmpegFolder });
if (values.release && missing.length > 0) {
  console.error(['This can be no release yet.', ...missing].join('\n'));
  process.exit(1);
}
for (const system of systems) {
  const trial = PLATFORMS[system].createTarget('dir', ...(system === 'windows' ? [Arch.x64] : []));
  const filesMade = await build({
    targets: values.release ? PLATFORMS[system].createTarget() : trial,
    config: layoutFor(system, {
      settings,
      environment,
      electronFolder: values.electron ?? null,
      isRelease: values.release,
      ffmpegFolder,
      output,
    }),
  }).catch((error: unknown) => {
    // Only the system's own failures, such as a missing network, need no trace.
    if (codeOf(error) === null) throw error;
    console.error(`The copy for ${system} could not be made: ${messageOf(error)}`);
    if (values.electron === undefined) console.error(ELECTRON_IS_DOWNLOADED);
    process.exit(1);
  });
  if (values.release) console.log(await writeUpdateFeed(system, settings, filesMade));
}
if (missing.length > 0) console.log(['Before a release:', ...missing].join('\n'));
