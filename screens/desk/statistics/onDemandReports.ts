/**
 * The yearly reports on how often past recordings were played. Each is a page and a PDF in the
 * archive.
 */
import { ARCHIVE_ORIGIN } from '../../vorbels/addresses.ts';
import { statisticsYears } from '../../vorbels/figures/liveViewers.ts';

export type ReportAddresses = { year: number; interactiveUrl: string; pdfUrl: string };

const REPORT_PROBE_TIMEOUT_MILLISECONDS = 8000;

/** The latest year comes first. A year that could not be checked is listed too. */
export async function onDemandReportsThere(
  council: string,
  now: number,
): Promise<ReportAddresses[]> {
  const reports = statisticsYears(now).map((year) => reportAddresses(council, year));
  const probes = await Promise.all(reports.map(probeTheReport));
  return reports.filter((_, index) => probes[index] !== 'none');
}

function reportAddresses(council: string, year: number): ReportAddresses {
  const folder = `${ARCHIVE_ORIGIN}/static/analytics/ondemand/${encodeURIComponent(council)}/${year}`;
  return {
    year,
    interactiveUrl: `${folder}/report_interactive.html`,
    pdfUrl: `${folder}/report.pdf`,
  };
}

/** Checks whether the report is there. Only the answer's status is read, and not the file. */
async function probeTheReport({ pdfUrl }: ReportAddresses): Promise<'there' | 'none' | 'unknown'> {
  const cut = new AbortController();
  const timer = setTimeout(() => cut.abort(), REPORT_PROBE_TIMEOUT_MILLISECONDS);
  try {
    const { ok, status } = await fetch(pdfUrl, { cache: 'no-store', signal: cut.signal });
    if (ok) return 'there';
    return status === 403 || status === 404 ? 'none' : 'unknown';
  } catch {
    return 'unknown';
  } finally {
    clearTimeout(timer);
    cut.abort();
  }
}
