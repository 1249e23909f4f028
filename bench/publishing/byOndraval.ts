/**
 * Plays an .aac file out in real time through the sending thread, as the capture process publishes
 * its frames; or, for port 0, plays it out to nobody.
 */
import { readFileSync } from 'node:fs';
import { startPublisherThread } from '../../programs/capture/sending/publisherThread.ts';
import { readAdtsFrames } from '../../programs/shared/sound/adts.ts';
import { millisecondsBeforeFrame } from '../../programs/shared/sound/soundFormat.ts';

const [, , file = '', port = ''] = process.argv;
const { frames } = readAdtsFrames(readFileSync(file));
const accepted = Promise.withResolvers<void>();
const publisher = startPublisherThread(() => {}).makePublisher(
  {
    host: '127.0.0.1',
    port: Number(port),
    insideTls: false,
    application: 'live',
    streamName: 'council',
  },
  null,
  {
    accepted: accepted.resolve,
    acknowledged() {},
    ended: (ending) => accepted.reject(new Error(JSON.stringify(ending))),
    log() {},
  },
  {},
);
if (port !== '0') {
  publisher.begin();
  await accepted.promise;
}
const began = performance.now();
let number = 0;
function sendTheNext(): void {
  const sound = frames[number];
  if (!sound) process.exit();
  publisher.send({ number, sound, from: 'room' });
  number += 1;
  const dueAt = began + millisecondsBeforeFrame(number);
  setTimeout(sendTheNext, Math.max(dueAt - performance.now(), 0));
}
sendTheNext();
