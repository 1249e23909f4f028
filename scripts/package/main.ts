/**
 * Lays out the installed copies in run/packages/, to be looked at or run:
 *
 *     npm run package                        for Windows and macOS
 *     npm run package -- mac                 for one of them
 *     npm run package -- windows --release   with its installer, once everything is filled in
 *
 * --electron=FOLDER names Electron's own program, unpacked, where it can't be downloaded; --ffmpeg= and
 * --output= name other folders than packaging/ffmpeg/ and run/packages/.
 */
import { parseArgs } from 'node:util';
import { Platform, build } from 'electron-builder';
import { SETTINGS } from '../../protocol/settings.ts';
import { layoutFor, type System } from './layout.ts';
import { missingFromTheRelease } from './missing.ts';

const PLATFORMS: Readonly<Record<System, Platform>> = {
  windows: Platform.WINDOWS,
  mac: Platform.MAC,
};

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    release: { type: 'boolean', default: false },
    electron: { type: 'string' },
    ffmpeg: { type: 'string' },
    output: { type: 'string' },
  },
});
const all = Object.keys(PLATFORMS) as System[];
const systems = all.filter((system) => positionals.length === 0 || positionals.includes(system));

const missing = missingFromTheRelease(SETTINGS, systems);
if (values.release && missing.length > 0) {
  console.error(['This can be no release yet.', ...missing].join('\n'));
  process.exit(1);
}
for (const system of systems) {
  await build({
    targets: PLATFORMS[system].createTarget(values.release ? undefined : 'dir'),
    config: layoutFor(system, {
      electronFolder: values.electron ?? null,
      isRelease: values.release,
      ffmpegFolder: values.ffmpeg,
      output: values.output,
    }),
  });
}
if (missing.length > 0) console.log(['Before a release:', ...missing].join('\n'));
