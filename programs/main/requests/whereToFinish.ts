/** Keeps where recordings are finished, which only the screens know, for the finishing process. */
import type { FinishWithAddresses } from '../../../protocol/finishProtocol.ts';
import type { PlainAnswer } from '../../../protocol/bridge.ts';
import { messageOf } from '../../shared/errors.ts';
import {
  whyTheAddressesMayNotBeUsed,
  writeFinishingAddresses,
} from '../../shared/servers/finishingAddresses.ts';
import type { FinishingWatch } from '../children/finishingWatch.ts';

export type WhereToFinishParts = {
  readonly finishing: Pick<FinishingWatch, 'run'>;
  readonly runFolder: string;
  /** The address of the vorbels that the main process itself talks to. */
  readonly vorbelsAddress: string;
  readonly developmentRun: boolean;
  readonly log: (line: string) => void;
};

export const MESSAGE_ADDRESSES_REFUSED =
  'The app did not say where to finish recordings: it needs the https addresses of vorbels and of the upload service.';
const MESSAGE_ADDRESSES_NOT_KEPT = 'Where to finish recordings could not be kept: ';

export async function keepWhereToFinish(
  given: unknown,
  { finishing, runFolder, vorbelsAddress, developmentRun, log }: WhereToFinishParts,
): Promise<PlainAnswer> {
  const why = whyTheAddressesMayNotBeUsed(given, vorbelsAddress, developmentRun);
  if (why !== null) {
    log(`where to finish recordings is refused: ${why}`);
    return { ok: false, message: MESSAGE_ADDRESSES_REFUSED };
  }
  try {
    await writeFinishingAddresses(runFolder, given as FinishWithAddresses);
  } catch (error) {
    return { ok: false, message: MESSAGE_ADDRESSES_NOT_KEPT + messageOf(error) };
  }
  finishing.run('finishWith');
  return { ok: true };
}
