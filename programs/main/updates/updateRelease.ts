/**
 * Reads update.json, with which a release tool says which build is the newest. Nothing here needs
 * the rest of the application, so that the tool can check its file by the same rules.
 */
import { isARecord } from '../../../tools/records.ts';

export type UpdateRelease = {
  readonly version: string;
  /** Counts up with every release, also of the same version. */
  readonly build: number;
  readonly url: string;
  readonly sha256: string;
  /** In bytes. */
  readonly size: number;
};
/** How the name of the installer or the archive ends. */
export type UpdateEnding = '.exe' | '.zip';

const A_VERSION = /^[0-9]+\.[0-9]+\.[0-9]+$/;
const A_SHA256 = /^[0-9a-f]{64}$/;
const HOSTS_ON_THIS_COMPUTER = ['127.0.0.1', 'localhost'];

/** Over http, anybody on the way could change the answer: only this computer may be asked so. */
export function feedAddressAllowed(address: string): boolean {
  const url = URL.parse(address);
  if (url?.protocol === 'https:') return true;
  return url?.protocol === 'http:' && HOSTS_ON_THIS_COMPUTER.includes(url.hostname);
}

export function isABuild(value: unknown): value is number {
  return Number.isInteger(value) && Number(value) >= 1;
}

/** Gives the release, or a sentence that names the first rule broken. */
export function readUpdateRelease(
  given: unknown,
  feed: string,
  ending: UpdateEnding,
): UpdateRelease | string {
  if (!isARecord(given)) return 'update.json is not an object';
  const { version, build, sha256, size, url } = given;
  if (typeof version !== 'string' || !A_VERSION.test(version)) {
    return "update.json's version is not like 1.0.0";
  }
  if (!isABuild(build)) return "update.json's build is not a whole number above 0";
  if (typeof sha256 !== 'string' || !A_SHA256.test(sha256)) {
    return "update.json's sha256 is not 64 lower-case hex digits";
  }
  if (!isABuild(size)) return "update.json's size is not a whole number of bytes";
  if (typeof url !== 'string') return 'update.json has no url';
  const resolved = URL.parse(url, feed);
  if (!resolved) return "update.json's url is not an address";
  if (resolved.origin !== new URL(feed).origin) {
    return `update.json's url is not on the feed's own host: ${resolved.origin}`;
  }
  if (!resolved.pathname.endsWith(ending)) return `update.json's url is not a ${ending}`;
  return { version, build, url: resolved.href, sha256, size };
}
