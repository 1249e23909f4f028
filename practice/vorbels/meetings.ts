/** A council's meetings and their agendas. */
import { isARecord, textIn } from '../../tools/records.ts';
import {
  type AgendaItem,
  type Council,
  type Meeting,
  type Store,
  nextId,
} from '../council/store.ts';
import type { Answer, Answerer } from '../http/scriptedServer.ts';
import { type Asker, type Routes, bodyOf, forAPerson, refusal, success } from './answers.ts';

/**
 * In milliseconds, as Date.parse and Date.now count.
 */
const DAY = 86_400_000;
/** A meeting can be broadcast this long before and after its day. */
const WINDOW_DAYS = 14;

const NO_SUCH_MEETING = refusal(200, 'Event Not Found');

/**
 * Meetings are kept in each council's map under their id, and a meeting does not hold its own id.
 * Reading routes take the id from the path, while orders take it from eventid in the body and go
 * through aboutAMeeting. Yes and no go out as 1 and 0.
 */
export function meetingsRoutes(store: Store): Routes {
  /** An order about a meeting that its body names. */
  const aboutAMeeting = (
    carryOut: (meeting: Meeting, body: Record<string, unknown>, asker: Asker) => Answer,
  ): Answerer =>
    forAPerson(store, (asker, asked) => {
      const body = bodyOf(asked);
      // A missing eventid becomes NaN, which finds no meeting and ends in the refusal. An id sent
      // as text is found too, since Number converts it.
      const meeting = asker.council.meetings.get(Number(body['eventid']));
      return meeting ? carryOut(meeting, body, asker) : NO_SUCH_MEETING;
    });

  return {
    'GET /info/stats/meetings': () => success(),

    'GET /info/event/window/:council': (_asked, { council = '' }) => {
      // An unknown council gets an empty list and not a refusal.
      const { meetings = new Map<number, Meeting>() } = store.councils.get(council) ?? {};
      // The difference counts in both directions: a meeting 10 days ago or 10 days ahead is in,
      // one 15 days away is out. An empty date, which a new meeting may have, parses to NaN, and
      // the comparison is then false, so that meeting is left out.
      const inTheWindow = [...meetings].filter(
        ([, { date }]) => Math.abs(Date.parse(date) - Date.now()) < WINDOW_DAYS * DAY,
      );
      const event = inTheWindow.map(([id, { title, venue, date, transcription }]) => ({
        id,
        title,
        venue,
        date,
        transcriptionenabled: transcription ? 1 : 0,
      }));
      return success({ event });
    },

    'GET /info/event/all/:council': forAPerson(store, ({ council }) =>
      success({ event: [...council.meetings].map((meeting) => listed(council, ...meeting)) }),
    ),

    'GET /info/event/details/:council/:meeting': ({ token }, named) => {
      const name = named['council'] ?? '';
      const id = Number(named['meeting']);
      const council = store.councils.get(name);
      // A meeting that is not published shows its recording only to its own council.
      const isShown =
        store.signedIn.get(token ?? '')?.council === name || council?.meetings.get(id)?.published;
      // For a caller who is not signed in to this council, a meeting that does not exist gets the
      // same answer as one that is not published.
      if (!isShown) return success({ event: { withheld: 1 } });
      const recording = council?.recordings.get(id);
      const shown = recording && {
        assetid: 1,
        path: recording.path,
        recordedatms: recording.recordedAtMs,
      };
      // An assetid of null means that there is no recording; 1 means that there is one.
      return success({ event: shown ?? { assetid: null } });
    },

    'POST /event/create': forAPerson(store, ({ council }, asked) => {
      const id = nextId(store);
      const meeting: Meeting = {
        title: '',
        venue: null,
        date: '',
        published: false,
        transcription: false,
        source: 'hand',
        agenda: [],
      };
      // The meeting is stored blank and then filled in place by write. A body without an event
      // record therefore still creates a meeting, with an empty title and date.
      council.meetings.set(id, meeting);
      write(store, meeting, bodyOf(asked)['event']);
      return success({ id });
    }),
    'POST /event/update': aboutAMeeting((meeting, { event }) => {
      write(store, meeting, event);
      return success();
    }),
    'POST /event/delete': aboutAMeeting((_meeting, { eventid }, { council }) => {
      const id = Number(eventid);
      // Deleting the meeting would leave its recording in the council's map with no meeting to
      // belong to.
      if (council.recordings.has(id)) return refusal(200, 'Event Not Deleted');
      council.meetings.delete(id);
      return success();
    }),
    'POST /event/publish': aboutAMeeting((meeting) => {
      meeting.published = true;
      return success();
    }),
    'POST /event/unpublish': aboutAMeeting((meeting) => {
      meeting.published = false;
      return success();
    }),
    'POST /event/transcription': aboutAMeeting((meeting, { enabled }) => {
      // Only the number 1 switches transcription on. Anything else, true and the text 1 included,
      // switches it off.
      meeting.transcription = enabled === 1;
      return success({ transcriptionenabled: meeting.transcription ? 1 : 0 });
    }),

    'GET /info/chapters/:council/:meeting': (_asked, named) => {
      const council = store.councils.get(named['council'] ?? '');
      const { agenda = [] } = council?.meetings.get(Number(named['meeting'])) ?? {};
      // chapindex is the place in the agenda, counted from 0, and shifts when the agenda is
      // replaced. Tagging goes by id.
      const chapters = agenda.map(({ id, number, title, offset, updatedAt }, chapindex) => ({
        id,
        number,
        chapter: title,
        offset,
        chapindex,
        updatedAt,
      }));
      return success({ chapters });
    },
    'POST /chapter/tag': aboutAMeeting(({ agenda }, { chapterid, offset }, { council }) => {
      const item = agenda.find(({ id }) => id === chapterid);
      if (!item) return refusal(200, 'Chapter Not Found');
      // A number that was sent is taken as the offset in seconds. Without one the item is tagged
      // at this moment of the broadcast.
      item.offset = typeof offset === 'number' ? offset : secondsIntoTheBroadcast(council);
      // Sending -1 takes the tag off again, which is stored as null and not as a negative time.
      if (offset === -1) item.offset = null;
      item.updatedAt = new Date().toISOString();
      return success({ message: 'Chapter Tagged' });
    }),

    'GET /info/transcribable/:council/:meeting': forAPerson(store, ({ council }, _asked, named) => {
      const id = Number(named['meeting']);
      const hasOne = council.transcripts.has(id);
      // Takes a recording and no transcript. The reason names only a transcript that is already
      // held, so a meeting without a recording gives 0 with a null reason.
      const transcribable = council.recordings.has(id) && !hasOne ? 1 : 0;
      return success({ transcribable, reason: hasOne ? 'Transcript Held' : null });
    }),
    'POST /data/updateexternaldata': forAPerson(store, ({ council }) =>
      council.committeeSystem
        ? success()
        : refusal(200, 'No external data provider configured for this account'),
    ),
    'POST /account/report/:council': forAPerson(store, ({ council }, asked) => {
      council.reports.push(bodyOf(asked));
      // The id is the length of the list after adding, so a council's first report is 1.
      return success({ report: { id: council.reports.length }, emailed: true });
    }),
  };
}

