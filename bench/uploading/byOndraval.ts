/** Sends a recording as the finishing process does, every step noted on the disk. */
import { sendTheRecording } from '../../programs/finish/sending/recordingSender.ts';
import { createUploadWire } from '../../programs/finish/sending/uploadWire.ts';
import { tellWhatItTook } from './whatItTook.ts';

const [, , folder = '', filesAddress = ''] = process.argv;
const parts = {
  wire: createUploadWire(),
  filesAddress,
  stopping: () => false,
  clock: Date.now,
  log() {},
  sendingChanged() {},
};
const recording = {
  council: 'northby',
  meetingId: 7,
  began: null,
  chosen: { meetingChosenId: 0, councilChosen: null },
};
/**
 * The person given and whoever is signed in now are both 1, so the two agree however often it is
 * asked.
 */
const who = { sessionToken: 'token', person: 1, whoIsSignedInNow: async () => 1 };
await tellWhatItTook(async () => {
  // Any outcome but 'sent' throws, and tellWhatItTook then sends no figures: a sending that
  // stopped short cannot pass for a fast one.
  const outcome = await sendTheRecording(parts, folder, recording, who, async () => null);
  if (outcome !== 'sent') throw new Error(`the recording is not sent: ${outcome}`);
});
