/** The download of a meeting's recording. */
import { textIn } from '../../../tools/records.ts';
import { type VorbelsAnswer, callVorbels } from '../client/callVorbels.ts';
import { notUnderstood, signedOut } from '../client/refusals.ts';
import { numberOrNull, textOrNull } from '../client/values.ts';
import { VorbelsError } from '../client/vorbelsError.ts';
import type { VorbelsSession } from '../client/vorbelsSession.ts';

/**
 * Check `available` first and then `fileAvailable`: the name, address and expiry exist only when
 * both are true.
 */
export type DownloadRecord =
  | { available: false }
  /** The recording is there, but its file has not reached the archive. */
  | { available: true; fileAvailable: false; assetId: number }
  | ({ available: true; fileAvailable: true } & DownloadableFile);

export type DownloadableFile = {
  assetId: number;
  name: string;
  /** In bytes. */
  size: number | null;
  /** The address works until `expiresAtMs`. */
  address: string;
  expiresAtMs: number;
};

export async function readTheDownload(
  session: VorbelsSession,
  meetingId: number,
): Promise<DownloadRecord> {
  const path = `/editing/download/${encodeURIComponent(session.council)}/${meetingId}`;
  let answer: VorbelsAnswer;
  try {
    answer = await callVorbels({ method: 'GET', path, session });
  } catch (error) {
    // withRefusalsInWords looks for this message just in answers of status 200. Here it counts
    // with any status, and signedOut gives it status 401, so that isSessionLost recognises it.
    const isSignedOut =
      error instanceof VorbelsError && error.answer?.['message'] === 'Account Not Found';
    throw isSignedOut ? signedOut(error.answer) : error;
  }
  const { recordingAvailable, assetId, fileAvailable, expiresAtMs } = answer;
  // The flags are compared with true and false themselves, so a missing flag is an answer not
  // understood and never passes for "no recording". This case comes first because it needs no
  // asset id.
  if (recordingAvailable === false) return { available: false };
  if (recordingAvailable !== true || typeof assetId !== 'number') throw notUnderstood(answer);
  if (fileAvailable === false) return { available: true, fileAvailable, assetId };

  const name = textOrNull(answer['name']);
  const address = textIn(answer, 'address');
  // TypeScript carries these checks over to the return below through `isReady`, which works
  // because the tested values are constants.
  const isReady = fileAvailable === true && name !== null && typeof expiresAtMs === 'number';
  // A missing address fails here too, as does one that is not https.
  if (!isReady || !address?.startsWith('https://')) throw notUnderstood(answer);
  // The size is optional: a missing or negative one becomes null, and the download is still
  // offered.
  const size = numberOrNull(answer['size']);
  return {
    available: true,
    fileAvailable,
    assetId,
    name,
    size: size !== null && size >= 0 ? size : null,
    address,
    expiresAtMs,
  };
}
