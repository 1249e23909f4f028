/** What is made of a recording: versions of it, its waveform, its key frames and its pauses. */
import { rm } from 'node:fs/promises';
import { PICTURE_CODING, joinSound, runFfmpeg } from './ffmpeg.ts';

const PEAKS_A_SECOND = 10;
const PEAKS_HEADER_BYTES = 12;
const SAMPLES_A_SECOND = 4000;
const LOUDEST_SAMPLE = 32_768;
/** Peaks go up to 255. */
const SILENT_PEAK = 2;
const SHORTEST_PAUSE_SECONDS = 60;

/**
 * In place of a pause a sentence is spoken: here a tone, with half a second of silence on each
 * side.
 */
const SENTENCE_SECONDS = 3;
export const SENTENCE_MILLISECONDS = SENTENCE_SECONDS * 1000;
const SPOKEN = `sine=f=440:r=16000:d=${SENTENCE_SECONDS},volume='0.5*between(t,0.5,2.5)':eval=frame`;

/** Gives a recording's waveform in the layout that the archive keeps. */
export async function peaksFileOf(recording: string): Promise<Buffer> {
  const format = ['-f', 's16le', '-ac', '1', '-ar', String(SAMPLES_A_SECOND), '-'];
  const { written } = await runFfmpeg(['-v', 'error', '-i', recording, '-vn', ...format]);
  const samples = new Int16Array(written.buffer, written.byteOffset, written.length >> 1);
  const each = SAMPLES_A_SECOND / PEAKS_A_SECOND;
  const file = Buffer.alloc(PEAKS_HEADER_BYTES + Math.ceil(samples.length / each));
  file.write('ODPK');
  file.writeUInt8(1, 4);
  file.writeUInt8(PEAKS_A_SECOND, 5);
  file.writeUInt32LE(Math.round((samples.length * 1000) / SAMPLES_A_SECOND), 8);
  for (let at = 0; at * each < samples.length; at += 1) {
    const loudest = samples
      .subarray(at * each, (at + 1) * each)
      .reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
    file[PEAKS_HEADER_BYTES + at] = Math.round((loudest * 255) / LOUDEST_SAMPLE);
  }
  return file;
}

/** Finds the stretches of a minute and more without a sound, in milliseconds. */
export function pausesIn(peaksFile: Buffer): [from: number, to: number][] {
  const peaks = peaksFile.subarray(PEAKS_HEADER_BYTES);
  const pauses: [number, number][] = [];
  let from = 0;
  for (let at = 0; at <= peaks.length; at += 1) {
    if ((peaks[at] ?? 255) <= SILENT_PEAK) continue;
    if (at - from >= SHORTEST_PAUSE_SECONDS * PEAKS_A_SECOND) {
      pauses.push([from * (1000 / PEAKS_A_SECOND), at * (1000 / PEAKS_A_SECOND)]);
    }
    from = at + 1;
  }
  return pauses;
}

/** Gives the key frames' times in milliseconds; none for a recording without a picture. */
export async function keyFramesOf(recording: string): Promise<number[]> {
  const shown = ['-skip_frame', 'nokey', '-i', recording, '-an', '-vf', 'showinfo'];
  const { said } = await runFfmpeg([...shown, '-fps_mode', 'passthrough', '-f', 'null', '-']).catch(
    () => ({ said: '' }),
  );
  return [...said.matchAll(/pts_time:([\d.]+)/g)].map(([, time]) =>
    Math.round(Number(time) * 1000),
  );
}

export type PieceToKeep = { from: number; to: number; sentenceAfter: boolean };

/** Joins stretches of a recording, in milliseconds, with a sentence after those that ask for one. */
export async function cutTheRecording(
  recording: string,
  pieces: readonly PieceToKeep[],
  made: string,
): Promise<void> {
  const { said } = await runFfmpeg(['-i', recording, '-t', '0', '-f', 'null', '-']);
  const [, rate = '48000'] = /Audio: .*?(\d+) Hz/.exec(said) ?? [];
  const [, size] = /Video: .*?, (\d{2,}x\d+)/.exec(said) ?? [];
  if (size !== undefined) {
    await cutWithItsPicture(recording, pieces, made, `color=s=${size}:r=5:d=${SENTENCE_SECONDS}`);
    return;
  }
  const sentence = `${made}.sentence.mp4`;
  const spoken = ['-f', 'lavfi', '-i', SPOKEN, '-ar', rate, '-ac', '1', '-c:a', 'aac'];
  await runFfmpeg([...spoken, '-y', sentence]);
  await joinSound(
    pieces.flatMap(({ from, to, sentenceAfter }) => [
      { path: recording, fromSeconds: from / 1000, toSeconds: to / 1000 },
      ...(sentenceAfter ? [{ path: sentence }] : []),
    ]),
    made,
  );
  await rm(sentence);
}

/** A picture that is not cut at its key frames must be encoded again. */
async function cutWithItsPicture(
  recording: string,
  pieces: readonly PieceToKeep[],
  made: string,
  card: string,
): Promise<void> {
  const parts = pieces.flatMap(({ from, to, sentenceAfter }) => {
    const stretch = `${from / 1000}:${to / 1000}`;
    const kept = [
      `[0:v]trim=${stretch},setpts=PTS-STARTPTS`,
      `[0:a]atrim=${stretch},asetpts=PTS-STARTPTS`,
    ];
    return sentenceAfter ? [kept, [card, SPOKEN]] : [kept];
  });
  const named = parts.map(([picture, sound], at) => `${picture}[v${at}];${sound}[a${at}]`);
  const all = parts.map((_, at) => `[v${at}][a${at}]`).join('');
  const filter = `${named.join(';')};${all}concat=n=${parts.length}:v=1:a=1[v][a]`;
  const output = ['-map', '[v]', '-map', '[a]', ...PICTURE_CODING, '-c:a', 'aac', '-b:a', '16k'];
  await runFfmpeg(['-i', recording, '-filter_complex', filter, ...output, '-y', made]);
}
