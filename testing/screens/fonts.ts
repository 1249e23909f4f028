/** Environment settings that give a Chromium on Linux the font that the screens are drawn for. */
import { join } from 'node:path';

export const WITH_ITS_FACE: Readonly<Record<string, string>> =
  process.platform === 'linux' ? { FONTCONFIG_FILE: join(import.meta.dirname, 'fonts.conf') } : {};
