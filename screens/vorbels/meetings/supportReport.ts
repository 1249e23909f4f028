/** A report to the maker's support. */
import { isARecord } from '../../../tools/records.ts';
import { callVorbels } from '../client/callVorbels.ts';
import { numberOrNull } from '../client/values.ts';
import type { VorbelsSession } from '../client/vorbelsSession.ts';

/** What a report can be about, and what support needs to find it. */
export type Reported =
  | { what: 'recording'; meeting: number }
  | { what: 'summary'; meeting: number; summary: string }
  | { what: 'line'; meeting: number; line: { at: number; speaker: string; text: string } }
  | { what: 'person'; person: string };

export async function reportToSupport(
  session: VorbelsSession,
  reported: Reported,
  note: string,
): Promise<{ id: number | null; emailed: boolean }> {
  const path = `/account/report/${encodeURIComponent(session.council)}`;
  const body = { ...reported, note };
  const { report, emailed } = await callVorbels({ method: 'POST', path, session, body });
  const id = isARecord(report) ? numberOrNull(report['id']) : null;
  return { id, emailed: emailed === true };
}
