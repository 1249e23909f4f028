/** Gives a Chromium on Linux the face that the screens are drawn for, in its environment. */
import { join } from 'node:path';

export const WITH_ITS_FACE: Readonly<Record<string, string>> =
  process.platform === 'linux' ? { FONTCONFIG_FILE: join(import.meta.dirname, 'fonts.conf') } : {};
