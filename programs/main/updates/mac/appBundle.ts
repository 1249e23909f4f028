/** Reads an application's bundle, and has the system judge whose it is, with macOS's own tools. */
import { access, constants, mkdir, readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { RunTool, ToolRun } from '../systemTool.ts';

export type BundleFacts = {
  readonly identifier: string;
  readonly version: string;
  readonly build: number;
};

export type AppBundles = {
  /** Gives the one application at the top of the archive. */
  unpack(zip: string, into: string): Promise<string>;
  factsOf(app: string): Promise<BundleFacts>;
  /** Null, or the tool's own words. */
  signatureRefusalOf(app: string, requirement: string): Promise<string | null>;
  notarisationRefusalOf(app: string): Promise<string | null>;
};

/**
 * The tools are named by their full paths, so that nothing on the search path can stand in for
 * them.
 */
const DITTO = '/usr/bin/ditto';
const PLUTIL = '/usr/bin/plutil';
const CODESIGN = '/usr/bin/codesign';
const SPCTL = '/usr/sbin/spctl';
/** Each tool is done in seconds, but may have hundreds of megabytes to read on a slow disk. */
const TOOL_WITHIN_MILLISECONDS = 600_000;

/** What the system says of an application that Apple has notarised for a known developer. */
const NOTARISED = 'source=Notarized Developer ID';
const LAST_LINES = 3;

export function createAppBundles(run: RunTool): AppBundles {
  const runWithin = (tool: string, toolArguments: readonly string[]) =>
    run(tool, toolArguments, { withinMilliseconds: TOOL_WITHIN_MILLISECONDS });

  async function valueOf(key: string, app: string): Promise<string> {
    const file = join(app, 'Contents', 'Info.plist');
    const { code, out, err } = await runWithin(PLUTIL, ['-extract', key, 'raw', '-o', '-', file]);
    if (code !== 0) throw new Error(`${key} could not be read from ${file}: ${err.trim()}`);
    return out.trim();
  }

  return {
    async unpack(zip, into) {
      await mkdir(into, { recursive: true });
      const { code, err } = await runWithin(DITTO, ['-x', '-k', zip, into]);
      if (code !== 0) throw new Error(`ditto could not unpack the ZIP: ${err.trim()}`);
      const entries = await readdir(into, { withFileTypes: true });
      const [app, ...more] = entries.filter(({ name }) => name.endsWith('.app'));
      if (!app || more.length > 0) {
        throw new Error(`the ZIP holds ${app ? more.length + 1 : 0} apps at its top, not one`);
      }
      // If this were a link, the checks would judge another app than the one that is installed.
      if (!app.isDirectory()) throw new Error('the app at the top of the ZIP is not a folder');
      return join(into, app.name);
    },

    async factsOf(app) {
      const build = await valueOf('CFBundleVersion', app);
      if (!/^[0-9]+$/.test(build)) {
        throw new Error(`CFBundleVersion is not a whole number: ${JSON.stringify(build)}`);
      }
      const identifier = await valueOf('CFBundleIdentifier', app);
      const version = await valueOf('CFBundleShortVersionString', app);
      return { identifier, version, build: Number(build) };
    },

    async signatureRefusalOf(app, requirement) {
      // Every program inside it too has to be signed so.
      const strictly = ['--verify', '--deep', '--strict', '--verbose=2', `-R=${requirement}`];
      const ran = await runWithin(CODESIGN, [...strictly, app]);
      return ran.code === 0 ? null : refusalFrom(ran.err, 'codesign', ran);
    },

    async notarisationRefusalOf(app) {
      const ran = await runWithin(SPCTL, ['--assess', '--type', 'execute', '-vv', app]);
      const words = ran.err + ran.out;
      // With the system's guard turned off, the tool accepts any app, and says so in other words.
      // It also repeats the app's name, which could contain the very line that is looked for.
      const itsOwnLines = words.replaceAll(basename(app), '').split('\n');
      const isNotarised = itsOwnLines.some((line) => line.trim() === NOTARISED);
      return ran.code === 0 && isNotarised ? null : refusalFrom(words, 'spctl', ran);
    },
  };
}

function refusalFrom(words: string, tool: string, { code }: ToolRun): string {
  const lastLines = words.trim().split('\n').slice(-LAST_LINES).join(' / ');
  return lastLines || `${tool} exited ${code}`;
}

/** What the signature must be, in Apple's language for it. */
export function developerIdRequirement(identifier: string, team: string): string {
  return [
    'anchor apple generic',
    `identifier "${identifier}"`,
    // What marks Apple's certificate for developers, and a developer's own for applications.
    'certificate 1[field.1.2.840.113635.100.6.2.6]',
    'certificate leaf[field.1.2.840.113635.100.6.1.13]',
    `certificate leaf[subject.OU] = "${team}"`,
  ].join(' and ');
}

/** Null, or a sentence that says why. The new bundle goes where the old one is. */
export async function whyItCannotBeReplaced(
  bundle: string,
  isInAnApplicationsFolder: boolean,
): Promise<string | null> {
  if (!isInAnApplicationsFolder) return `it is not in an Applications folder (${bundle})`;
  for (const folder of [bundle, dirname(bundle)]) {
    try {
      await access(folder, constants.W_OK);
    } catch {
      return `this person cannot write to ${folder}; ask the council's IT team to install the new version`;
    }
  }
  return null;
}
