/** How new recordings reach the archive: the streaming server's own, and those that devices send. */
import { join } from 'node:path';
import { type ShownRecording, type Store, councilIn } from '../council/store.ts';
import { createAacFile } from '../streaming/aacFile.ts';
import type { Relay } from '../relay/relay.ts';
import type { PublishedStream, StreamingServer } from '../streaming/streaming.ts';
import type { KeptUpload } from '../uploads/uploadService.ts';
import type { RecordsBroadcasts } from '../vorbels/broadcast.ts';
import { runFfmpeg } from './ffmpeg.ts';

/** A browser records in chunks of this length. */
const SECONDS_IN_A_CHUNK = 1;

/** The streaming server records what comes between a broadcast's start and its stop. */
export function createServersRecorder(
  store: Store,
  { published }: StreamingServer,
  folder: string,
): RecordsBroadcasts {
  /** How many frames each stream had when the broadcast started. */
  const before = new Map<string, Map<PublishedStream, number>>();
  const streamsOf = (council: string) =>
    published.filter(({ streamName }) => streamName === council);

  return {
    begin(council) {
      // Counts are kept by the stream object itself, so two streams of one name stay apart. A new
      // start replaces the council's earlier counts.
      const streams = streamsOf(council).map((stream) => [stream, stream.frames.length] as const);
      before.set(council, new Map(streams));
    },
    end(council, meeting) {
      const known = before.get(council);
      // With 100 frames at the start and 400 at the stop, slice(100) leaves the 300 in between. A
      // stream that appeared after the start has no count and is taken from its first frame.
      const recorded = streamsOf(council).map((stream) => ({
        config: stream.soundConfig,
        frames: stream.frames.slice(known?.get(stream) ?? 0),
      }));
      // The last stream that brought frames gives the sound config for the whole file, in which
      // the streams' frames follow each other. Without a new frame there is no config, and nothing
      // is recorded.
      const config = recorded.findLast(({ frames }) => frames.length > 0)?.config;
      if (!config) return;
      const name = `${council}_${meeting}_${Date.now()}`;
      const sound = createAacFile(join(folder, `${name}.aac`));
      sound.soundConfig(config);
      for (const { body } of recorded.flatMap(({ frames }) => frames)) sound.frame(body);
      sound.close();
      const path = join(folder, `${name}.mp4`);
      // Read now, not when ffmpeg is done, so a start time that changes meanwhile does not reach
      // this recording.
      const { startedAtMs } = councilIn(store, council);
      // Nothing waits for this: the recording appears in the store when ffmpeg succeeds, and a
      // failure is only logged.
      runFfmpeg(['-i', join(folder, `${name}.aac`), '-c', 'copy', '-y', path]).then(
        () =>
          show(store, council, meeting, path, { path: `${name}.mp4`, recordedAtMs: startedAtMs }),
        (error: unknown) => console.error('practice streaming server:', error),
      );
    },
  };
}

/**
 * The relay records what a browser sends from going live on, one recorder's sound after the other.
 */
export function createRelaysRecorder(
  store: Store,
  { broadcasts }: Relay,
  folder: string,
): RecordsBroadcasts {
  return {
    begin() {},
    end(council, meeting) {
      const broadcast = broadcasts.findLast((one) => one.council === council);
      // The council's latest broadcast may belong to another meeting, or there may be none; both
      // end here, before isOver is set.
      if (broadcast?.meetingId !== meeting) return;
      broadcast.isOver = true;
      // Left out are recorders that did not go live and those without a chunk since: with
      // liveFromChunk 12, 12 chunks are too few and 13 are enough.
      const live = [...broadcast.recorders.values()].filter(
        ({ chunks, liveFromChunk }) => liveFromChunk !== null && chunks > liveFromChunk,
      );
      if (live.length === 0) return;
      const name = `${council}_${meeting}_${Date.now()}.mp4`;
      const path = join(folder, name);
      // Placed before -i, -ss skips into that input: liveFromChunk 12 passes over the first 12
      // seconds.
      const input = live.flatMap(({ file, liveFromChunk }) => [
        '-ss',
        String((liveFromChunk ?? 0) * SECONDS_IN_A_CHUNK),
        '-i',
        file,
      ]);
      // n has to equal the number of inputs: two recorders give 'concat=n=2:v=0:a=1', which is
      // sound alone.
      const joined = ['-filter_complex', `concat=n=${live.length}:v=0:a=1`, '-c:a', 'aac'];
      const recordedAtMs = councilIn(store, council).startedAtMs;
      runFfmpeg([...input, ...joined, '-y', path]).then(
        () => show(store, council, meeting, path, { path: name, recordedAtMs }),
        (error: unknown) => console.error('practice relay:', error),
      );
    },
  };
}

/** A device's copy of a meeting takes the place of what the meeting played. */
export function showWhatWasSent(store: Store, { path, metadata }: KeptUpload): void {
  const { kind, council, meeting, began } = metadata;
  // A meeting that is missing, 0 or not a number is falsy after Number, and such an upload is not
  // shown.
  if (kind !== 'recording' || !council || !Number(meeting)) return;
  const name = `${council}-app_${meeting}_${Date.now()}.mp4`;
  const recordedAtMs = began ? Number(began) : Date.now();
  show(store, council, Number(meeting), path, { path: name, recordedAtMs });
}

function show(
  store: Store,
  council: string,
  meeting: number,
  path: string,
  recording: ShownRecording,
): void {
  const addedAt = new Date().toISOString();
  store.files.set(`/${council}/${recording.path}`, { type: 'video/mp4', path, addedAt });
  // One recording stands under a meeting's number, so a later one takes its place; the older file
  // stays in store.files under its own name.
  councilIn(store, council).recordings.set(meeting, recording);
}