/**
 * The meeting's id is repeated as mgov_id or cmis_id when it came from that source. A meeting made
 * by hand has null in both.
 */
function listed(council: Council, id: number, meeting: Meeting): Record<string, unknown> {
  const { title, venue, date, published, transcription, source } = meeting;
  const recording = council.recordings.get(id);
  return {
    id,
    title,
    venue,
    date,
    published: published ? 1 : 0,
    path: recording?.path ?? null,
    assetid: recording ? 1 : null,
    transcriptionenabled: transcription ? 1 : 0,
    mgov_id: source === 'mgov' ? id : null,
    cmis_id: source === 'cmis' ? id : null,
  };
}

/** A new agenda takes the place of the old one, and all its items are new. */
function write(store: Store, meeting: Meeting, event: unknown): void {
  // Without an event record nothing changes. With one, title, date and venue are all overwritten,
  // so a field left out is emptied and does not keep its old value. The agenda is the exception:
  // it stays unless an array is sent.
  if (!isARecord(event)) return;
  meeting.title = textIn(event, 'title') ?? '';
  meeting.date = textIn(event, 'date') ?? '';
  meeting.venue = textIn(event, 'venue');
  const { agenda } = event;
  if (!Array.isArray(agenda)) return;
  const items = agenda.filter(isARecord).map((item): AgendaItem => {
    const { offset } = item;
    return {
      id: nextId(store),
      number: null,
      title: textIn(item, 'title') ?? '',
      offset: typeof offset === 'number' ? offset : null,
      updatedAt: new Date().toISOString(),
    };
  });
  // The array is emptied and refilled in place, so whoever holds this agenda sees the new items.
  // An empty array that was sent clears it.
  meeting.agenda.splice(0, Infinity, ...items);
}

/**
 * A broadcast that began 90,400 milliseconds ago gives 90. Without a start the answer is 0.
 */
function secondsIntoTheBroadcast({ startedAtMs }: Council): number {
  return startedAtMs === null ? 0 : Math.round((Date.now() - startedAtMs) / 1000);
}
