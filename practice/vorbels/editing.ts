/**
 * Editing recordings. vorbels keeps every version by the pieces of the original that it plays, and
 * makes versions, pauses, key frames and waveforms as jobs that are asked about until they end.
 */
import { isARecord } from '../../tools/records.ts';
import { sizeOf } from '../archive/archivedFile.ts';
import { type Edit, type Span, type Store, nextId } from '../council/store.ts';
import type { Answer, Answerer } from '../http/scriptedServer.ts';
import { type Routes, bodyOf, forAPerson, refusal, success } from './answers.ts';
import { type RecordingInHand, makeAVersion, play, secondPartOf, takeInHand } from './versions.ts';
import type { Workshop } from './workshop.ts';

/** A download's address works for an hour. */
const DOWNLOAD_WORKS_FOR_MILLISECONDS = 3_600_000;

/**
 * Given when a change starts from a version that is not the current one, and when a waveform is
 * asked for an assetId that the recording does not list.
 */
const CHANGED_SINCE = refusal(
  200,
  'The recording has changed since this page read it. Read it again.',
);
const BUSY = refusal(200, 'This recording is being changed. Try again once that is done.');
const NO_RECORDING = refusal(200, 'This meeting has no recording.');

/**
 * A change passes through three layers. ofARecording finds the person, the meeting and the
 * recording, change checks that the recording may be altered now, and work starts the job and
 * hands back its edit at once. The caller then asks for the edit by its id until its state is done
 * or failed.
 */
