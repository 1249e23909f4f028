/** Starts the Mac updater, in a copy that was packed to update itself. */
import { dirname, join } from 'node:path';
import { realTimers } from '../../../../tools/timers.ts';
import { digestOf } from '../digest.ts';
import { downloadInto, readFeed } from '../downloads.ts';
import { createLogAndNote, manifestIn, started, type StartUpdatesParts } from '../starting.ts';
import { runTool } from '../systemTool.ts';
import type { Updates } from '../updateCycle.ts';
import { macUpdatesSwitch } from '../updatesSwitch.ts';
import { createAppBundles, whyItCannotBeReplaced } from './appBundle.ts';
import { handToTheBundleUpdater } from './handToTheBundleUpdater.ts';
import { createMacUpdates } from './macUpdates.ts';

/** Null when this copy does not update itself. */
export async function startMacUpdates(parts: StartUpdatesParts): Promise<Updates | null> {
  const { runtime, log, timers = realTimers, run = runTool } = parts;
  const { program, isAMacAppStoreBuild, bundleUpdater, removeFolder } = runtime.updates;
  const { platform, isInstalled } = runtime.computer;
  const facts = { platform, isInstalled, isFromAStore: isAMacAppStoreBuild };
  // A manifest that is absent or is not JSON rejects the start; null is only for a copy whose
  // switch gives a reason.
  const packed = macUpdatesSwitch(await manifestIn(parts.manifestFile), facts);
  if ('because' in packed) {
    log(`mac update: off, as ${packed.because}`);
    return null;
  }
  /** The bundle has its program in Contents/MacOS. */
  const bundle = dirname(dirname(dirname(program)));
  // The ZIP and the unpacked app both lie under this folder, so removing it clears both.
  const folder = join(parts.dataFolder, 'mac-update');
  // What the last run left is never trusted.
  await removeFolder(folder);
  // This listener is left on after the start, unlike the one that a hand-over adds and takes off
  // again.
  bundleUpdater.listen({
    failed: (error) => log(`mac update: ${bundleUpdater.name} said ${error.message}`),
  });

  const updates = createMacUpdates({
    ...packed,
    bundle,
    bundles: createAppBundles(run),
    unpackInto: join(folder, 'unpacked'),
    // The folder question is asked anew at each look, but the bundle's path stays the one worked
    // out at the start.
    whyItCannotBeReplaced: () =>
      whyItCannotBeReplaced(bundle, runtime.updates.isInAnApplicationsFolder()),
    readFeed: (feed, cut) => readFeed(runtime.fetch, feed, cut),
    // Each download has the same file name, which works because the cycle starts no look while a
    // look, a hand-over or a clear-up is under way.
    download: (release, cut) => downloadInto(runtime.fetch, folder, 'update.zip', release, cut),
    digest: digestOf,
    bundleUpdaterName: bundleUpdater.name,
    handToTheBundleUpdater: (zip, release) =>
      handToTheBundleUpdater(bundleUpdater, zip, release, timers),
    // This also runs after a hand-over, so handToTheBundleUpdater must not settle before the
    // updater has the whole ZIP.
    clearUp: () => removeFolder(folder),
    log: createLogAndNote(parts),
    timers,
  });
  return started(updates, parts);
}
