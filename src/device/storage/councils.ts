/** The councils that someone signed in to on this device, the last one first. */
import { isACouncilName } from '../../../protocol/captureProtocol.ts';
import { preferences } from './textStore.ts';

const LAST_COUNCIL = 'last-council';
const KNOWN_COUNCILS = 'known-councils';
const COUNCILS_KEPT = 20;

/** Empty when there is none. */
export async function readLastCouncil(): Promise<string> {
  return (await preferences().read(LAST_COUNCIL)) ?? '';
}

export async function keepLastCouncil(council: string): Promise<void> {
  await preferences().keep(LAST_COUNCIL, council);
  if (!isACouncilName(council)) return;
  const others = (await readKnownCouncils()).filter((known) => known !== council);
  const known = [council, ...others].slice(0, COUNCILS_KEPT);
  await preferences().keep(KNOWN_COUNCILS, JSON.stringify(known));
}

export async function readKnownCouncils(): Promise<string[]> {
  const known = listIn(await preferences().read(KNOWN_COUNCILS));
  return known.filter(isACouncilName).slice(0, COUNCILS_KEPT);
}

function listIn(text: string | null): unknown[] {
  try {
    const list: unknown = JSON.parse(text ?? '');
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}
