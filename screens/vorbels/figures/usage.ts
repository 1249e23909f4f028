/** How much transcription and how much file space the council has used. */
import { isARecord, textIn } from '../../../tools/records.ts';
import { callVorbels } from '../client/callVorbels.ts';
import { recordsIn } from '../client/values.ts';
import type { VorbelsSession } from '../client/vorbelsSession.ts';

export type TranscriptionUsage = {
  totalSeconds: number;
  /**
   * Counts the rows, so two rows for the same event count as two.
   */
  meetings: number;
  rows: { event: string; seconds: number }[];
};

/** The size is in bytes; null stands for what vorbels does not say. */
export type CouncilFile = { name: string; size: number | null; modified: string | null };

export async function readTranscriptionUsage(session: VorbelsSession): Promise<TranscriptionUsage> {
  const path = `/info/transcriptusage/${encodeURIComponent(session.council)}`;
  const { usage } = await callVorbels({ method: 'GET', path, session });
  // A row is kept even if its fields can't be read: the event becomes an empty text, and missing
  // or negative seconds become 0, so that they can't lower the total.
  const rows = recordsIn(usage).map((row) => ({
    event: String(textIn(row, 'event') ?? numberIn(row['event']) ?? ''),
    seconds: Math.max(0, numberIn(row['audioSeconds']) ?? 0),
  }));
  const totalSeconds = rows.reduce((sum, { seconds }) => sum + seconds, 0);
  return { totalSeconds, meetings: rows.length, rows };
}

/** The newest file comes first, and files without a time come last. */
export async function listCouncilFiles(session: VorbelsSession): Promise<CouncilFile[]> {
  const path = `/info/fetchS3Files/${encodeURIComponent(session.council)}`;
  const { data } = await callVorbels({ method: 'GET', path, session });
  // If the answer has no list of contents, this gives an empty list and does not fail.
  return filesFrom(session.council, recordsIn(isARecord(data) ? data['Contents'] : null));
}

/**
 * Takes the council's folder off each key: for the council "abc", "abc/minutes.pdf" becomes
 * "minutes.pdf". The key "abc/" leaves no name and is dropped, as is an entry without a key. A key
 * outside the folder keeps its full path.
 */
export function filesFrom(council: string, contents: Record<string, unknown>[]): CouncilFile[] {
  const folder = `${council}/`;
  const files = contents.flatMap((entry) => {
    const key = textIn(entry, 'Key') ?? '';
    const name = key.startsWith(folder) ? key.slice(folder.length) : key;
    const [size, modified] = [numberIn(entry['Size']), textIn(entry, 'LastModified')];
    return name === '' ? [] : [{ name, size, modified }];
  });
  // The arguments are swapped to put the latest time first. A missing time counts as an empty
  // text, which sorts behind every other in this order.
  return files.sort((one, other) => (other.modified ?? '').localeCompare(one.modified ?? ''));
}

export function totalSize(files: readonly CouncilFile[]): number {
  // A file of unknown size adds 0, so the sum can be less than the space really used.
  return files.reduce((sum, { size }) => sum + (size ?? 0), 0);
}

/** vorbels writes large numbers as text. */
function numberIn(value: unknown): number | null {
  // Number gives 0 for a blank text, which would pass for a real figure. Blank text is therefore
  // left as text and ends as null.
  const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : null;
}
