/**
 * Makes pause-sentence.mp3, which a preview of a recording says in place of a pause that is cut out.
 * It takes espeak-ng and ffmpeg: node sounds/makePauseSentence.mjs
 */
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';

const SENTENCE = 'The meeting resumed after a pause.';
const WORDS_A_MINUTE = 150;
/** Espeak-ng's pitch, from 0 to 99. */
const PITCH = 42;

const voice = ['-v', 'en-gb-x-rp', '-s', String(WORDS_A_MINUTE), '-p', String(PITCH)];
const spoken = execFileSync('espeak-ng', [...voice, '--stdout', SENTENCE]);

const filters = [
  // The silence at both ends goes, as the player adds half a second of its own on either side.
  'silenceremove=start_periods=1:start_threshold=-45dB',
  'areverse',
  'silenceremove=start_periods=1:start_threshold=-45dB',
  'areverse',
  'lowpass=frequency=6000',
  // As loud as somebody speaking in the room: the made voice has high peaks and is soft between them.
  'acompressor=threshold=0.05:ratio=3:attack=5:release=80:makeup=2',
  'alimiter=limit=0.5:level=true',
  'volume=-6dB',
];
const coding = ['-ar', '48000', '-ac', '1', '-c:a', 'libmp3lame', '-b:a', '64k'];
const made = join(import.meta.dirname, 'pause-sentence.mp3');
execFileSync(
  'ffmpeg',
  [
    '-v',
    'error',
    '-y',
    '-i',
    '-',
    '-af',
    filters.join(','),
    ...coding,
    '-map_metadata',
    '-1',
    made,
  ],
  { input: spoken },
);
