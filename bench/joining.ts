/**
 * Joining and checking a recording, beside what a person would run by hand: ffmpeg copying the same
 * sound, already in one file, into an MP4. The join has more to do: it finds the frames of each part
 * twice, writes them into one file first, and has the disk hold the result before it is trusted.
 */
import { execFileSync } from 'node:child_process';
import { appendFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { addPart } from '../programs/recordings/noteOperations.ts';
import { realNotesClocks } from '../programs/recordings/notesClocks.ts';
import { NOTES_FILE_NAME, notesToJson } from '../programs/recordings/recordingNotes.ts';
import { JOINED_FILE_NAME } from '../programs/finish/joining/joinedRecording.ts';
import { FFMPEG } from '../testing/sound/decodedSound.ts';
import { newNotes } from '../testing/newNotes.ts';

const HOURS = 4;
const HOURS_OF_A_LONG_ONE = 12;
const RUNS = 7;
const TIMES_AS_LONG_ALLOWED = 2;
/**
 * The longer one holds 240 MB more of sound. What may grow is the MP4's index, which the check reads
 * whole, and what the runtime has not yet cleared away.
 */
const GROWTH_ALLOWED_BYTES = 48e6;

export async function run(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'ondraval-bench-'));
  try {
    const tenMinutes = tenMinutesOfSound(folder);
    layParts(folder, tenMinutes, HOURS);
    const inOneFile = join(folder, 'whole.aac');
    for (let hour = 1; hour <= HOURS; hour += 1) {
      appendFileSync(inOneFile, readFileSync(join(folder, `part-${hour}.aac`)));
    }
    const joins: Joining[] = [];
    const copies: number[] = [];
    // The two take turns, so that the machine's other work slows both alike.
    for (let run = 0; run < RUNS; run += 1) {
      joins.push(joinIn(folder));
      copies.push(copy(inOneFile, join(folder, 'whole.mp4')));
    }
    rmSync(inOneFile);
    const peakBytes = Math.max(...joins.map((joining) => joining.peakBytes));
    layParts(folder, tenMinutes, HOURS_OF_A_LONG_ONE);
    const peakBytesOfALongOne = joinIn(folder).peakBytes;

    const joined = median(joins.map(({ milliseconds }) => milliseconds));
    const copied = median(copies);
    console.table({
      [`joining and checking ${HOURS} hours`]: `${joined.toFixed(0)} ms`,
      'ffmpeg -c copy of the same in one file': `${copied.toFixed(0)} ms`,
      [`times as long (at most ${TIMES_AS_LONG_ALLOWED})`]: (joined / copied).toFixed(2),
      [`most memory held, ${HOURS} hours`]: `${(peakBytes / 1e6).toFixed(0)} MB`,
      [`most memory held, ${HOURS_OF_A_LONG_ONE} hours`]: `${(peakBytesOfALongOne / 1e6).toFixed(0)} MB`,
    });
    if (joined > copied * TIMES_AS_LONG_ALLOWED) throw new Error('joining takes too long');
    if (peakBytesOfALongOne > peakBytes + GROWTH_ALLOWED_BYTES) {
      throw new Error('memory grows with the length');
    }
  } finally {
    rmSync(folder, { recursive: true });
  }
}

function tenMinutesOfSound(folder: string): Buffer {
  const path = join(folder, 'ten.aac');
  const noise = ['-f', 'lavfi', '-i', 'anoisesrc=duration=600:sample_rate=48000:amplitude=0.1'];
  execFileSync(FFMPEG, ['-v', 'error', ...noise, '-ac', '1', '-c:a', 'aac', '-b:a', '64k', path]);
  return readFileSync(path);
}

/** Writes one part for each hour, each begun as the one before ended. */
function layParts(folder: string, tenMinutes: Buffer, hours: number): void {
  const notes = newNotes();
  for (let hour = 0; hour < hours; hour += 1) {
    const name = `part-${hour + 1}.aac`;
    writeFileSync(join(folder, name), Buffer.concat(Array.from({ length: 6 }, () => tenMinutes)));
    const processMilliseconds = () => hour * 3_600_000;
    addPart(notes, name, { ...realNotesClocks('a'), processMilliseconds }, true);
  }
  writeFileSync(join(folder, NOTES_FILE_NAME), notesToJson(notes));
}

type Joining = { milliseconds: number; peakBytes: number };

/** Joins in a process of its own, whose memory nothing else has used. */
function joinIn(folder: string): Joining {
  rmSync(join(folder, JOINED_FILE_NAME), { force: true });
  const program = join(import.meta.dirname, '..', 'tests', 'finish', 'joinARecording.ts');
  const said = execFileSync(process.execPath, [program, folder, folder], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  return JSON.parse(said.toString()) as Joining;
}

function copy(from: string, to: string): number {
  const beganAt = performance.now();
  execFileSync(FFMPEG, ['-v', 'error', '-y', '-i', from, '-c', 'copy', to]);
  return performance.now() - beganAt;
}

function median(values: readonly number[]): number {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)] ?? NaN;
}
