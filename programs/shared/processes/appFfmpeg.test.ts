import { expect, test } from 'vitest';
import { ffmpegForTheApp, packedFfmpegPath, whereNoFfmpegWasFound } from './appFfmpeg.ts';
import type { FfmpegPlaces } from './whichFfmpeg.ts';

const places = (given: Partial<FfmpegPlaces>, ...files: string[]): FfmpegPlaces => ({
  packedFfmpeg: null,
  namedBySetting: null,
  resourcesFolder: null,
  searchPath: '/opt/tools:.:/usr/bin',
  platform: 'linux',
  architecture: 'x64',
  exists: (path) => files.includes(path),
  ...given,
});

test('an installed copy runs its own ffmpeg and no other', () => {
  const installed = { packedFfmpeg: '/app/ffmpeg', namedBySetting: '/evil', resourcesFolder: '/r' };
  expect(ffmpegForTheApp(places(installed, '/app/ffmpeg'))).toEqual({
    path: '/app/ffmpeg',
    from: 'packed with the app, as an installed app ignores ONDRAVAL_FFMPEG',
  });
  const withoutIt = places(installed, '/evil', '/r/bin/ffmpeg', '/usr/bin/ffmpeg');
  expect(ffmpegForTheApp(withoutIt)).toBe(null);
  expect(whereNoFfmpegWasFound(withoutIt)).toBe(
    "the installed app's own ffmpeg is not at /app/ffmpeg, as an installed app ignores ONDRAVAL_FFMPEG",
  );
});

test('a development run takes the ffmpeg named, even one that is not there, and else looks in order', () => {
  const all = [
    '/r/bin/ffmpeg',
    '/r/ffmpeg-build/linux-x64/ffmpeg',
    '/opt/tools/ffmpeg',
    '/usr/bin/ffmpeg',
  ];
  const found = (given: Partial<FfmpegPlaces>, ...files: string[]) =>
    ffmpegForTheApp(places({ packedFfmpeg: '', namedBySetting: '', ...given }, ...files))?.path;
  expect(found({ namedBySetting: '/named', resourcesFolder: '/r' }, ...all)).toBe('/named');
  expect(found({ resourcesFolder: '' }, ...all)).toBe(undefined);
  for (const [skipped, path] of all.entries()) {
    expect(found({ resourcesFolder: '/r' }, ...all.slice(skipped))).toBe(path);
  }
  expect(found({ resourcesFolder: '/r' }, 'ffmpeg')).toBe(undefined);
  expect(whereNoFfmpegWasFound(places({ namedBySetting: '', resourcesFolder: '' }))).toBe(
    'none is named by ONDRAVAL_FFMPEG, and none is in a resources folder, as none was given',
  );
});

test('an installed copy keeps its ffmpeg where its system wants it', () => {
  expect(packedFfmpegPath('darwin', '/O.app/Contents/Resources')).toBe(
    '/O.app/Contents/Helpers/ffmpeg',
  );
  expect(packedFfmpegPath('win32', 'resources')).toMatch(/^resources.bin.ffmpeg\.exe$/);
});
