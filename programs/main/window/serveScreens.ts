/** Serves the screens' files on the application's own scheme, each with the content security policy. */
import { stat } from 'node:fs/promises';
import type { Pages } from '../runtime/desktopRuntime.ts';
import { APP_SCHEME, appFileFor } from './appProtocol.ts';

const POLICY_HEADER = 'Content-Security-Policy';

export function serveScreens(
  pages: Pick<Pages, 'serve' | 'readFile'>,
  screensFolder: string,
  policy: string,
): void {
  pages.serve(APP_SCHEME, async (address) => {
    const file = appFileFor(screensFolder, address);
    if (file === null || !(await isAPlainFile(file))) {
      return new Response('Not found', { status: 404, headers: { [POLICY_HEADER]: policy } });
    }
    const read = await pages.readFile(file);
    // The policy goes on every file, as a disk can reach the same page by other spellings of its
    // name.
    const headers = new Headers(read.headers);
    headers.set(POLICY_HEADER, policy);
    return new Response(read.body, { status: read.status, headers });
  });
}

async function isAPlainFile(path: string): Promise<boolean> {
  try {
    return (await stat(path)).isFile();
  } catch {
    return false;
  }
}
