/** The archive: files by their path, whole or the piece that is asked for. */
import type { ArchivedFile, Store } from '../council/store.ts';
import {
  type Answer,
  type Asked,
  type Route,
  type ScriptedServer,
  type ScriptedServerOptions,
  startScriptedServer,
} from '../http/scriptedServer.ts';
import { sizeOf } from './archivedFile.ts';

const NOT_THERE: Answer = { status: 404, body: 'no such file' };

/** How deep files lie. */
const PATHS = ['/:a/:b', '/:a/:b/:c', '/:a/:b/:c/:d', '/:a/:b/:c/:d/:e', '/:a/:b/:c/:d/:e/:f'];

export async function startArchive(
  store: Store,
  options: Omit<ScriptedServerOptions, 'routes'> = {},
): Promise<ScriptedServer> {
  const give = (asked: Asked): Answer => {
    const { pathname, searchParams } = new URL(asked.path, 'http://archive');
    // The store's keys are plain paths, so a percent-encoded address is decoded first:
    // '/northby/a%20b.mp4' finds '/northby/a b.mp4'.
    const file = store.files.get(decodeURIComponent(pathname));
    if (!file) return NOT_THERE;
    const name = searchParams.get('saveAs');
    const answer = pieceAskedFor(file, asked);
    if (name === null) return answer;
    const saved = { 'content-disposition': `attachment; filename="${name}"` };
    return { ...answer, headers: { ...answer.headers, ...saved } };
  };
  const routes = PATHS.map((path): [Route, typeof give] => [`GET ${path}` as Route, give]);
  return startScriptedServer({ ...options, routes: Object.fromEntries(routes) });
}

function pieceAskedFor(file: ArchivedFile, { headers }: Asked): Answer {
  const size = sizeOf(file);
  const given = { 'content-type': file.type, 'accept-ranges': 'bytes' };
  // A missing header becomes the text 'undefined', which does not match; nor does a list of
  // several ranges. Both leave first and last empty, and the whole file is given.
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(String(headers['range'])) ?? [];
  if (first === '' && last === '') return { headers: given, ...contentOf(file, 0, size) };

  // Without a first byte, the last so many bytes are meant.
  const from = first === '' ? Math.max(0, size - Number(last)) : Number(first);
  // The header's last byte is included, but to is not. Of 1000 bytes, 'bytes=200-299' gives 200 to
  // 300, 'bytes=-100' gives 900 to 1000, and 'bytes=990-2000' ends at 1000.
  const to = first === '' || last === '' ? size : Math.min(size, Number(last) + 1);
  // Nothing is left to give, as for 'bytes=1000-' of 1000 bytes.
  if (from >= to) return { status: 416, headers: { 'content-range': `bytes */${size}` } };
  const range = { ...given, 'content-range': `bytes ${from}-${to - 1}/${size}` };
  return { status: 206, headers: range, ...contentOf(file, from, to) };
}

/**
 * A file on the disk is passed on as a path with its bounds, unread here. A body in memory is cut
 * by bytes, not characters, to agree with sizeOf.
 */
function contentOf(file: ArchivedFile, from: number, to: number): Answer {
  return 'path' in file
    ? { file: { path: file.path, from, to } }
    : { body: Buffer.from(file.body).subarray(from, to) };
}
