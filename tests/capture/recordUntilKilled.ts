/**
 * Records made-up frames into the folder it is given, a new part every 200 ms, and writes the notes
 * as often as the disk takes them, until it is killed. Each frame says its number, and so does this
 * process as it makes it, once the first notes are on the disk.
 */
import { writeSync } from 'node:fs';
import { addPart } from '../../programs/recordings/noteOperations.ts';
import { createNotesWriter } from '../../programs/capture/recording/notesWriter.ts';
import { realNotesClocks } from '../../programs/recordings/notesClocks.ts';
import { createRecorder } from '../../programs/capture/recording/recorder.ts';
import { millisecondsBeforeFrame } from '../../programs/shared/sound/soundFormat.ts';
import { newNotes } from '../../testing/newNotes.ts';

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
    void writer.write().then(() => (notesAreThere = true));
  },
});

let notesAreThere = false;
let number = 0;
setInterval(() => {
  // Written straight into the pipe, where a kill cannot take it back.
  if (notesAreThere) writeSync(1, `${number}\n`);
  const sound = Buffer.from(String(number).padEnd(200));
  recorder.frame({ number, sound, from: 'room' });
  number += 1;
  if (number % 10 === 0) recorder.endThePart();
  void writer.write();
}, millisecondsBeforeFrame(1));
