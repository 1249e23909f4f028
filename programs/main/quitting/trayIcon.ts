/**
 * The icon that the menu bar or the notification area shows while a broadcast or a send keeps the
 * application running: a dot inside a ring, drawn here so that no image has to be packed.
 */
import { crc32, deflateSync } from 'node:zlib';
import type { DesktopPlatform } from '../../../protocol/bridge.ts';

export type Colour = { readonly red: number; readonly green: number; readonly blue: number };

/** Suits a Mac's menu bar and Windows' notification area alike. */
const ICON_POINTS = 16;
export const ICON_SCALE = 2;
export const ICON_PIXELS = ICON_POINTS * ICON_SCALE;

/** A Mac colours a black template to suit its menu bar. */
const TEMPLATE_BLACK: Colour = { red: 0, green: 0, blue: 0 };
/** A blue that can be seen on a dark and on a light notification area. */
const APP_BLUE: Colour = { red: 0x1c, green: 0x6f, blue: 0xab };

/** The radii are parts of the icon's width. */
const DOT_RADIUS = 0.2;
const RING_INNER_RADIUS = 0.32;
const RING_OUTER_RADIUS = 0.46;

const PNG_SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
const BIT_DEPTH = 8;
const RED_GREEN_BLUE_AND_OPACITY = 6;
const BYTES_A_PIXEL = 4;

export function trayIconColour(platform: DesktopPlatform | null): Colour {
  return platform === 'mac' ? TEMPLATE_BLACK : APP_BLUE;
}

export function trayIconPng(pixels: number, colour: Colour): Buffer {
  const header = Buffer.alloc(13);
  header.writeUInt32BE(pixels, 0);
  header.writeUInt32BE(pixels, 4);
  header.set([BIT_DEPTH, RED_GREEN_BLUE_AND_OPACITY], 8);
  return Buffer.concat([
    PNG_SIGNATURE,
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rowsOf(pixels, colour))),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

/** Each row begins with a byte that says how it is filtered: 0, not at all. */
function rowsOf(pixels: number, { red, green, blue }: Colour): Buffer {
  const rowBytes = 1 + pixels * BYTES_A_PIXEL;
  const rows = Buffer.alloc(rowBytes * pixels);
  for (let y = 0; y < pixels; y += 1) {
    for (let x = 0; x < pixels; x += 1) {
      if (!isDrawn(x, y, pixels)) continue;
      rows.set([red, green, blue, 0xff], y * rowBytes + 1 + x * BYTES_A_PIXEL);
    }
  }
  return rows;
}

function isDrawn(x: number, y: number, pixels: number): boolean {
  const centre = pixels / 2;
  const distance = Math.hypot(x + 0.5 - centre, y + 0.5 - centre) / pixels;
  return distance <= DOT_RADIUS || (distance >= RING_INNER_RADIUS && distance <= RING_OUTER_RADIUS);
}

function chunk(type: string, data: Buffer): Buffer {
  const typeAndData = Buffer.concat([Buffer.from(type, 'ascii'), data]);
  const length = Buffer.alloc(4);
  length.writeUInt32BE(data.length);
  const checksum = Buffer.alloc(4);
  checksum.writeUInt32BE(crc32(typeAndData));
  return Buffer.concat([length, typeAndData, checksum]);
}
