/*
 * Joins recordings made with ffmpeg and checks the result by frame counts, by decoding and byte
 * for byte. aRecording builds each test its own folder, notes and parts. The two tests with kills
 * run joinARecording.ts as a process of its own, with a script in ffmpeg's place that decides when
 * things happen, and then join again in this process. They measure that against the bytes of an
 * undisturbed first join, so they rely on equal input giving an equal file.
 */
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  existsSync,
  readdirSync,
  readFileSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { addPart } from '../../programs/recordings/noteOperations.ts';
import { realNotesClocks } from '../../programs/recordings/notesClocks.ts';
import { NOTES_FILE_NAME, notesToJson } from '../../programs/recordings/recordingNotes.ts';
import {
  checkTheJoinedFile,
  joinUnlessJoined,
} from '../../programs/finish/joining/joinedRecording.ts';
import { FFMPEG } from '../../testing/sound/decodedSound.ts';
import { newNotes } from '../../testing/newNotes.ts';
import { standInFfmpeg } from '../../testing/processes/standInFfmpeg.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { until } from '../../testing/until.ts';

const KILLS = 4;

/** Each part holds a tone: when it began, and how many frames it has. */
const PARTS = [
  { beganAt: 0, frames: 1000 },
  { beganAt: 60_000, frames: 3000 },
  { beganAt: 70_000, frames: 100 },
];

/**
 * Each part is encoded at once but noted with the clock set to beganAt, so the holes exist only in
 * the notes and no test has to wait for them.
 */
function aRecording() {
  const folder = temporaryFolder();
  const notes = { ...newNotes(), silenceBeforeMilliseconds: 5000 };
  for (const [index, { beganAt, frames }] of PARTS.entries()) {
    const name = `part-${index + 1}.aac`;
    const tone = ['-f', 'lavfi', '-i', 'sine=frequency=440:sample_rate=48000'];
    const sound = ['-ac', '1', '-c:a', 'aac', '-b:a', '64k', '-frames:a', String(frames)];
    execFileSync(FFMPEG, ['-v', 'error', ...tone, ...sound, '-f', 'adts', join(folder, name)]);
    addPart(notes, name, { ...realNotesClocks('a'), processMilliseconds: () => beganAt }, true);
  }
  writeFileSync(join(folder, NOTES_FILE_NAME), notesToJson(notes));
  const runFolder = temporaryFolder();
  const parts = { runFolder, ffmpegPath: FFMPEG, log: () => {} };
  const joinedFile = join(folder, 'recording.mp4');
  return { folder, runFolder, notes, parts, joinedFile };
}

test('everything after a hole plays at the time it happened', async () => {
  const { folder, notes, parts, joinedFile } = aRecording();
  // A frame lasts 21.33 ms. Part 1 starts after 5 s at frame 234 and ends before 1234; part 2
  // starts at 65 s, frame 3047, and ends before 6047. Part 3 is noted at 75 s, when part 2 still
  // plays, so it follows directly, up to 6147. Silent are 234 + 1813 = 2047 frames.
  expect(await joinUnlessJoined(folder, notes, parts)).toMatchObject({
    frames: 6147,
    silentFrames: 2047,
    milliseconds: 131_136,
  });
  const asked = 'stream=nb_read_packets,sample_rate,channels,codec_name:format=duration';
  const probe = ['-v', 'error', '-count_packets', '-show_entries', asked, '-of', 'json'];
  const found: unknown = JSON.parse(execFileSync('ffprobe', [...probe, joinedFile]).toString());
  expect(found).toMatchObject({
    streams: [{ nb_read_packets: '6147', sample_rate: '48000', channels: 1, codec_name: 'aac' }],
    format: { duration: '131.136000' },
  });

  const decode = ['-v', 'error', '-xerror', '-i', joinedFile, '-f', 's16le', 'pipe:1'];
  const sound = execFileSync(FFMPEG, decode, { maxBuffer: 2 ** 27 });
  expect(sound.length).toBe(6147 * 1024 * 2);
  const isHeardAt = (frame: number) =>
    sound.subarray(frame * 2048, (frame + 1) * 2048).some((byte) => byte !== 0);
  // A frame's sound reaches into the one after it.
  const heard = [233, 236, 1233, 1236, 3046, 3049, 6000, 6145].map(isHeardAt);
  // 233 and 3046 are the last silent frames before parts 1 and 2, and 1233 is the last frame of
  // part 1. 6000 and 6145 lie in parts 2 and 3.
  expect(heard).toEqual([false, true, true, false, false, true, true, true]);
});

function pidsIn(file: string): number[] {
  return existsSync(file) ? readFileSync(file, 'utf8').trim().split('\n').map(Number) : [];
}

