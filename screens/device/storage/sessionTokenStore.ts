/**
 * Where the session token is kept: on a computer and a tablet in their secure storage, in a browser
 * in the page's own. Each operation fails when the storage refuses.
 */
import { desktopBridge } from '../desktop.ts';
import { type OndravalTablet, type TextStore, tabletBridge } from '../tablet.ts';
import { preferences } from './textStore.ts';

const SESSION_TOKEN = 'session-token';

export async function readStoredSessionToken(): Promise<string | null> {
  const desktop = desktopBridge();
  if (desktop) return desktop.readSessionToken();
  const tablet = tabletBridge();
  if (tablet) return inTurn(() => readOnATablet(tablet));
  return readTextIn(preferences());
}

export async function keepStoredSessionToken(token: string): Promise<void> {
  const desktop = desktopBridge();
  if (desktop) return desktop.keepSessionToken(token);
  const tablet = tabletBridge();
  if (!tablet) return preferences().keep(SESSION_TOKEN, token);
  return inTurn(async () => {
    await tablet.signIn.keep(token);
    await tablet.preferences.forget(SESSION_TOKEN);
  });
}

export async function forgetStoredSessionToken(): Promise<void> {
  const desktop = desktopBridge();
  if (desktop) return desktop.forgetSessionToken();
  const tablet = tabletBridge();
  if (!tablet) return preferences().forget(SESSION_TOKEN);
  return inTurn(async () => {
    await Promise.all([tablet.signIn.forget(), tablet.preferences.forget(SESSION_TOKEN)]);
  });
}

/**
 * Older versions of the app kept the token among the preferences. It is moved when it is first
 * read.
 */
async function readOnATablet({ signIn, preferences }: OndravalTablet): Promise<string | null> {
  const kept = await signIn.read().catch(() => null);
  if (kept) return kept;
  const older = await readTextIn(preferences);
  if (older === null) return null;
  try {
    await signIn.keep(older);
  } catch {
    return older;
  }
  await preferences.forget(SESSION_TOKEN);
  return older;
}

async function readTextIn(store: TextStore): Promise<string | null> {
  return (await store.read(SESSION_TOKEN)) || null;
}

/**
 * Operations run one after another, as the tablet may answer in any order: a sign-out must not
 * overtake the sign-in before it.
 */
let last: Promise<unknown> = Promise.resolve();
function inTurn<Result>(operation: () => Promise<Result>): Promise<Result> {
  const next = last.then(operation, operation);
  last = next;
  return next;
}
