/**
 * Records made-up frames into the folder it is given, a new part every 200 ms, and writes the notes
 * as often as the disk takes them, until it is killed. Each frame says its number and its time.
 */
import { addPart } from '../shell/recordings/noteOperations.ts';
import { createNotesWriter } from '../shell/capture/recording/notesWriter.ts';
import { realNotesClocks } from '../shell/recordings/notesClocks.ts';
import { createRecorder } from '../shell/capture/recording/recorder.ts';
import { millisecondsBeforeFrame } from '../shell/shared/sound/soundFormat.ts';
import { newNotes } from '../testing/newNotes.ts';

const folder = process.argv[2] ?? '';
const clocks = realNotesClocks('a');
const notes = newNotes(clocks);
const writer = createNotesWriter(folder, notes, { clocks, log: console.error });
const recorder = createRecorder(folder, {
  trouble: console.error,
  mended: console.error,
  log: () => {},
  partBegun(fileName) {
    addPart(notes, fileName, clocks, true);
    void writer.write().then(() => console.log(fileName));
  },
});

let number = 0;
const beganAt = performance.now();
setInterval(() => {
  while (millisecondsBeforeFrame(number) <= performance.now() - beganAt) {
    const sound = Buffer.from(`${number} ${Date.now()}`.padEnd(200));
    recorder.frame({ number, sound, from: 'room' });
    number += 1;
    if (number % 10 === 0) recorder.endThePart();
  }
  void writer.write();
}, 5);
