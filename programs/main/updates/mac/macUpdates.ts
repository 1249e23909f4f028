/**
 * On a Mac a downloaded build is taken only when it is this application, of the build that the feed
 * names, signed by its maker and notarised by Apple.
 */
import { SETTINGS } from '../../../../protocol/settings.ts';
import { digestRefusal, type Digest } from '../digest.ts';
import { createUpdates, type Updates, type UpdatesParts } from '../updateCycle.ts';
import type { UpdateRelease } from '../updateRelease.ts';
import { developerIdRequirement, type AppBundles } from './appBundle.ts';

/**
 * The picked parts and whyItCannotBeReplaced reach the cycle as they are; the others are used here
 * to build the steps that differ on a Mac.
 */
export type MacUpdatesParts = Pick<
  UpdatesParts,
  'feed' | 'readFeed' | 'download' | 'clearUp' | 'log' | 'timers'
> & {
  /** The bundle that runs, read afresh at each look. */
  readonly bundle: string;
  readonly bundles: AppBundles;
  readonly unpackInto: string;
  readonly whyItCannotBeReplaced: () => Promise<string | null>;
  readonly digest: (file: string) => Promise<Digest>;
  readonly bundleUpdaterName: string;
  readonly handToTheBundleUpdater: (zip: string, release: UpdateRelease) => Promise<void>;
};

export function createMacUpdates(parts: MacUpdatesParts): Updates {
  const { bundles } = parts;

  // The digest comes first, so a ZIP that differs from the feed's release is never unpacked. A
  // returned text is a refusal; an error from unpack or factsOf is logged by the cycle as a failed
  // look instead.
  async function refusalOf(zip: string, release: UpdateRelease): Promise<string | null> {
    const ofTheZip = digestRefusal('ZIP', await parts.digest(zip), release);
    if (ofTheZip !== null) return ofTheZip;
    const app = await bundles.unpack(zip, parts.unpackInto);
    const { identifier, build } = await bundles.factsOf(app);
    const { desktopAppId, appleTeam } = SETTINGS;
    if (identifier !== desktopAppId) return `the app inside is ${identifier}, not ${desktopAppId}`;
    // The cycle compared only the feed's build with the running one. Equality carries that over to
    // the bundle: with 11 running and 12 in the feed, a ZIP that holds build 10 is refused.
    if (build !== release.build) {
      return `the app inside is build ${build}, and update.json says ${release.build}`;
    }
    const requirement = developerIdRequirement(desktopAppId, appleTeam);
    const ofItsSignature = await bundles.signatureRefusalOf(app, requirement);
    if (ofItsSignature !== null) {
      return `its signature is not Kestrine's Developer ID: ${ofItsSignature}`;
    }
    const ofItsNotarisation = await bundles.notarisationRefusalOf(app);
    // Null passes through && unchanged and means that every check was passed.
    return ofItsNotarisation && `Gatekeeper does not take it as notarised: ${ofItsNotarisation}`;
  }

  return createUpdates({
    ...parts,
    name: 'mac update',
    handedTo: parts.bundleUpdaterName,
    ending: '.zip',
    // This reads Info.plist on disk, so a CFBundleVersion such as 1.2 makes the look fail before
    // anything is downloaded.
    runningBuild: async () => (await bundles.factsOf(parts.bundle)).build,
    refusalOf,
    handOver: parts.handToTheBundleUpdater,
  });
}
