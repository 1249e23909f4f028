/**
 * Writes numbered lines to the log it is given, as fast as it can. Every log that it rotates out is
 * kept under a name of its own, so that all the lines can be looked at afterwards.
 */
import { randomUUID } from 'node:crypto';
import { createCaptureLog, realFileSystem } from '../programs/shared/files/captureLog.ts';

const [path = '', name, lines] = process.argv.slice(2);
const log = createCaptureLog(path, () => {}, undefined, {
  ...realFileSystem,
  rename: (from, to) => realFileSystem.rename(from, `${to}.${randomUUID()}`),
});
for (let line = 0; line < Number(lines); line += 1) log.line(`${name} ${line} `.padEnd(60, '.'));
