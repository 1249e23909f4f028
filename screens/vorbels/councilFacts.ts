/**
 * What vorbels knows of a council itself: its web pages, its committee system, and whether it may
 * use transcription.
 */
import { isARecord, textIn } from '../../tools/records.ts';
import { safeWebAddress } from './addresses.ts';
import { type VorbelsAnswer, callVorbels } from './client/callVorbels.ts';
import { onOffOrNull } from './client/values.ts';
import { SOMETHING_UNEXPECTED_TEXT, VorbelsError } from './client/vorbelsError.ts';
import type { VorbelsSession } from './client/vorbelsSession.ts';

/** Addresses that are safe to open, or null. */
export type CouncilLinks = {
  website: string | null;
  meetings: string | null;
  publicPage: string | null;
};

/**
 * Either field is null when vorbels sends a value that is not recognised here.
 */
export type CouncilFeatures = {
  committeeSystem: 'ModernGov' | 'CMIS' | null;
  transcriptionOffered: boolean | null;
};

/**
 * The keys are typed as unknown so that the raw field can be looked up without checking its type
 * first.
 */
const COMMITTEE_SYSTEMS = new Map<unknown, CouncilFeatures['committeeSystem']>([
  ['mgov', 'ModernGov'],
  ['cmis', 'CMIS'],
]);

/**
 * The address lands in one of three groups: in double quotes, in single quotes, or without quotes,
 * where it ends at a space, a quote or ">".
 */
const FIRST_LINK = /<a\s[^>]*?href\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))/i;

export async function readCouncilLinks(session: VorbelsSession): Promise<CouncilLinks> {
  const account = await readTheAccount(session);
  // The website field alone goes through linkIn, since it may hold HTML. All three then pass
  // through safeWebAddress, which every address must do before it gets into CouncilLinks.
  return {
    website: safeWebAddress(linkIn(textIn(account, 'link') ?? '')),
    meetings: safeWebAddress(account['provider_url']),
    publicPage: safeWebAddress(account['shorturl']),
  };
}

/** The links that the council has, with their names. */
export function councilLinks(links: CouncilLinks): { name: string; address: string }[] {
  const named = [
    { name: 'Council website', address: links.website },
    { name: 'Agendas and minutes', address: links.meetings },
    { name: 'Public page for listeners', address: links.publicPage },
  ];
  return named.flatMap(({ name, address }) => (address === null ? [] : [{ name, address }]));
}

export async function readCouncilFeatures(session: VorbelsSession): Promise<CouncilFeatures> {
  const account = await readTheAccount(session);
  return {
    committeeSystem: COMMITTEE_SYSTEMS.get(account['provider']) ?? null,
    transcriptionOffered: onOffOrNull(account['transcriptionenabled']),
  };
}

/** Null when vorbels did not answer. */
export async function isKnownCouncil(council: string): Promise<boolean | null> {
  try {
    await askForTheAccount(council);
    return true;
  } catch (error) {
    // A 404 with exactly this message is what counts as proof that the council is unknown. Any
    // other failure, such as a 500, a lost connection or a 404 with other words, proves nothing
    // and gives null.
    const isUnknown =
      error instanceof VorbelsError &&
      error.status === 404 &&
      error.answer?.['message'] === 'Account Not Found';
    return isUnknown ? false : null;
  }
}

async function readTheAccount(session: VorbelsSession): Promise<VorbelsAnswer> {
  const answer = await askForTheAccount(session.council);
  const { account } = answer;
  // callVorbels has checked just that `success` is 1, so the account itself can still be missing.
  // The error carries the answer, which makes its kind "refused" and not "emptyAnswer".
  if (!isARecord(account)) throw new VorbelsError(200, SOMETHING_UNEXPECTED_TEXT, answer);
  return account;
}

async function askForTheAccount(council: string): Promise<VorbelsAnswer> {
  // No session is passed, so the request goes out without a token and isKnownCouncil can ask
  // before anybody has signed in.
  return callVorbels({ method: 'GET', path: `/info/account/${encodeURIComponent(council)}` });
}

/** Some councils entered HTML with their link in it, and not just the address. */
function linkIn(text: string): string {
  const found = FIRST_LINK.exec(text);
  if (!found) return text;
  // Just one group is filled, and `??` keeps an empty href as an empty text. An address in HTML
  // has its "&" escaped, so "?a=1&amp;b=2" must become "?a=1&b=2".
  return (found[1] ?? found[2] ?? found[3] ?? '').replaceAll('&amp;', '&');
}
