/*
 * Runs the Mac updates against a host that serves a feed and an archive, with shell scripts in
 * place of the system's tools. aMac packs build 12, starts the host with it, lays down a copy of
 * build 11 and passes the wait before the first look. The tests then wait for a state or a last
 * log line. What the bundle updater was offered gathers in taken: one entry after a pass, none
 * after a refusal.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test } from 'vitest';
import { SETTINGS } from '../../protocol/settings.ts';
import type {
  BundleUpdater,
  BundleUpdaterOutcomes,
} from '../../programs/main/runtime/desktopRuntime.ts';
import { startMacUpdates } from '../../programs/main/updates/mac/startMacUpdates.ts';
import { runTool } from '../../programs/main/updates/systemTool.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { until } from '../../testing/until.ts';
import { aCopy, FIRST_LOOK_AFTER, fileIn, startHost, toolIn } from './updatesUnderTest.ts';

const APP = 'Ondraval.app';

/** Does what a Mac's own updater does with the feed and the archive. */
function aBundleUpdater() {
  const listeners = new Set<BundleUpdaterOutcomes>();
  const taken: { offer: object; archive: Buffer }[] = [];
  const asked: number[] = [];
  const updater: BundleUpdater = {
    name: 'The bundle updater',
    listen(outcomes) {
      listeners.add(outcomes);
      return () => void listeners.delete(outcomes);
    },
    check: (feed) => void take(feed),
  };
  async function take(feed: string) {
    const answer = await fetch(feed);
    const offer = (await answer.json()) as { url: string; name: string; size: number };
    const archive = Buffer.from(await (await fetch(offer.url)).arrayBuffer());
    // The feed is asked a second time, and then under an address whose 32 hex digits are replaced.
    // The first test expects 204 and 404: the offer is made once, and only to one who knows the
    // address.
    for (const other of [feed, feed.replace(/[0-9a-f]{32}/, 'guessed')]) {
      asked.push((await fetch(other)).status);
    }
    taken.push({ offer, archive });
    // Told last, so that taken and asked are filled before the updates can become ready.
    for (const { downloaded } of listeners) downloaded?.();
  }
  return { updater, listeners, taken, asked };
}

/** The stand-in of the tool that reads a bundle's facts looks for each in a file of its own. */
function bundleIn(folder: string, facts: Record<string, string>) {
  for (const [key, value] of Object.entries(facts)) fileIn(folder, `Contents/${key}`, value);
}

/** Build 11 on a Mac whose tools are scripts, and a host with an archive of build 12. */
async function aMac(inside: Record<string, string> = {}, spctl = 'Notarized Developer ID') {
  // The facts in inside are spread last and so replace the right ones: with CFBundleVersion '13'
  // the bundle says 13 while the host still announces 12.
  const packed = temporaryFolder();
  bundleIn(join(packed, APP), {
    CFBundleVersion: '12',
    CFBundleIdentifier: SETTINGS.desktopAppId,
    CFBundleShortVersionString: '1.0.4',
    ...inside,
  });
  const archive = join(packed, 'archive');
  execFileSync('tar', ['-cf', archive, '-C', packed, APP]);
  const file = readFileSync(archive);
  const host = await startHost({ build: 12, version: '1.0.4', ending: '.zip', file });
  const bundleUpdater = aBundleUpdater();
  const copy = aCopy(
    'darwin',
    { macUpdates: { feed: host.feed } },
    `Applications/${APP}/Contents/MacOS/Ondraval`,
    bundleUpdater.updater,
  );
  const { folder, parts, timers, lines } = copy;
  bundleIn(join(folder, 'Applications', APP), { CFBundleVersion: '11' });
  const ran: string[] = [];
  // The archive is a tar in spite of its .zip ending, so tar unpacks it here: the third argument
  // is the archive, the fourth the folder to unpack into.
  toolIn(folder, 'tools/ditto', 'exec tar -xf "$3" -C "$4"');
  // The key is the second argument and the path of Info.plist the sixth. For CFBundleVersion,
  // Contents/Info.plist becomes Contents/CFBundleVersion, the file that bundleIn wrote; a fact
  // without a file is given as 0.
  toolIn(folder, 'tools/plutil', 'cat "${6%Info.plist}$2" 2>/dev/null || echo 0');
  toolIn(folder, 'tools/codesign', 'test -d "$6"');
  // The verdict goes to the error output, and its source line carries the text that a test can
  // change.
  toolIn(folder, 'tools/spctl', 'echo "$5: accepted" >&2', `echo 'source=${spctl}' >&2`);
  const updates = await startMacUpdates({
    ...parts,
    run(program, toolArguments, settings) {
      ran.push(program);
      // Only the program's last name is kept, so /usr/bin/ditto runs as tools/ditto in the copy's
      // folder, while ran keeps the full path that was asked for.
      return runTool(join(folder, 'tools', basename(program)), toolArguments, settings);
    },
  });
  if (!updates) throw new Error(lines.join('\n'));
  timers.pass(FIRST_LOOK_AFTER);
  return { ...copy, ...bundleUpdater, host, updates, ran };
}

test('a build that passes every check is offered once to the bundle updater', async () => {
  const { updates, host, taken, asked, listeners, ran, lines, dataFolder } = await aMac();
  await until('the update to be taken', () => updates.state() === 'ready');
  expect(taken).toMatchObject([{ offer: { name: '1.0.4 (12)', size: host.file.length } }]);
  expect(taken[0]?.archive.equals(host.file)).toBe(true);
  expect(asked).toEqual([204, 404]);
  // A Set keeps the order of first use, so this checks which tools ran and in what order, however
  // often each was called.
  expect([...new Set(ran)]).toEqual([
    '/usr/bin/plutil',
    '/usr/bin/ditto',
    '/usr/bin/codesign',
    '/usr/sbin/spctl',
  ]);
  // One listener stays: it keeps an error from ending the application.
  expect(listeners.size).toBe(1);
  expect(lines.at(-1)).toBe('mac update: build 12 installs when Ondraval next quits');
  await until('it to be taken away', () => !existsSync(join(dataFolder, 'mac-update')));
});

// Each row spoils one thing and leaves the rest right, so the reason told can only come from that
// check. An undefined signature falls back to aMac's default, which is accepted.
test.each([
  [{ CFBundleVersion: '13' }, undefined, 'the app inside is build 13, and update.json says 12'],
  [{ CFBundleIdentifier: 'some.other' }, undefined, 'the app inside is some.other, not'],
  [{}, 'no usable signature', 'Gatekeeper does not take it as notarised'],
])('an archive with %j, signed as %s, is refused', async (inside, spctl, why) => {
  const { lines, taken } = await aMac(inside, spctl);
  await until('the refusal', () => /refused/.test(lines.at(-1) ?? ''));
  expect(lines.at(-1)).toContain(why);
  expect(taken).toEqual([]);
});
