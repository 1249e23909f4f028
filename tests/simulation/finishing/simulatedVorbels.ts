/**
 * A simulated vorbels: two councils, what each has on air, the recordings of their meetings, and
 * who is signed in.
 */
import {
  parseRecordingAnswer,
  parseSignedInAnswer,
  parseStopAnswer,
  parseVersionsAnswer,
} from '../../../programs/finish/vorbels/finishingAnswers.ts';
import {
  NO_ANSWER,
  parseControlRow,
  type RawAnswer,
} from '../../../programs/shared/servers/vorbelsAnswers.ts';
import type { FinishingVorbelsClient } from '../../../programs/finish/vorbels/finishingVorbels.ts';
import type { Random } from '../../../testing/random.ts';
import { meetingKey } from './knownRecordings.ts';
import type { SimulatedLine } from './simulatedLine.ts';

/**
 * Answers the program's questions about councils, recordings and sessions from maps that the
 * simulation also reads and changes. Each question waits on the simulated line for its fate; the
 * raw answer, real, bad or absent, then goes through the program's own parsers. Serving a question
 * about a recording also notes what was told, which the promises later compare with what the
 * program sends. A stop is reported to the simulation before the council goes off air.
 */
export type OnAir = {
  action: 'streaming' | 'paused' | 'offline';
  eventId: number | null;
  lastBroadcastEventId: number | null;
  startedAtMs: number;
};

export type ShownRecording = {
  /** Null for a copy that came from a device. */
  beganAtMs: number | null;
  /** When someone last cut it. */
  cutAtMs?: number;
};

export type SimulatedVorbels = {
  readonly onAir: (council: string) => OnAir;
  /** The recordings by council and meeting. */
  readonly recordings: Map<string, ShownRecording>;
  /**
   * By token. The council decides which recordings the token may see.
   */
  readonly sessions: Map<string, { person: number; council: string }>;
  /** Each meeting's recording as it was when the program last asked about it. */
  readonly toldOf: Map<string, ShownRecording | null>;
  clientOf(line: SimulatedLine): FinishingVorbelsClient;
};

export const A_STOP = 'the stop of ';

/**
 * Given for an unknown token when asked who is signed in or told to stop. Questions about
 * recordings answer such a token with status 200 and a body that withholds or refuses.
 */
const SIGNED_OUT: RawAnswer = { status: 401, body: '' };

