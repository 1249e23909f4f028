/** The recordings that the practice council has: made at its first start, and kept. */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { PICTURE_CODING, joinSound, runFfmpeg } from './ffmpeg.ts';
import { makeOnce } from './makeOnce.ts';
import { peaksFileOf } from './recordingTools.ts';

export const SOUND_ONLY_SECONDS = 5828;
export const PICTURE_SECONDS = 240;
/** The pauses of a minute and more in the sound, in seconds. */
const SOUND_ONLY_PAUSES = [
  { from: 2710, to: 2845 },
  { from: 4302, to: 4391 },
] as const;

const CACHE = join(import.meta.dirname, '..', '..', 'node_modules', '.cache', 'practice');
/** The recordings are kept here. Give the folder another name to have them made anew. */
const KEPT_FOLDER = join(CACHE, 'recordings-1');
const SPEECH_SECONDS = 300;

const SOUND = ['-ac', '1', '-ar', '16000', '-c:a', 'aac', '-b:a', '16k'];
/** Somebody speaks for 19 seconds of each 23, now louder and now quieter. */
const LIKE_SPEECH =
  "highpass=150,lowpass=3000,volume='between(mod(t,23),0,19)*(0.25+0.75*abs(sin(2.7*t)*sin(0.9*t)))':eval=frame";

export type RecordedFiles = {
  soundOnly: string;
  /** The waveform of `soundOnly`. */
  soundOnlyPeaks: string;
  withPicture: string;
};

export async function makeRecordedFiles(): Promise<RecordedFiles> {
  const speech = await makeOnce(keptAt('speech.mp4'), (path) =>
    runFfmpeg([...speechFor(SPEECH_SECONDS), ...SOUND, path]),
  );
  const [soundOnly, withPicture] = await Promise.all([
    makeOnce(keptAt('sound-only.mp4'), (path) => makeTheSoundOnlyOne(speech, path)),
    makeOnce(keptAt('with-picture.mp4'), makeTheOneWithPicture),
  ]);
  const soundOnlyPeaks = await makeOnce(keptAt('sound-only.peaks'), async (path) =>
    writeFile(path, await peaksFileOf(soundOnly)),
  );
  return { soundOnly, soundOnlyPeaks, withPicture };
}

function keptAt(name: string): string {
  return join(KEPT_FOLDER, name);
}

async function makeTheSoundOnlyOne(speech: string, path: string): Promise<void> {
  const silence = `${path}.silence.mp4`;
  const longest = Math.max(...SOUND_ONLY_PAUSES.map(({ from, to }) => to - from));
  const nothing = ['-f', 'lavfi', '-i', `anullsrc=r=16000:cl=mono:d=${longest}`];
  await runFfmpeg([...nothing, ...SOUND, silence]);

  const speechOf = (seconds: number) => {
    const whole = Math.floor(seconds / SPEECH_SECONDS);
    const rest = { path: speech, toSeconds: seconds % SPEECH_SECONDS };
    return [...Array.from({ length: whole }, () => ({ path: speech })), rest];
  };
  let told = 0;
  const pieces = SOUND_ONLY_PAUSES.flatMap(({ from, to }) => {
    const before = speechOf(from - told);
    told = to;
    return [...before, { path: silence, toSeconds: to - from }];
  });
  await joinSound([...pieces, ...speechOf(SOUND_ONLY_SECONDS - told)], path);
}

async function makeTheOneWithPicture(path: string): Promise<void> {
  const picture = ['-f', 'lavfi', '-i', `testsrc2=s=320x180:r=5:d=${PICTURE_SECONDS}`];
  const coding = [...PICTURE_CODING, ...SOUND, '-movflags', '+faststart'];
  await runFfmpeg([...picture, ...speechFor(PICTURE_SECONDS), ...coding, path]);
}

function speechFor(seconds: number): string[] {
  const noise = `anoisesrc=r=16000:color=pink:seed=7:d=${seconds}`;
  return ['-f', 'lavfi', '-i', noise, '-af', LIKE_SPEECH];
}
