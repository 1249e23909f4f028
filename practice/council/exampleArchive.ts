/** What the example council has besides its people and meetings: recordings, transcripts, figures. */
import {
  PICTURE_SECONDS,
  type RecordedFiles,
  SOUND_ONLY_SECONDS,
} from '../archive/recordedFiles.ts';
import { SUMMARY, linesSaid } from '../transcription/spokenLines.ts';
import { COUNCIL, FORUM } from './example.ts';
import { type ArchivedFile, type Council, type Store, councilIn } from './store.ts';

const DAY = 86_400_000;

/** Name, party and ward. */
const COUNCILLORS = [
  ['Amara Osei', 'Labour', 'Harbour'],
  ['Daniel Whitlock', 'Conservative', 'Ferncombe North'],
  ['Farah Siddiqui', 'Liberal Democrat', 'Castle'],
  ['George Abernethy', 'Conservative', 'Upper Marsh'],
  ['Helen Carrow', 'Green', 'Mill Lane'],
  ['Idris Bevan', 'Labour', 'Ferncombe South'],
  ['Joan Pettifer', 'Independent', 'Eastgate'],
  ['Kwame Boateng', 'Liberal Democrat', 'Quayside'],
  ['Lucy Tranter', 'Labour', 'Harbour'],
] as const;
const ADDED_BY_THE_COUNCIL = [
  ['Owen Marsh', 'Head of Democratic Services'],
  ['Ruth Calloway', 'Monitoring Officer'],
] as const;
/**
 * Compared with the names in COUNCILLORS letter by letter, so a new spelling there has to be made
 * here too.
 */
const WITHOUT_A_PHOTO = 'Lucy Tranter';

const KEY_TERMS = [
  'Abernethy',
  'Carrow',
  'Corn Exchange',
  'Harbour Reach',
  'Mill Lane',
  'Osei',
  'Pettifer',
  'Quayside',
  'Siddiqui',
  'Town Deal',
  'Tranter',
  'Upper Marsh',
];
/**
 * Has to be one of KEY_TERMS, or every term is switched on.
 */
const SWITCHED_OFF = 'Town Deal';

/** A council keeps the transcripts of this many of its latest meetings. */
const TRANSCRIBED_MEETINGS = 27;

/**
 * Needs the store that `exampleStore` made, as the recordings and viewers are worked out from its
 * meetings; in an empty store `councilIn` would make a council without any. Call it once for a
 * store, because the roster and key terms are appended and would be doubled.
 */
export function fillTheArchive(store: Store, files: RecordedFiles, now: number): void {
  const council = councilIn(store, COUNCIL);
  const addedAt = new Date(now).toISOString();
  addTheRecordings(store, council, files);
  addTheRoster(store, council);
  council.keyTerms.push(...KEY_TERMS.map((term) => ({ term, enabled: term !== SWITCHED_OFF })));
  addTheViewers(store, council, now);
  store.files.set(`/static-assets/logos/${COUNCIL}.png`, { ...drawing(LOGO), addedAt });
  council.youTube = {
    title: council.title,
    mustConnectAgain: false,
    connectedAtMs: now - 50 * DAY,
    connectedBy: 'Priya Nair',
  };
  // Changes the figures in place and leaves `since` and `broadcastsWithoutLength` as they were.
  // The seconds come to 65.2 hours.
  Object.assign(council.figures, {
    meetingsBroadcast: 38,
    broadcasts: 41,
    secondsBroadcast: 234_720,
  });
}

/**
 * Every published meeting has a recording, and so has the forum, of which only sound was recorded.
 */
function addTheRecordings(store: Store, council: Council, files: RecordedFiles): void {
  // The map gives the meetings in the order in which they were added: the forum before the earlier
  // ones, and those from the latest back. The limit on transcripts below relies on that order.
  for (const [id, { date, published, transcription }] of council.meetings) {
    if (!published && id !== FORUM) continue;
    // The recording keeps the bare file name, while the archive's key has the council's folder
    // before it: `/ferncombe/ferncombe_48213.mp4`.
    const path = `${COUNCIL}_${id}.mp4`;
    const recordedAtMs = Date.parse(date);
    const addedAt = date;
    // All the recordings share two files on the disk, one with a picture and one with sound only.
    const file = id === FORUM ? files.soundOnly : files.withPicture;
    store.files.set(`/${COUNCIL}/${path}`, { type: 'video/mp4', path: file, addedAt });
    council.recordings.set(id, { path, recordedAtMs });
    // Stands after the recording is set, so a meeting beyond the limit can still be played but has
    // no transcript. The forum takes the first of the 27 places and the 26 latest published
    // meetings take the rest.
    if (!transcription || council.transcripts.size >= TRANSCRIBED_MEETINGS) continue;
    const seconds = id === FORUM ? SOUND_ONLY_SECONDS : PICTURE_SECONDS;
    // The transcript lasts exactly as long as the file that is played. Speaker 1 is left without a
    // name, and only lines with a `seq` below 2 count as corrected.
    council.transcripts.set(id, {
      startedAt: date,
      endedAt: new Date(recordedAtMs + seconds * 1000).toISOString(),
      speakerNames: { 0: 'Amara Osei', 2: 'Daniel Whitlock' },
      lines: linesSaid(0, seconds).map((line) => ({ ...line, corrected: line.seq < 2 })),
      visible: true,
      summary: { text: SUMMARY, version: 0, held: false },
      job: null,
    });
  }
  // Only the forum gets a waveform file, made from the same sound that its recording plays.
  const peaks = { type: 'application/octet-stream', path: files.soundOnlyPeaks };
  store.files.set(`/${COUNCIL}/${COUNCIL}_${FORUM}.peaks`, peaks);
}