export function createSimulatedVorbels(
  random: Random,
  stopped: (council: string, onAir: OnAir) => void,
): SimulatedVorbels {
  const councils = new Map<string, OnAir>();
  const recordings = new Map<string, ShownRecording>();
  const sessions = new Map<string, { person: number; council: string }>();
  const toldOf = new Map<string, ShownRecording | null>();

  // Gives the live row, not a copy: whoever writes to it changes what is on air. A council not
  // seen before is entered as offline, so there is always a row.
  function onAir(council: string): OnAir {
    const known = councils.get(council) ?? {
      action: 'offline',
      eventId: null,
      lastBroadcastEventId: null,
      startedAtMs: 0,
    };
    councils.set(council, known);
    return known;
  }

  // Two of these have status 200, so the status alone does not tell a bad answer from a good one.
  // Nothing is served, so the state of vorbels stays as it was.
  const badly = (): RawAnswer =>
    random.oneOf([
      { status: 500, body: '' },
      { status: 502, body: '<html>' },
      { status: 200, body: '{"success":0,"message":"No"}' },
      { status: 200, body: 'null' },
    ]);

  return {
    onAir,
    recordings,
    sessions,
    toldOf,
    clientOf(line) {
      let isCut = false;
      let fellSilent = false;

      async function ask(what: string, serve: () => RawAnswer, about: string | null = null) {
        // Tells only of the latest request, so an earlier silence is forgotten even if the client
        // has been cut since.
        fellSilent = false;
        if (isCut) return NO_ANSWER;
        const fate = await line.request(client, `vorbels: ${what}`, about);
        if (fate === 'answered' || fate === 'answeredInVain') return serve();
        if (fate === 'answeredBadly') return badly();
        // The effect stays though the answer is dropped: a stop really takes the council off air,
        // and the program hears nothing of it.
        if (fate === 'answerLost') serve();
        // Only silence sets this. Requests that were lost or cut give the same empty answer
        // without it.
        fellSilent = fate === 'silence';
        return NO_ANSWER;
      }

      const client: FinishingVorbelsClient = {
        async controlRow(council) {
          const serve = () => {
            const { action, eventId, lastBroadcastEventId, startedAtMs } = onAir(council);
            const ctrl = {
              action,
              eventid: eventId,
              lastbroadcasteventid: lastBroadcastEventId,
              startedatms: startedAtMs,
            };
            return success({ ctrl });
          };
          return parseControlRow(await ask(`the row of ${council}`, serve));
        },
        async recordingOf(council, meeting, askedAtClock, token) {
          const serve = () => {
            // An unknown token and one of another council are treated alike, and neither changes
            // what counts as told.
            if (sessions.get(token)?.council !== council) {
              return success({ event: { withheld: 1 } });
            }
            const key = meetingKey(council, meeting);
            const shown = recordings.get(key) ?? null;
            // A copy, so that a cut made later does not seem to have been told already. Null is
            // kept as well: the program was told that there is no recording.
            toldOf.set(key, shown && { ...shown });
            if (shown === null) return success({ event: { assetid: null } });
            // The path and the time go together: a recording without a start gets the path with
            // -app and a null recordedatms.
            const path = shown.beganAtMs === null ? 'northby-app_7.mp4' : 'northby_7.mp4';
            return success({ event: { assetid: 1, path, recordedatms: shown.beganAtMs } });
          };
          const about = meetingKey(council, meeting);
          return parseRecordingAnswer(
            await ask(`the recording of ${about}`, serve, about),
            askedAtClock,
          );
        },
        async versionsByPeople(council, meeting, token) {
          const about = meetingKey(council, meeting);
          const serve = () => {
            if (sessions.get(token)?.council !== council) return success({ success: 0 });
            // Only the latest cut is known, so the list below has one entry made by a person, or
            // none.
            const madeAtMs = recordings.get(about)?.cutAtMs;
            const cut = madeAtMs === undefined ? [] : [{ madeBy: 'Ada', madeAtMs }];
            // This answer says nothing of when the recording began.
            const { beganAtMs = null } = toldOf.get(about) ?? {};
            // Keeps the start told earlier and renews only the cut. Told of a start at 5000 and
            // now of a cut at 9000, the program knows both; without a cut the field is left out.
            toldOf.set(about, { beganAtMs, ...(madeAtMs !== undefined && { cutAtMs: madeAtMs }) });
            // The version that nobody made comes first, even when there is no cut.
            return success({ versions: [{ madeBy: null }, ...cut] });
          };
          return parseVersionsAnswer(await ask(`the versions of ${about}`, serve, about));
        },
        async whoIsSignedIn(token) {
          const serve = () => {
            const who = sessions.get(token);
            if (who === undefined) return SIGNED_OUT;
            return success({ person: { id: who.person }, account: { uid: who.council } });
          };
          return parseSignedInAnswer(await ask('who is signed in', serve));
        },
        async stop(token, council, meeting) {
          const serve = () => {
            if (!sessions.has(token)) return SIGNED_OUT;
            const now = onAir(council);
            // Called while the council is still on air, and with a copy, so the listener sees the
            // broadcast as it was before the next line ends it.
            stopped(council, { ...now });
            // The start and the last broadcast's event stay in the row after a stop.
            Object.assign(now, { action: 'offline', eventId: null });
            return success({});
          };
          return parseStopAnswer(await ask(`${A_STOP}${meetingKey(council, meeting)}`, serve));
        },
        fellSilent: () => fellSilent,
        cutNow() {
          // Later questions get no answer without reaching the line. One that waits now is ended
          // only if this client asked it.
          isCut = true;
          line.cut(client);
        },
      };
      return client;
    },
  };
}

function success(answer: object): RawAnswer {
  // The answer is spread last, so its own success field wins: given success 0, the body says 0 and
  // not 1.
  return { status: 200, body: JSON.stringify({ success: 1, ...answer }) };
}
