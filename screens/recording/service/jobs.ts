/**
 * Follows vorbels's slow work until it ends: an edit, the search for pauses, the key frames, a
 * waveform. `wait` never settles once nobody needs the result any more.
 */
import type { fetchPeaks, Waveform } from '../../vorbels/meetings/peaks.ts';
import { isSessionLost, VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import type { Stretch } from '../keptPieces.ts';
import type { EditingService } from './editingService.ts';
import type { EditRecord, JobState, PauseSearch } from './records.ts';
import { retryWhileTheServerIsInTrouble } from './retrying.ts';

export type Wait = (milliseconds: number) => Promise<void>;

const ASKED_EVERY_MILLISECONDS = 2000;
const WAVEFORM_ASKED_EVERY_MILLISECONDS = 10_000;
const WAVEFORM_ASKS_AT_MOST = 90;
/** vorbels may say that the file is made before the archive has it. */
const WAVEFORM_READS_ONCE_MADE = 6;

const MESSAGE_PAUSES_NOT_LOOKED_FOR = 'Ondraval could not look for the pauses. Try again.';
const MESSAGE_KEY_FRAMES_NOT_FOUND =
  'Ondraval could not find where the picture can be cut. Try again.';

function hasEnded({ state }: { state: JobState }): boolean {
  return state === 'done' || state === 'failed';
}

/**
 * Follows an edit until it ends. A lost session is reported once, as it may be mended while the
 * edit goes on; a second one fails.
 */
export async function followTheEdit(
  read: () => Promise<EditRecord>,
  wait: Wait,
  checkSession: () => void,
): Promise<EditRecord> {
  let sessionWasChecked = false;
  for (;;) {
    await wait(ASKED_EVERY_MILLISECONDS);
    try {
      const edit = await patiently(read, wait);
      if (hasEnded(edit)) return edit;
    } catch (failure) {
      if (sessionWasChecked || !isSessionLost(failure)) throw failure;
      sessionWasChecked = true;
      checkSession();
    }
  }
}

export async function lookForPauses(service: EditingService, wait: Wait): Promise<Stretch[]> {
  const readTheEdit = (editId: number) => patiently(() => service.readTheEdit(editId), wait);
  let search: PauseSearch & { failure?: string | null } = await patiently(
    () => service.findThePauses(),
    wait,
  );
  const { editId } = search;
  while (!hasEnded(search)) {
    if (editId === null) throw new VorbelsError(200, MESSAGE_PAUSES_NOT_LOOKED_FOR);
    await wait(ASKED_EVERY_MILLISECONDS);
    search = { ...(await readTheEdit(editId)), editId };
  }
  if (search.state === 'done' && search.pausesMs !== null) return search.pausesMs;
  let failure = search.state === 'failed' ? search.failure : null;
  if (search.state === 'failed' && !failure && editId !== null) {
    failure = (await readTheEdit(editId)).failure;
  }
  throw new VorbelsError(200, failure ?? MESSAGE_PAUSES_NOT_LOOKED_FOR);
}

/** The places where the picture can be cut. Empty when vorbels knows none. */
export async function findTheKeyFrames(service: EditingService, wait: Wait): Promise<number[]> {
  for (;;) {
    const { state, keyframesMs } = await patiently(() => service.askForTheKeyFrames(), wait);
    if (state === 'done') return keyframesMs ?? [];
    if (state === 'failed') throw new VorbelsError(200, MESSAGE_KEY_FRAMES_NOT_FOUND);
    await wait(ASKED_EVERY_MILLISECONDS);
  }
}

export type WaveformParts = {
  fetchPeaks: typeof fetchPeaks;
  askForTheWaveform(assetId: number): Promise<JobState>;
  wait: Wait;
};

/** Null when there is no waveform to be had: a recording plays without one too. */
export async function loadTheWaveform(
  { fetchPeaks, askForTheWaveform, wait }: WaveformParts,
  council: string,
  { assetId, file }: { assetId: number; file: string },
): Promise<Waveform | null> {
  let read = await fetchPeaks(council, file, false);
  let readsOnceMade = 0;
  for (let asks = 0; read.missing && asks < WAVEFORM_ASKS_AT_MOST; asks += 1) {
    if (asks > 0) await wait(WAVEFORM_ASKED_EVERY_MILLISECONDS);
    const state = await askForTheWaveform(assetId).catch(stateOfAFailure);
    if (state === 'failed') return null;
    if (state !== 'done') continue;
    read = await fetchPeaks(council, file, true);
    readsOnceMade += 1;
    if (readsOnceMade === WAVEFORM_READS_ONCE_MADE) break;
  }
  return read.waveform;
}

/** After a refusal, asking again is of no use. After any other failure, it may be. */
function stateOfAFailure(failure: unknown): JobState {
  const status = failure instanceof VorbelsError ? (failure.status ?? 0) : 0;
  return status >= 400 && status < 500 ? 'failed' : 'waiting';
}

function patiently<Result>(request: () => Promise<Result>, wait: Wait): Promise<Result> {
  return retryWhileTheServerIsInTrouble(request, () => wait(ASKED_EVERY_MILLISECONDS));
}
