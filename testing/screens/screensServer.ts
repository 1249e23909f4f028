/** Serves the built screens as the application does: every answer carries its policy. */
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { extname, join, resolve, sep } from 'node:path';
import { type Settings, SETTINGS } from '../../protocol/settings.ts';
import { listenOnThisComputer } from '../../practice/http/listen.ts';
import { TEAMS_LIBRARY_ASKS } from './standInTeams.ts';
import { contentSecurityPolicy } from '../../programs/main/window/appProtocol.ts';

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
  '.mp3': 'audio/mpeg',
};

export async function serveTheScreens(
  folder: string,
  settings: Partial<Settings>,
): Promise<{ address: string; close: () => Promise<void> }> {
  const policy = policyWith(settings);
  const server = createServer((request, response) => {
    void (async () => {
      const { pathname } = new URL(request.url ?? '/', 'http://localhost');
      const file = resolve(join(folder, pathname === '/' ? 'index.html' : pathname));
      const isInside = file.startsWith(resolve(folder) + sep);
      const content = isInside ? await readFile(file).catch(() => null) : null;
      response.setHeader('Content-Security-Policy', policy);
      response.setHeader('Content-Type', TYPES[extname(file)] ?? 'application/octet-stream');
      response.writeHead(content === null ? 404 : 200).end(content ?? '');
    })();
  });
  const port = await listenOnThisComputer(server, 0);
  return {
    address: `http://127.0.0.1:${port}`,
    async close() {
      server.closeAllConnections();
      await new Promise((closed) => server.close(closed));
    },
  };
}

/**
 * A browser's page asks Microsoft itself, reads its own page afresh, and speaks to the relay. In Teams
 * it asks who may embed it.
 */
function policyWith(settings: Partial<Settings>): string {
  const { vorbelsUrl, microsoftLoginUrl } = { ...SETTINGS, ...settings };
  let policy = contentSecurityPolicy(vorbelsUrl);
  for (const name of ['archiveUrl', 'transcriptionUrl', 'livePictureUrl'] as const) {
    const given = settings[name];
    if (given) policy = policy.replaceAll(new URL(SETTINGS[name]).origin, new URL(given).origin);
  }
  const relay = new URL(vorbelsUrl).origin.replace(/^http/, 'ws');
  const microsoft = new URL(microsoftLoginUrl).origin;
  const asks = `connect-src 'self' ${microsoft} ${relay} ${TEAMS_LIBRARY_ASKS} `;
  return policy.replace('connect-src ', asks);
}
