/** Joins the recording in the folder it is given; says how long it took and at most held in memory. */
import { readNotes } from '../../programs/recordings/recordingNotes.ts';
import { joinUnlessJoined } from '../../programs/finish/joining/joinedRecording.ts';
import { FFMPEG } from '../../testing/sound/decodedSound.ts';

const [folder = '', runFolder = ''] = process.argv.slice(2);
const notes = await readNotes(folder);
if (notes === null) throw new Error(`there is no recording in ${folder}`);
// Measured here, as the system's figure for the peak includes what the starting process held.
let peakBytes = 0;
const look = setInterval(() => {
  peakBytes = Math.max(peakBytes, process.memoryUsage.rss());
}, 10);
const beganAt = performance.now();
await joinUnlessJoined(folder, notes, { runFolder, ffmpegPath: FFMPEG, log: console.error });
const milliseconds = performance.now() - beganAt;
clearInterval(look);
console.log(JSON.stringify({ milliseconds, peakBytes }));
