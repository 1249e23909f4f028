/** What this device remembers of councils, in lists with the latest first. */
import { isACouncilName } from '../../../protocol/captureProtocol.ts';
import { preferences } from './textStore.ts';

const LAST_COUNCIL = 'last-council';
const KNOWN_COUNCILS = 'known-councils';
const WITHOUT_YOUTUBE = 'councils-without-youtube';
const COUNCILS_KEPT = 20;

/** The council that was last signed in to here, or an empty text. */
export async function readLastCouncil(): Promise<string> {
  return (await preferences().read(LAST_COUNCIL)) ?? '';
}

export async function keepLastCouncil(council: string): Promise<void> {
  await preferences().keep(LAST_COUNCIL, council);
  if (isACouncilName(council)) await putFirst(KNOWN_COUNCILS, council);
}

export function readKnownCouncils(): Promise<string[]> {
  return readCouncils(KNOWN_COUNCILS);
}

/**
 * Whether the council had no YouTube channel when vorbels was last asked. The screens then keep no
 * room for what YouTube would need.
 */
export async function councilHasNoYouTube(council: string): Promise<boolean> {
  return (await readCouncils(WITHOUT_YOUTUBE)).includes(council);
}

export async function keepCouncilHasNoYouTube(council: string, hasNone: boolean): Promise<void> {
  if (!isACouncilName(council) || (await councilHasNoYouTube(council)) === hasNone) return;
  if (hasNone) await putFirst(WITHOUT_YOUTUBE, council);
  else await keepCouncils(WITHOUT_YOUTUBE, await othersThan(WITHOUT_YOUTUBE, council));
}

async function putFirst(list: string, council: string): Promise<void> {
  await keepCouncils(list, [council, ...(await othersThan(list, council))]);
}

async function othersThan(list: string, council: string): Promise<string[]> {
  return (await readCouncils(list)).filter((kept) => kept !== council);
}

async function readCouncils(list: string): Promise<string[]> {
  const kept = listIn(await preferences().read(list));
  return kept.filter(isACouncilName).slice(0, COUNCILS_KEPT);
}

async function keepCouncils(list: string, councils: readonly string[]): Promise<void> {
  await preferences().keep(list, JSON.stringify(councils.slice(0, COUNCILS_KEPT)));
}

function listIn(text: string | null): unknown[] {
  try {
    const list: unknown = JSON.parse(text ?? '');
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}