function addTheRoster(store: Store, { roster }: Council): void {
  for (const [at, [name, party, ward]] of COUNCILLORS.entries()) {
    const photo = `/static-assets/roster/${COUNCIL}/${at + 1}.jpg`;
    // The file and the `photo` field below depend on the same test, so the roster never points at
    // a picture that isn't there.
    if (name !== WITHOUT_A_PHOTO) store.files.set(photo, portrait(at));
    roster.push({
      id: String(at + 1),
      name,
      role: 'Councillor',
      party,
      ward,
      photo: name === WITHOUT_A_PHOTO ? null : photo,
      source: 'moderngov',
    });
  }
  for (const [at, [name, role]] of ADDED_BY_THE_COUNCIL.entries()) {
    const blank = { party: null, ward: null, photo: null, source: 'added' } as const;
    // The prefix keeps these ids apart from the plain numbers of the councillors, as both lists
    // count from 1.
    roster.push({ ...blank, id: `added-${at + 1}`, name, role });
  }
}

/**
 * Adds a file for each year with the days on which meetings were published, and last year's
 * reports.
 */
function addTheViewers(store: Store, { meetings }: Council, now: number): void {
  const years = new Map<number, { stream_target: { date: string; viewers: number } }[]>();
  for (const [id, { date, published }] of meetings) {
    if (!published) continue;
    // The date holds the town's clock written as UTC, so the UTC year is the one that its text
    // shows. The local year could differ for a meeting near New Year.
    const year = new Date(date).getUTCFullYear();
    const rows = years.get(year) ?? [];
    // Some meetings have many more viewers than others.
    const viewers = 40 + ((id * 37) % 197);
    // The viewers follow from the id alone and lie between 40 and 236, so a meeting has the same
    // number on every run: 48212 gives 40 + 9 = 49, and 48211 gives 40 + 169 = 209.
    rows.push({ stream_target: { date: date.slice(0, 10), viewers } });
    years.set(year, rows);
  }
  // A year without a published meeting gets no file, so early in January there may be none for the
  // new year.
  for (const [year, rows] of years) {
    const path = `/static/analytics/live/${COUNCIL}/${COUNCIL}-live-${year}.json`;
    store.files.set(path, { type: 'application/json', body: JSON.stringify(rows) });
  }
  const lastYear = `/static/analytics/ondemand/${COUNCIL}/${new Date(now).getUTCFullYear() - 1}`;
  const report = '<!doctype html><html lang="en"><title>Report</title><h1>A practice report</h1>';
  store.files.set(`${lastYear}/report_interactive.html`, { type: 'text/html', body: report });
  store.files.set(`${lastYear}/report.pdf`, { type: 'application/pdf', body: EMPTY_PDF });
}

/**
 * One blank page of 595 by 842 points, which is A4.
 */
const EMPTY_PDF = `%PDF-1.1
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]>>endobj
trailer<</Root 1 0 R>>`;

const LOGO = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 240 96">
<path d="M12 12h60v42q0 18-30 30-30-12-30-30z" fill="#1c6fab"/>
<path d="M12 48q15-12 30 0t30 0v8q-15 12-30 0t-30 0z" fill="#fff"/>
<g font-family="sans-serif" fill="#14232e"><text x="87" y="48" font-size="26" font-weight="700">Ferncombe</text>
<text x="87" y="76" font-size="20">Borough Council</text></g></svg>`;

/**
 * Five coats and four skins have no common factor, so a pair comes back only after 20 portraits
 * and no two councillors look the same.
 */
const COATS = ['#7a4300', '#155685', '#0f6b45', '#46596a', '#a61222'];
const SKINS = ['#8d5a3b', '#f0c7a4', '#c98f65', '#e8b48c'];

/**
 * Wraps round each list by itself: the sixth councillor, `at` 5, gets the first coat again but the
 * second skin.
 */
function portrait(at: number): ArchivedFile {
  const [coat, skin] = [COATS[at % COATS.length], SKINS[at % SKINS.length]];
  return drawing(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96">
<path fill="#d3dde6" d="M0 0h96v96H0z"/><path fill="${coat}" d="M12 96q4-34 36-34t36 34z"/>
<circle cx="48" cy="38" r="20" fill="${skin}"/></svg>`);
}

/** Browsers go by the type that is served, whatever a picture's name ends in. */
function drawing(body: string): ArchivedFile {
  return { type: 'image/svg+xml', body };
}