function isRunning(pid: number): boolean {
  try {
    // Signal 0 disturbs nothing; the call throws if there is no such process.
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

test('a kill in mid-join changes nothing, and one byte cut from the file is found', async () => {
  const { folder, runFolder, notes, parts, joinedFile } = aRecording();
  await joinUnlessJoined(folder, notes, parts);
  const whole = readFileSync(joinedFile);
  const filesOfTheCapture = readdirSync(folder).filter((name) => /part|journal/.test(name));
  const captured = () => filesOfTheCapture.map((name) => readFileSync(join(folder, name)));
  const before = captured();

  // The programs that killed processes leave behind must have ended as well.
  const programs = join(runFolder, 'programs');
  // The shell notes its own number, and exec later puts ffmpeg in the same process, so the number
  // noted is also that of ffmpeg.
  const isNoted = `echo $$ >> ${programs}`;
  // Holds ffmpeg back until the process that started it is gone, so the first kill comes before
  // the join is done, and ffmpeg then runs on without its parent.
  const waitsForTheKill = 'while kill -0 $PPID 2>/dev/null; do sleep 0.01; done';
  const joins = `exec "${FFMPEG}" "$@"`;
  const [neverDone, atOnce] = [
    [isNoted, waitsForTheKill, joins],
    [isNoted, joins],
  ].map((does) => standInFfmpeg(...does));
  for (let kill = 0; kill < KILLS; kill += 1) {
    rmSync(joinedFile, { force: true });
    const program = join(import.meta.dirname, 'joinARecording.ts');
    const env = { ...process.env, ONDRAVAL_FFMPEG: kill === 0 ? neverDone : atOnce };
    const child = spawn(process.execPath, [program, folder, runFolder], { stdio: 'ignore', env });
    const exited = once(child, 'exit');
    while (!readdirSync(folder).some((name) => /\.joining$|\.mp4$/.test(name))) await setTimeout(1);
    // Waits 0, 20, 40 and 60 ms, so the kills fall at different points of the join.
    await setTimeout(kill * 20);
    child.kill('SIGKILL');
    await exited;
    // The held-back ffmpeg makes this certain in the first round; in later ones the join may be
    // finished before the kill.
    if (kill === 0) expect(readdirSync(folder)).not.toContain('recording.mp4');
    expect(captured()).toEqual(before);
  }
  await until('the end of every ffmpeg', () => pidsIn(programs).every((pid) => !isRunning(pid)));

  await joinUnlessJoined(folder, notes, parts);
  expect(readFileSync(joinedFile).equals(whole)).toBe(true);
  expect(readdirSync(folder).filter((name) => name.endsWith('.joining'))).toEqual([]);

  truncateSync(joinedFile, whole.length - 1);
  const check = checkTheJoinedFile(folder, notes, parts);
  await expect(check).rejects.toThrow('the joined file does not play to its end: its index is cut');
});

test('the ffmpeg of a process that was killed cannot write into the next join', async () => {
  const { folder, runFolder, notes, parts, joinedFile } = aRecording();
  await joinUnlessJoined(folder, notes, parts);
  const whole = readFileSync(joinedFile);
  rmSync(joinedFile);

  const say = (event: string) => `touch ${join(runFolder, event)}`;
  // The loop also ends when the run folder is gone, so a script whose event never comes does not
  // wait for ever.
  const waitFor = (event: string) =>
    `while [ -d ${runFolder} ] && [ ! -e ${join(runFolder, event)} ]; do sleep 0.01; done`;
  // An ffmpeg begins by emptying the file that it is to write, which is named last.
  const emptiesItsFile = 'for file; do :; done; : > "$file"';
  // This ffmpeg outlives the killed process and empties its file only after the second one has
  // written its own.
  const late = standInFfmpeg(say('begun'), waitFor('joined'), emptiesItsFile, say('emptied'));
  const program = join(import.meta.dirname, 'joinARecording.ts');
  const env = { ...process.env, ONDRAVAL_FFMPEG: late };
  const child = spawn(process.execPath, [program, folder, runFolder], { stdio: 'ignore', env });
  await until('the join to be killed', () => existsSync(join(runFolder, 'begun')));
  child.kill('SIGKILL');

  // The second ffmpeg writes, says joined and waits; the one left behind empties its file and says
  // emptied; then the second join goes on. Had both been given the same file name, it would go on
  // with an empty file.
  const ffmpegPath = standInFfmpeg(`"${FFMPEG}" "$@"`, say('joined'), waitFor('emptied'));
  await joinUnlessJoined(folder, notes, { ...parts, ffmpegPath });
  expect(readFileSync(joinedFile).equals(whole)).toBe(true);
});
