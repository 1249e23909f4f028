import { inflateSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { ICON_PIXELS, trayIconColour, trayIconPng } from './trayIcon.ts';

test.each([
  ['mac', [0, 0, 0, 255]],
  ['windows', [28, 111, 171, 255]],
] as const)('the icon on %s is a dot in a ring, fully drawn or fully clear', (platform, colour) => {
  const png = trayIconPng(ICON_PIXELS, trayIconColour(platform));
  expect(png.subarray(16, 29).toString('hex')).toBe('00000020000000200806000000');
  expect(png.subarray(-12).toString('hex')).toBe('0000000049454e44ae426082');

  const data = png.subarray(41, 41 + png.readUInt32BE(33));
  const rows = inflateSync(data);
  expect(rows).toHaveLength(4128);
  const drawnIn = (row: number) =>
    Array.from({ length: 32 }, (_, column) => {
      const pixel = [...rows.subarray(row * 129 + 1 + column * 4).subarray(0, 4)];
      expect([colour, [0, 0, 0, 0]]).toContainEqual(pixel);
      return pixel[3] === 255 ? '#' : '.';
    }).join('');
  expect(drawnIn(0)).toBe('.'.repeat(32));
  expect(drawnIn(1)).toBe('.............######.............');
  expect(drawnIn(13)).toBe('.#####....############....#####.');
  const all = Array.from({ length: 32 }, (_, row) => drawnIn(row)).join('');
  expect(all.replaceAll('.', '')).toHaveLength(480);
});
