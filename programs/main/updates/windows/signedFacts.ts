/**
 * Who signed an installer and what it says that it installs, as Windows reads it, and whether that is
 * the maker's own installer of the build that the feed names.
 *
 * No certificate and no key is pinned: the signing service gives out new ones every few days. What
 * stays is the company, the service, and the profile that the service keeps for the company.
 */
import { join } from 'node:path';
import { SETTINGS } from '../../../../protocol/settings.ts';
import { messageOf } from '../../../shared/errors.ts';
import type { RunTool, ToolRun } from '../systemTool.ts';
import type { UpdateRelease } from '../updateRelease.ts';

export type SignedFacts = {
  readonly status: string;
  readonly subject: string;
  /** What its certificate is for, as object identifiers. */
  readonly usages: readonly string[];
  readonly timeStamped: boolean;
  readonly product: string;
  readonly fileVersion: string;
};

/**
 * The path is given in the environment: inside the command it could end that, and begin another.
 */
const FILE_IN_THE_ENVIRONMENT = 'ONDRAVAL_FILE_TO_READ';
const POWERSHELL_WITHIN_MILLISECONDS = 120_000;

/**
 * The script calls no method, so that it also runs where a policy limits what PowerShell may do.
 */
const READ_THE_FILE = [
  "$ErrorActionPreference = 'Stop'",
  `$file = $env:${FILE_IN_THE_ENVIRONMENT}`,
  '$signature = Get-AuthenticodeSignature -LiteralPath $file',
  '$signer = $signature.SignerCertificate',
  '$version = (Get-Item -LiteralPath $file).VersionInfo',
  "'status=' + $signature.Status",
  "'subject=' + ($signer.Subject -replace '[\\r\\n]', ' ')",
  "foreach ($usage in $signer.EnhancedKeyUsageList) { 'usage=' + $usage.ObjectId }",
  "'timeStamped=' + ($null -ne $signature.TimeStamperCertificate)",
  "'product=' + ($version.ProductName -replace '[\\r\\n]', ' ')",
  "'fileVersion=' + (($version.FileMajorPart, $version.FileMinorPart, $version.FileBuildPart, $version.FilePrivatePart) -join '.')",
].join('; ');

const SINGLE_FACTS = ['status', 'subject', 'timeStamped', 'product', 'fileVersion'] as const;

const PRODUCT = 'Ondraval';
/** In every certificate of the signing service that any computer trusts. */
const ARTIFACT_SIGNING_PUBLIC_TRUST = '1.3.6.1.4.1.311.97.1.0';

export function systemProgram(environment: NodeJS.ProcessEnv, ...path: string[]): string {
  return join(environment['SystemRoot'] ?? 'C:\\Windows', 'System32', ...path);
}

export async function signedFactsOf(
  file: string,
  run: RunTool,
  environment: NodeJS.ProcessEnv,
): Promise<SignedFacts> {
  // A newer PowerShell may have started the application. Its modules don't work in this one.
  const { PSModulePath: _, ...withoutItsModules } = environment;
  const powershell = systemProgram(environment, 'WindowsPowerShell', 'v1.0', 'powershell.exe');
  let ran: ToolRun;
  try {
    ran = await run(powershell, ['-NoProfile', '-NonInteractive', '-Command', READ_THE_FILE], {
      withinMilliseconds: POWERSHELL_WITHIN_MILLISECONDS,
      environment: { ...withoutItsModules, [FILE_IN_THE_ENVIRONMENT]: file },
    });
  } catch (error) {
    throw couldNotRead(messageOf(error));
  }
  if (ran.code !== 0) throw couldNotRead(ran.err.trim() || `it exited with ${ran.code}`);
  return readSignedFacts(ran.out);
}

function couldNotRead(why: string): Error {
  return new Error(`Windows PowerShell could not read the signature: ${why}`);
}

