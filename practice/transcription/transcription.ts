/** The transcription service: transcripts that follow a broadcast, or are made of its recording. */
import { isARecord, textIn } from '../../tools/records.ts';
import {
  type Council,
  type Store,
  type Transcript,
  type TranscriptLine,
  councilIn,
} from '../council/store.ts';
import {
  type Answer,
  type Answerer,
  type Asked,
  type Route,
  type ScriptedServer,
  type ScriptedServerOptions,
  startScriptedServer,
} from '../http/scriptedServer.ts';
import { withItsPhoto } from '../vorbels/people.ts';
import { SUMMARY, linesSaid } from './spokenLines.ts';

const COUNCIL = '/api/councils/:council';
const MEETING = `${COUNCIL}/meetings/:meeting`;
/** The length taken for a recording that nobody has measured. */
const TRANSCRIBED_SECONDS = 240;

/**
 * Can be made up here because `no` is a function declaration, which is hoisted above the
 * constants.
 */
const NOT_THERE = no(404, 'no transcript');

export async function startTranscription(
  store: Store,
  options: Omit<ScriptedServerOptions, 'routes'> = {},
): Promise<ScriptedServer> {
  return startScriptedServer({ ...options, routes: transcriptionRoutes(store) });
}

function transcriptionRoutes(store: Store): Partial<Record<Route, Answerer>> {
  // Wraps each route in the same checks, in this order: somebody is signed in, the path names
  // their own council, and the transcript of the latest broadcast is brought up to date before the
  // route reads it.
  const forItsPeople =
    (answerer: (council: Council, asked: Asked, named: Named) => Answer): Answerer =>
    (asked, named) => {
      const session = store.signedIn.get(asked.token ?? '');
      if (!session) return no(401, 'not signed in');
      if (session.council !== named['council']) return no(403, 'another council');
      const council = councilIn(store, session.council);
      // No timer adds lines. They are worked out whenever somebody asks, so this has to come
      // before the answerer, or a poll would get what was known at the poll before.
      followTheBroadcast(council);
      return answerer(council, asked, named);
    };
  const ofATranscript = (
    answerer: (transcript: Transcript, body: Record<string, unknown>, named: Named) => Answer,
  ): Answerer =>
    forItsPeople(({ transcripts }, { body }, named) => {
      // The transcripts are keyed by number and the path gives text. A path that is no number
      // becomes NaN and ends as a 404.
      const transcript = transcripts.get(Number(named['meeting']));
      // A body that is not a record counts as an empty one, so the answerers can read fields
      // without looking first.
      return transcript ? answerer(transcript, isARecord(body) ? body : {}, named) : NOT_THERE;
    });
  /** Takes a change only if it was meant for the broadcast that the transcript is of now. */
  const change = (carryOut: Parameters<typeof ofATranscript>[0]): Answerer =>
    ofATranscript((transcript, body, named) =>
      body['run'] === transcript.startedAt
        ? carryOut(transcript, body, named)
        : no(412, 'the meeting was broadcast again'),
    );

  return {
    [`GET ${COUNCIL}/meetings`]: forItsPeople(({ transcripts, meetings }) => {
      const listed = [...transcripts].map(([id, { endedAt, startedAt, lines, summary }]) => ({
        meetingId: String(id),
        title: meetings.get(id)?.title ?? null,
        status: endedAt === null ? 'live' : 'ended',
        startedAt,
        segmentCount: lines.length,
        summaryHeld: summary?.held ?? false,
      }));
      return { body: { meetings: listed } };
    }),
    [`GET ${COUNCIL}/roster`]: forItsPeople(({ roster }) => ({
      body: { members: roster.map((member) => withItsPhoto(store, member)) },
    })),

    [`GET ${MEETING}/transcript`]: ofATranscript(({ startedAt, endedAt, speakerNames, lines }) => {
      // `endedAt` is left out while the meeting is on air, not sent as null.
      const meta = { startedAt, ...(endedAt !== null && { endedAt }) };
      return { body: { canonical: { meta, speakerNames, segments: lines } } };
    }),

    [`GET ${MEETING}/transcribe`]: forItsPeople(({ transcripts }, _asked, { meeting }) => {
      // Does not go through `ofATranscript`, because a meeting without a transcript is answered
      // here with a null job and not with a 404.
      const transcript = transcripts.get(Number(meeting));
      const job = transcript?.job ?? null;
      // The copy is made before the job is changed below. Without it the answer would hold the
      // same object and already say done, and nobody would ever see a job running.
      const told = { body: { job: job && { ...job } } };
      // The job is done by the time that somebody next asks.
      if (transcript && job?.state === 'running') {
        // 240 seconds at 12 a line make 20 lines, the last of them beginning at second 228.
        transcript.lines = linesSaid(0, TRANSCRIBED_SECONDS);
        Object.assign(job, { state: 'done', lines: transcript.lines.length });
      }
      return told;
    }),
    [`PUT ${MEETING}/transcribe`]: forItsPeople(({ transcripts, recordings }, _asked, named) => {
      const id = Number(named['meeting']);
      const recording = recordings.get(id);
      if (!recording) return no(409, 'This meeting has no recording to transcribe.');
      // A recording without a time of its own is dated to the moment of asking.
      const recordedAt = new Date(recording.recordedAtMs ?? Date.now()).toISOString();
      const job = { state: 'running', failure: null, lines: null, heldBack: null } as const;
      const summary = { text: SUMMARY, version: 0, held: false };
      // With `endedAt` set from the beginning the meeting is listed as ended, and
      // `followTheBroadcast` adds nothing to it. The lines stay empty until the job is asked
      // about.
      const transcript = { ...newTranscript(recordedAt), endedAt: recordedAt, summary };
      // Replaces any transcript that the meeting had, with its corrections, speaker names and
      // visibility. The stored job is a copy, since it is changed later and the one in the answer
      // must go on saying running.
      transcripts.set(id, { ...transcript, job: { ...job } });
      return { body: { job } };
    }),

    [`GET ${MEETING}/summary`]: ofATranscript(({ summary }) => {
      // A transcript can be there without a summary, as while the meeting is on air, and gets the
      // same 404 as no transcript.
      if (!summary) return NOT_THERE;
      const { text, version, held } = summary;
      return { body: { canonical: { summary: text, version, held } } };
    }),
    [`PUT ${MEETING}/summary`]: ofATranscript((transcript, body) => {
      // The summary that the service writes is version 0, so the first one saved by hand is 1 and
      // the next 2. Saving also lifts the hold that a redaction put on the old text.
      const version = (transcript.summary?.version ?? 0) + 1;
      transcript.summary = { text: textIn(body, 'summary') ?? '', version, held: false };
      return { body: {} };
    }),

    [`PATCH ${MEETING}/segments/:seq`]: change(({ lines }, body, { seq }) => {
      const line = lines.find((one) => one.seq === Number(seq));
      if (!line) return no(409, 'the line was taken out');
      const text = textIn(body, 'text') ?? '';
      // Changes the stored line in place; its `seq`, start and speaker stay. `linesSaid` makes new
      // objects at each call, so the correction does not reach other transcripts.
      Object.assign(line, { text, corrected: true } satisfies Partial<TranscriptLine>);
      return { body: {} };
    }),
    [`PUT ${MEETING}/segments/:seq/redact`]: change((transcript, _body, { seq }) => {
      // The other lines keep their numbers. The line does not come back with the next poll,
      // because `followTheBroadcast` goes on from the seconds heard and not from the number of
      // lines kept.
      transcript.lines = transcript.lines.filter((line) => line.seq !== Number(seq));
      // The summary may repeat what the line said.
      if (transcript.summary) transcript.summary.held = true;
      return { body: {} };
    }),
    [`PUT ${MEETING}/speakers`]: change((transcript, { speakerMap }) => {
      // The map that comes replaces the whole of the old one. Entries that are not records are
      // dropped, and a body without a list clears all the names.
      const named = Array.isArray(speakerMap) ? speakerMap.filter(isARecord) : [];
      transcript.speakerNames = Object.fromEntries(
        named.map(({ speaker, name }) => [String(speaker), String(name)]),
      );
      return { body: {} };
    }),

    [`GET ${MEETING}/visibility`]: ofATranscript(({ visible }) => ({ body: { visible } })),
    [`PUT ${MEETING}/visibility`]: ofATranscript((transcript, { visible }) => {
      // Only a real `true` shows the transcript; a missing value or a 1 hides it.
      transcript.visible = visible === true;
      return { body: { visible: transcript.visible } };
    }),
  };
}

