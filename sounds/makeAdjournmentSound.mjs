/**
 * Makes adjournment48.wav, the calm chime that listeners hear again and again while a meeting is
 * adjourned: node sounds/makeAdjournmentSound.mjs
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

const SAMPLE_RATE = 48_000;
const SECONDS = 6;
/** 12 dB below full scale, as loud as somebody speaking. */
const PEAK = 32_768 / 4;
/** The notes of the chime. Each begins while the one before it still rings. */
const BELLS = [
  { hertz: 523.25, atSecond: 0 },
  { hertz: 659.25, atSecond: 0.7 },
  { hertz: 783.99, atSecond: 1.4 },
  { hertz: 523.25, atSecond: 2.8 },
];
/** What a bell's sound is made of: the higher, the softer and the sooner gone. */
const PARTIALS = [
  { multiple: 1, size: 1, secondsToFade: 1.3 },
  { multiple: 2, size: 0.35, secondsToFade: 0.7 },
  { multiple: 3.01, size: 0.12, secondsToFade: 0.3 },
];
const SECONDS_TO_STRIKE = 0.02;

const sound = new Float64Array(SECONDS * SAMPLE_RATE);
for (const { hertz, atSecond } of BELLS) {
  for (const { multiple, size, secondsToFade } of PARTIALS) {
    // What still rings at the end of the file goes on at its start, as the sound is played again
    // and again.
    for (let sample = 0; sample < sound.length * 2; sample += 1) {
      const second = sample / SAMPLE_RATE;
      const loudness = Math.min(second / SECONDS_TO_STRIKE, 1) * Math.exp(-second / secondsToFade);
      const place = (sample + Math.round(atSecond * SAMPLE_RATE)) % sound.length;
      sound[place] += size * loudness * Math.sin(2 * Math.PI * hertz * multiple * second);
    }
  }
}

const loudest = sound.reduce((largest, size) => Math.max(largest, Math.abs(size)), 0);
const header = Buffer.alloc(44);
const samples = Buffer.alloc(sound.length * 2);
sound.forEach((size, sample) =>
  samples.writeInt16LE(Math.round((size / loudest) * PEAK), sample * 2),
);
header.write('RIFF', 0);
header.writeUInt32LE(header.length - 8 + samples.length, 4);
header.write('WAVEfmt ', 8);
header.writeUInt32LE(16, 16);
header.writeUInt16LE(1, 20);
header.writeUInt16LE(1, 22);
header.writeUInt32LE(SAMPLE_RATE, 24);
header.writeUInt32LE(SAMPLE_RATE * 2, 28);
header.writeUInt16LE(2, 32);
header.writeUInt16LE(16, 34);
header.write('data', 36);
header.writeUInt32LE(samples.length, 40);
writeFileSync(join(import.meta.dirname, 'adjournment48.wav'), Buffer.concat([header, samples]));
