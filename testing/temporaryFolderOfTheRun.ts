/**
 * Gives all tests of a run one folder for their temporary files, and removes it in the end. The
 * processes that run them are ended without a chance to tidy up, and so are some browsers.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** A Mac's own is so long that the names of sockets in it would have no room. */
const ALL_TEMPORARY_FILES = process.platform === 'darwin' ? '/tmp' : tmpdir();

export default function setUp(): () => void {
  const folder = mkdtempSync(join(ALL_TEMPORARY_FILES, 'ondraval-tests-'));
  for (const name of ['TMPDIR', 'TEMP', 'TMP']) process.env[name] = folder;
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
}