export function editingRoutes(store: Store, workshop: Workshop): Routes {
  const ofARecording = (
    carryOut: (recording: RecordingInHand, body: Record<string, unknown>) => Answer,
    withoutOne: Answer = NO_RECORDING,
  ): Answerer =>
    forAPerson(store, (asker, asked, named) => {
      const id = Number(named['meeting']);
      const { meetings } = asker.council;
      // A council that holds no meetings skips this check, and whether there is a recording is
      // then left to takeInHand.
      if (meetings.size > 0 && !meetings.has(id)) return refusal(200, 'Event Not Found');
      const recording = takeInHand(store, asker, id);
      return recording ? carryOut(recording, bodyOf(asked)) : withoutOne;
    });

  /** Takes only changes of the version that is in use now, and one at a time. */
  const change = (
    kind: Edit['kind'],
    make: (recording: RecordingInHand, body: Record<string, unknown>, edit: Edit) => Promise<void>,
  ): Answerer =>
    ofARecording((recording, body) => {
      // Nothing is awaited between these checks and the moment work stores the edit, so two
      // requests cannot both get past underWay. A page with an old version is told to read again
      // even while another change runs.
      if (body['fromAssetId'] !== recording.current.assetId) return CHANGED_SINCE;
      if (underWay(recording)) return BUSY;
      return success({ edit: work(recording, kind, (edit) => make(recording, body, edit)) });
    });

  /** Works in the background: whoever asked for the job asks later how it stands. */
  function work(
    { council, id, shown, person }: RecordingInHand,
    kind: Edit['kind'],
    job: (edit: Edit) => Promise<void>,
  ): Edit {
    // This one object is stored, handed back and filled in later by the job. Replacing it with a
    // copy would leave whoever asks by its id looking at an edit that never ends.
    const edit: Edit = {
      id: nextId(store),
      kind,
      meeting: id,
      state: 'running',
      failure: null,
      toAssetId: null,
      secondEventId: null,
      pausesMs: null,
    };
    council.edits.set(edit.id, edit);
    // The promise is not awaited, so the request is answered while the job runs. The state becomes
    // done only after the job has resolved, by which time it has set its own results on the edit.
    // On failure the error itself goes to the log, and the caller gets a fixed sentence, which
    // lastFailure also keeps with the time and the person.
    job(edit).then(
      () => (edit.state = 'done'),
      (error: unknown) => {
        console.error(`practice vorbels, edit ${edit.id}:`, error);
        edit.state = 'failed';
        edit.failure = 'The recording could not be changed. Try again.';
        shown.lastFailure = { failure: edit.failure, atMs: Date.now(), by: person.name };
      },
    );
    return edit;
  }

  return {
    'GET /editing/versions/:council/:meeting': ofARecording(
      (recording) => success(whatThereIsOf(recording)),
      success({ recordingAvailable: false }),
    ),

    'POST /editing/trim/:council/:meeting': change('trim', async (recording, body, edit) => {
      const { startMs, endMs, keep, pauses } = body;
      // keep lists several stretches to play; without it there is just one. A startMs of 5000 and
      // an endMs of 60000 give [[5000, 60000]].
      const ranges = keep === undefined ? [[startMs, endMs]] : keep;
      const version = await makeAVersion(store, workshop, recording, ranges as Span[], {
        pauses: (pauses ?? []) as Span[],
      });
      edit.toAssetId = version.assetId;
      // Reached only when the new version has been made, so a failed trim never gets as far as
      // changing what plays.
      play(recording, version);
    }),

    'POST /editing/split/:council/:meeting': change('split', async (recording, body, edit) => {
      const { meetings, recordings } = recording.council;
      // With atMs 600000 and endMs 900000, the first part plays 0 to 600000 and the second 600000
      // to 900000.
      const [at, end] = [Number(body['atMs']), Number(body['endMs'])];
      const { to } = body;
      // Without a record in to, chosen is NaN, which finds no meeting. That case and an eventId
      // unknown to this council both take a fresh id and a meeting from secondPartOf.
      const chosen = isARecord(to) ? Number(to['eventId']) : NaN;
      const secondId = meetings.has(chosen) ? chosen : nextId(store);
      const secondMeeting = meetings.get(chosen) ?? secondPartOf(store, recording.meeting, at);

      const second = await makeAVersion(store, workshop, recording, [[at, end]]);
      const first = await makeAVersion(store, workshop, recording, [[0, at]], {
        secondMeeting: { id: secondId, title: secondMeeting.title },
      });
      // The second part goes to the other meeting, so it leaves this recording's list. It has to
      // be in the list at this point: indexOf gives -1 for a missing version, and splice would
      // then take out the last one.
      recording.versions.splice(recording.versions.indexOf(second), 1);
      // The second meeting and its recording are stored only after both versions exist, so a
      // failure while making either one adds no meeting without its recording.
      meetings.set(secondId, secondMeeting);
      recordings.set(secondId, { path: second.file, recordedAtMs: recording.shown.recordedAtMs });
      Object.assign(edit, { toAssetId: first.assetId, secondEventId: secondId });
      play(recording, first);
    }),

    'POST /editing/restore/:council/:meeting': change('restore', async (recording, body, edit) => {
      const version = recording.versions.find(({ assetId }) => assetId === body['assetId']);
      // The request has already been answered by now, so an unknown assetId cannot be refused. The
      // error makes work mark the edit as failed.
      if (!version) throw new Error('no such version');
      edit.toAssetId = version.assetId;
      play(recording, version);
    }),

    'GET /editing/edit/:council/:edit': forAPerson(store, ({ council }, _asked, named) => {
      const edit = council.edits.get(Number(named['edit']));
      return edit ? success({ edit }) : refusal(404, 'Edit Not Found');
    }),

    'POST /editing/pauses/:council/:meeting': ofARecording((recording) => {
      const { shown, council, original, session } = recording;
      // A search that is running or done is shared by everyone who asks, and only a failed or
      // missing one starts anew. NaN stands for no search yet and finds no edit. The original is
      // what gets searched, so the result does not depend on the version in use, and pausesMs
      // stays null until the job ends.
      const known = council.edits.get(shown.pausesEdit ?? NaN);
      const edit =
        known && known.state !== 'failed'
          ? known
          : work(recording, 'pauses', async (looking) => {
              looking.pausesMs = await workshop.pausesOf(session.council, original.file);
            });
      shown.pausesEdit = edit.id;
      return success({ pauses: { state: edit.state, editId: edit.id, pausesMs: edit.pausesMs } });
    }),

    'POST /editing/keyframes/:council/:meeting': ofARecording(({ shown, original, session }) => {
      // Works like the pauses, but the state lives on shown and not among the council's edits, so
      // it has no edit id and does not count as a change under way. Asking again while it runs
      // gives the same object and starts nothing.
      if (!shown.keyFrames || shown.keyFrames.state === 'failed') {
        const keyframes: typeof shown.keyFrames = { state: 'running', keyframesMs: null };
        shown.keyFrames = keyframes;
        workshop.keyFramesOf(session.council, original.file).then(
          (keyframesMs) => Object.assign(keyframes, { state: 'done', keyframesMs }),
          () => (keyframes.state = 'failed'),
        );
      }
      return success({ keyframes: shown.keyFrames });
    }),

    'POST /editing/waveform/:council/:meeting': ofARecording(({ versions, session }, body) => {
      const version = versions.find(({ assetId }) => assetId === body['assetId']);
      if (!version) return CHANGED_SINCE;
      // Only a version whose waveform is still undefined starts the work. One that is running,
      // done or failed is answered as it stands.
      if (version.waveform === undefined) {
        version.waveform = 'running';
        workshop.makeTheWaveform(session.council, version.file).then(
          () => (version.waveform = 'done'),
          () => (version.waveform = 'failed'),
        );
      }
      return success({ waveform: { state: version.waveform } });
    }),

    'GET /editing/download/:council/:meeting': ofARecording(
      ({ session, current: { assetId, file: name } }) => {
        // Files are stored under a path that begins with the council's name. When the file is not
        // there, the answer still says that there is a recording, with fileAvailable false and no
        // address.
        const path = `/${session.council}/${name}`;
        const file = store.files.get(path);
        const facts = { recordingAvailable: true, fileAvailable: file !== undefined, assetId };
        if (!file) return success(facts);
        const address = `${store.archiveSecureAddress}${path}?saveAs=${name}`;
        const expiresAtMs = Date.now() + DOWNLOAD_WORKS_FOR_MILLISECONDS;
        return success({ ...facts, name, size: sizeOf(file), address, expiresAtMs });
      },
      success({ recordingAvailable: false }),
    ),
  };
}

/**
 * In the list of versions, pauses is the number of sentence pauses, while the current version
 * carries the pauses themselves. Key frames that nobody has asked for yet are shown with the state
 * none.
 */
function whatThereIsOf(recording: RecordingInHand): Record<string, unknown> {
  const { original, current, versions, shown } = recording;
  const { keyFrames = { state: 'none', keyframesMs: null } } = shown;
  const { assetId, file, kept, sentencePauses } = current;
  const busy = underWay(recording);
  return {
    recordingAvailable: true,
    original: { assetId: original.assetId, file: original.file, keyframes: keyFrames },
    current: { assetId, file, kept, sentencePauses },
    versions: versions.map((version) => ({ ...version, pauses: version.sentencePauses.length })),
    busy: busy ? { editId: busy.id, kind: busy.kind, state: busy.state } : null,
    lastFailure: shown.lastFailure ?? null,
  };
}

/** Looking for pauses changes nothing, and holds up no change. */
function underWay({ council, id }: RecordingInHand): Edit | undefined {
  // Finished edits stay in the map, so the state has to be tested as well as the meeting.
  return [...council.edits.values()].find(
    ({ meeting, state, kind }) =>
      meeting === id && kind !== 'pauses' && (state === 'waiting' || state === 'running'),
  );
}