/** A line that the script does not print itself is an error, and never an answer. */
export function readSignedFacts(output: string): SignedFacts {
  const lines = output.split(/\r?\n/).filter((line) => line !== '');
  const firstProduct = lines.findIndex((line) => line.startsWith('product='));
  for (const [place, line] of lines.entries()) {
    const isAUsage = line.startsWith('usage=');
    if (!isAUsage && !SINGLE_FACTS.some((name) => line.startsWith(`${name}=`))) {
      throw new Error(
        `Windows PowerShell gave a line that is not one of its own: ${JSON.stringify(line)}`,
      );
    }
    // A product's name can hold anything, also a line that looks like a usage.
    if (isAUsage && firstProduct !== -1 && place > firstProduct) {
      throw new Error("Windows PowerShell gave a usage after the product's name");
    }
  }
  const valuesOf = (name: string) =>
    lines
      .filter((line) => line.startsWith(`${name}=`))
      .map((line) => line.slice(name.length + 1).trim());
  const [status, subject, timeStamped, product, fileVersion] = SINGLE_FACTS.map((name) => {
    const [value, ...more] = valuesOf(name);
    if (value !== undefined && more.length === 0) return value;
    const count = value === undefined ? 0 : more.length + 1;
    throw new Error(`Windows PowerShell gave ${count} lines for ${name}, not one`);
  }) as [string, string, string, string, string];
  return {
    status,
    subject,
    usages: valuesOf('usage'),
    timeStamped: timeStamped === 'True',
    product,
    fileVersion,
  };
}

/** The first rule broken, or null. */
export function installerRefusal(facts: SignedFacts, release: UpdateRelease): string | null {
  const refusal = publisherRefusal(facts);
  if (refusal !== null) return refusal;
  if (facts.product !== PRODUCT) {
    return `it installs ${JSON.stringify(facts.product)}, not ${PRODUCT}`;
  }
  // An older installer of the maker's own could be offered as a newer one.
  const version = `${release.version}.${release.build}`;
  return facts.fileVersion === version
    ? null
    : `it is version ${facts.fileVersion}, and update.json says ${version}`;
}

function publisherRefusal(facts: SignedFacts): string | null {
  const { status, subject, usages, timeStamped } = facts;
  const { publisher, publisherCountry, artifactSigningProfile } = SETTINGS;
  if (status !== 'Valid') return `Windows says its signature is ${status || 'nothing it knows'}`;
  const parts = subjectParts(subject);
  const isThePublisher = ['CN', 'O'].every(
    (name) => parts.get(name)?.toLowerCase() === publisher.toLowerCase(),
  );
  if (!isThePublisher) return `it is signed by ${subject}, not ${publisher}`;
  if (parts.get('C') !== publisherCountry) {
    return `it is signed by ${subject}, not in ${publisherCountry}`;
  }
  if (!usages.includes(ARTIFACT_SIGNING_PUBLIC_TRUST)) {
    return "its certificate is not from Microsoft's Artifact Signing";
  }
  if (!usages.includes(artifactSigningProfile)) {
    return "its certificate is not from Kestrine's own Artifact Signing profile";
  }
  return timeStamped ? null : 'its signature has no time stamp';
}

/** A name that comes twice has no value: a rule might read the one, and a person the other. */
function subjectParts(subject: string): Map<string, string | null> {
  const parts = new Map<string, string | null>();
  // A comma inside double quotes separates nothing.
  for (const part of subject.match(/(?:"[^"]*(?:"|$)|[^",])+/g) ?? []) {
    const equals = part.indexOf('=');
    if (equals === -1) continue;
    const name = part.slice(0, equals).trim().toUpperCase();
    parts.set(name, parts.has(name) ? null : unquoted(part.slice(equals + 1).trim()));
  }
  return parts;
}

function unquoted(value: string): string {
  const [, inner] = /^"((?:[^"]|"")*)"$/.exec(value) ?? [];
  return inner === undefined ? value : inner.replaceAll('""', '"');
}
