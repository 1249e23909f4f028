/** Whether this copy updates itself, by what it was packed with. */
import { isARecord } from '../../../tools/records.ts';
import { feedAddressAllowed, isABuild } from './updateRelease.ts';

/** Either off, with a reason that follows "as" in the log, or on. */
export type UpdatesSwitch<On> = { readonly because: string } | On;

export type CopyFacts = {
  /** The system's own word. */
  readonly platform: string;
  readonly isInstalled: boolean;
  readonly isFromAStore: boolean;
};

const NOT_INSTALLED = 'a run from the repository is not updated';

export function windowsUpdatesSwitch(
  manifest: unknown,
  { platform, isInstalled, isFromAStore }: CopyFacts,
): UpdatesSwitch<{ readonly feed: string; readonly build: number }> {
  if (platform !== 'win32') return { because: 'only the Windows app updates itself this way' };
  if (isFromAStore) return { because: 'the Microsoft Store updates this copy' };
  if (!isInstalled) return { because: NOT_INSTALLED };
  const given = isARecord(manifest) ? manifest['windowsUpdates'] : null;
  if (!isARecord(given)) return { because: 'this copy was packed without windowsUpdates' };
  const { feed, build } = given;
  if (!isAFeed(feed)) return { because: notAFeed('windowsUpdates', feed) };
  if (!isABuild(build)) return { because: 'windowsUpdates.build is not a whole number above 0' };
  return { feed, build };
}

export function macUpdatesSwitch(
  manifest: unknown,
  { platform, isInstalled, isFromAStore }: CopyFacts,
): UpdatesSwitch<{ readonly feed: string }> {
  if (platform !== 'darwin') return { because: 'only the Mac app updates itself' };
  if (isFromAStore) return { because: 'the Mac App Store updates this build' };
  if (!isInstalled) return { because: NOT_INSTALLED };
  const given = isARecord(manifest) ? (manifest['macUpdates'] ?? null) : null;
  if (given === null) return { because: 'this build was packed without macUpdates' };
  const feed = isARecord(given) ? given['feed'] : undefined;
  return isAFeed(feed) ? { feed } : { because: notAFeed('macUpdates', feed) };
}

function isAFeed(feed: unknown): feed is string {
  return typeof feed === 'string' && feedAddressAllowed(feed);
}

function notAFeed(entry: string, feed: unknown): string {
  return `${entry}.feed is not an https address, or an http one on 127.0.0.1 or localhost: ${JSON.stringify(feed)}`;
}