type Named = Readonly<Record<string, string>>;

function no(status: number, error: string): Answer {
  return { status, body: { error } };
}

/** What is said in a meeting on air comes in as it goes on, and a summary once it is over. */
function followTheBroadcast(council: Council): void {
  // The last broadcast's meeting is used, not the current one, because a stop clears `eventId` and
  // the transcript still has to be closed after that.
  const { action, lastBroadcastEventId: id, startedAtMs, stoppedAtMs, transcripts } = council;
  if (id === null || startedAtMs === null || !council.meetings.get(id)?.transcription) return;
  // The start doubles as the identity of the broadcast: it is what `change` compares with the
  // `run` of a request. A pause and resumption leave it alone, so they carry on the same
  // transcript.
  const startedAt = new Date(startedAtMs).toISOString();
  const isOnAir = action !== 'offline';
  let transcript = transcripts.get(id);
  // A meeting broadcast again has another start, and its new transcript takes the place of the old
  // one.
  if (isOnAir && transcript?.startedAt !== startedAt) {
    transcript = newTranscript(startedAt);
    transcripts.set(id, transcript);
  }
  // Off the air no transcript is begun, so a broadcast that nobody asked about while it ran gets
  // none here. One that has ended is left as it is, which keeps a summary edited since then.
  if (transcript?.startedAt !== startedAt || transcript.endedAt !== null) return;
  // After the stop the time counts only up to the stop, however late the next request comes.
  const until = isOnAir ? Date.now() : (stoppedAtMs ?? Date.now());
  // Only what was said since the last look is added, which spares earlier corrections. Asked at 30
  // seconds and again at 50, the second look adds the lines at 36 and 48.
  const known = transcript.heardSeconds ?? 0;
  transcript.heardSeconds = (until - startedAtMs) / 1000;
  transcript.lines.push(...linesSaid(known, transcript.heardSeconds));
  if (isOnAir) return;
  // Reached once for each transcript, as the check on `endedAt` above turns later requests away.
  transcript.endedAt = new Date(until).toISOString();
  transcript.summary = { text: SUMMARY, version: 0, held: false };
}

/**
 * Makes new `lines` and `speakerNames` at each call, since both belong to one transcript and
 * `lines` is added to in place.
 */
function newTranscript(startedAt: string): Transcript {
  return {
    startedAt,
    endedAt: null,
    speakerNames: {},
    lines: [],
    visible: true,
    summary: null,
    job: null,
  };
}
