/**
 * How many people listened live on each day. The archive has one file a year, which anybody may
 * read.
 */
import { isARecord, textIn } from '../../../tools/records.ts';
import { ARCHIVE_ORIGIN } from '../addresses.ts';

export type ViewerDay = { date: string; viewers: number };

export type ViewerYear = {
  year: number;
  /** The earliest first. */
  days: ViewerDay[];
  /** The busiest day, or the first of several. */
  peak: ViewerDay;
  total: number;
  /** Days on which anyone listened. */
  activeDays: number;
  averageOnActiveDays: number;
};

/**
 * "missing" means that there are no figures for the year, and "unreachable" that nobody can tell.
 * The readers below treat the two differently, so they must stay apart.
 */
export type ViewersFile =
  | { kind: 'data'; year: ViewerYear }
  | { kind: 'missing' }
  | { kind: 'unreachable' };

const FIRST_YEAR = 2022;

/** The latest first. */
export function statisticsYears(now: number): number[] {
  const thisYear = new Date(now).getUTCFullYear();
  // Both ends are included: in 2024 the length is 2024 - 2022 + 1 = 3, which gives 2024, 2023 and
  // 2022.
  return Array.from({ length: thisYear - FIRST_YEAR + 1 }, (_, back) => thisYear - back);
}

export async function readLiveViewers(
  council: string,
  now: number,
): Promise<{ years: ViewerYear[]; unreachable: boolean }> {
  // readLiveViewersFile turns its failures into a kind and does not reject, so one bad year can't
  // lose the others. Promise.all keeps the order, so the years stay latest first.
  const files = await Promise.all(
    statisticsYears(now).map((year) => readLiveViewersFile(council, year)),
  );
  const years = files.flatMap((file) => (file.kind === 'data' ? [file.year] : []));
  // One year with data is enough to make this false, even if other years could not be read. Those
  // years are then just absent from the list.
  const unreachable = years.length === 0 && files.some(({ kind }) => kind === 'unreachable');
  return { years, unreachable };
}

/** Null for a year without figures. Fails when the archive can't be reached. */
export async function readLiveViewersYear(
  council: string,
  year: number,
): Promise<ViewerYear | null> {
  const file = await readLiveViewersFile(council, year);
  if (file.kind === 'unreachable') throw new Error('The viewer statistics could not be read');
  return file.kind === 'data' ? file.year : null;
}

async function readLiveViewersFile(council: string, year: number): Promise<ViewersFile> {
  try {
    const response = await fetch(liveViewersAddress(council, year), { cache: 'no-store' });
    // Both statuses are taken to mean that the archive has no file for this year, which is no
    // failure.
    if (response.status === 403 || response.status === 404) return { kind: 'missing' };
    if (!response.ok) return { kind: 'unreachable' };
    // A body that is not JSON throws and ends as "unreachable". JSON without usable rows gives
    // null here and ends as "missing".
    const read = viewerYearFrom(year, viewerRowsFrom(await response.json()));
    return read === null ? { kind: 'missing' } : { kind: 'data', year: read };
  } catch {
    return { kind: 'unreachable' };
  }
}

function liveViewersAddress(council: string, year: number): string {
  const name = encodeURIComponent(council);
  return `${ARCHIVE_ORIGIN}/static/analytics/live/${name}/${name}-live-${year}.json`;
}

export function viewerRowsFrom(given: unknown): ViewerDay[] {
  if (!Array.isArray(given)) return [];
  const rows = given.flatMap((entry: unknown) => {
    // An entry may hold its figures directly or inside `stream_target`; both forms are read alike.
    const row =
      isARecord(entry) && isARecord(entry['stream_target']) ? entry['stream_target'] : entry;
    if (!isARecord(row)) return [];
    const date = textIn(row, 'date') ?? textIn(row, 'timestamp');
    // A row without a date is dropped, but one with an unreadable count stays, with 0 viewers.
    return date === null ? [] : [{ date, viewers: countIn(row['viewers']) }];
  });
  // Dates are compared as text, which gives the order of time for dates written like "2024-03-09".
  // Rows with equal dates keep their order.
  return rows.sort((one, other) => (one.date < other.date ? -1 : Number(one.date > other.date)));
}

function countIn(viewers: unknown): number {
  const count = typeof viewers === 'string' ? Number(viewers) : viewers;
  return typeof count === 'number' && Number.isFinite(count) && count > 0 ? count : 0;
}

/**
 * Expects the days sorted, earliest first, as viewerRowsFrom gives them: a later day must beat the
 * peak, not equal it, to replace it. For 0, 10 and 15 viewers the total is 25, there are 2 active
 * days, and the average is 12.5, rounded to 13.
 */
export function viewerYearFrom(year: number, days: ViewerDay[]): ViewerYear | null {
  const [first] = days;
  if (first === undefined) return null;
  const total = days.reduce((sum, { viewers }) => sum + viewers, 0);
  const activeDays = days.filter(({ viewers }) => viewers > 0).length;
  return {
    year,
    days,
    peak: days.reduce((peak, day) => (day.viewers > peak.viewers ? day : peak), first),
    total,
    activeDays,
    averageOnActiveDays: activeDays === 0 ? 0 : Math.round(total / activeDays),
  };
}
