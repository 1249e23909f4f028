/**
 * Where vorbels and ve-zevoda are. Only the screens know the pair of addresses, and the finishing
 * sends the session token to both. So these rules say which pair may be asked at all and which may
 * have the token, and a file keeps the pair for the finishing process.
 */
import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { FinishWithAddresses } from '../../../protocol/finishProtocol.ts';
import { writeWhole } from '../files/writeWhole.ts';
import { isARecord, recordFromJson } from '../../../tools/records.ts';
import { createTurns } from '../turns.ts';
import { LIVE_UPLOAD_URL, LIVE_VORBELS_URL } from '../../../protocol/settings.ts';

/** The header with which every request to ve-zevoda says which tus protocol it speaks. */
export const TUS_RESUMABLE = 'Tus-Resumable';
export const TUS_VERSION = '1.0.0';

export const FINISHING_ADDRESSES_FILE_NAME = 'finishing-addresses.json';

const inTurn = createTurns();

/** Checks a pair for requests without a token. Gives null, or the reason for the log. */
export function whyTheAddressesMayNotBeAsked(
  given: unknown,
  ownVorbelsAddress: string,
  developmentRun: boolean,
): string | null {
  const { vorbelsAddress, uploadAddress } = isARecord(given) ? given : {};
  const schemes = developmentRun ? ['https://', 'http://'] : ['https://'];
  if (!isAnAddress(vorbelsAddress, schemes) || !isAnAddress(uploadAddress, schemes)) {
    return `both addresses must be ${schemes.join(' or ')}`;
  }
  if (withoutSlashesAtTheEnd(vorbelsAddress) !== withoutSlashesAtTheEnd(ownVorbelsAddress)) {
    return 'the vorbels address is not the one this app talks to';
  }
  if (!developmentRun && !isTheLiveUploadAddress(uploadAddress)) {
    return `an installed app sends recordings to the live ve-zevoda only, ${LIVE_UPLOAD_URL}`;
  }
  return null;
}

/** Checks a pair for requests with the session token. Gives null, or the reason for the log. */
export function whyTheAddressesMayNotBeUsed(
  given: unknown,
  ownVorbelsAddress: string,
  developmentRun: boolean,
): string | null {
  const refusal = whyTheAddressesMayNotBeAsked(given, ownVorbelsAddress, developmentRun);
  if (refusal !== null) return refusal;
  const { uploadAddress } = given as FinishWithAddresses;
  const ofAnotherVorbels = developmentRun && !leadsTo(ownVorbelsAddress, LIVE_VORBELS_URL);
  return ofAnotherVorbels && leadsTo(uploadAddress, LIVE_UPLOAD_URL)
    ? "a run pointed at another vorbels may not send that vorbels' sign-in to the live ve-zevoda"
    : null;
}

/** vorbels' address without slashes at its end, so that a route can be appended. */
export function vorbelsOf({ vorbelsAddress }: FinishWithAddresses): string {
  return withoutSlashesAtTheEnd(vorbelsAddress);
}

/** Where ve-zevoda takes new uploads; every upload's own address begins with it. */
export function filesOf({ uploadAddress }: FinishWithAddresses): string {
  const address = withoutSlashesAtTheEnd(uploadAddress);
  return address.endsWith('/files') ? `${address}/` : `${address}/files/`;
}

export function writeFinishingAddresses(
  runFolder: string,
  { vorbelsAddress, uploadAddress }: FinishWithAddresses,
): Promise<void> {
  return inTurn(async () => {
    await mkdir(runFolder, { recursive: true });
    const text = JSON.stringify({ vorbelsAddress, uploadAddress });
    await writeWhole(join(runFolder, FINISHING_ADDRESSES_FILE_NAME), text);
  });
}

/** Null too for a pair that was kept while the app was aimed at another vorbels. */
export async function readFinishingAddresses(
  runFolder: string,
  ownVorbelsAddress: string,
  developmentRun: boolean,
): Promise<FinishWithAddresses | null> {
  const path = join(runFolder, FINISHING_ADDRESSES_FILE_NAME);
  const kept = recordFromJson(await readFile(path, 'utf8').catch(() => ''));
  if (whyTheAddressesMayNotBeUsed(kept, ownVorbelsAddress, developmentRun) !== null) return null;
  const { vorbelsAddress, uploadAddress } = kept as FinishWithAddresses;
  return { vorbelsAddress, uploadAddress };
}

function isAnAddress(value: unknown, schemes: string[]): value is string {
  return (
    typeof value === 'string' &&
    schemes.some((scheme) => value.startsWith(scheme)) &&
    URL.canParse(value)
  );
}

/** A user name or a password in the address would travel with the token. */
function isTheLiveUploadAddress(address: string): boolean {
  const url = URL.parse(address);
  return leadsTo(address, LIVE_UPLOAD_URL) && url?.username === '' && url.password === '';
}

function leadsTo(address: string, place: string): boolean {
  const origin = URL.parse(address)?.origin;
  return origin !== undefined && origin === URL.parse(place)?.origin;
}

function withoutSlashesAtTheEnd(address: string): string {
  return address.replace(/\/+$/, '');
}
