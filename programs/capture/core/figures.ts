/**
 * The figures of a whole broadcast, for the log. What went into the sound path, what came out of
 * it, what was recorded and what was sent are counted by parts that know nothing of one another,
 * and a verdict in capitals is the only sign that they do not agree.
 */
import { SAMPLES_IN_A_FRAME } from '../../shared/sound/soundFormat.ts';
import type { PartCounts, RecorderCounts } from '../recording/recorder.ts';
import type { PublishCounts } from '../rtmp/publishing.ts';
import type { SoundPathCounts } from '../sound/soundPath.ts';
import type { BroadcastCoreSettings } from './broadcastCoreParts.ts';
import type { LinkCounts } from '../sending/wowzaLink.ts';

/** The room's frames that came while the room was not to be recorded, most of them a test's. */
export type TestFrames = { readonly sent: number; readonly heldBack: number };

/**
 * The counts are taken as they stand and nothing here alters them. The verdicts compare one
 * section with another, so all sections must be read at the same point, after the last frame has
 * been counted; otherwise frames still on their way would show as a mismatch.
 */
export type Figures = {
  secondsUnderWay: number;
  secondsLive: number;
  sound: SoundPathCounts;
  recording: RecorderCounts;
  sending: LinkCounts;
  testFrames: TestFrames;
  /** How the last try ended, in words. */
  ending: string;
};

/**
 * Gives the log lines in a fixed order, each worded by a helper that also judges its own sums. The
 * sound's counts go to the recording and the sending too, because the encoder's frames are what
 * both are measured against.
 */
export function figuresInLines(figures: Figures): string[] {
  const { secondsUnderWay, secondsLive, sound, recording, sending, testFrames, ending } = figures;
  const lastTry = sending.latestAttempt;
  const lines = [
    `figures: under way ${secondsUnderWay} s, live ${secondsLive} s (seconds the process ran)`,
    `figures, the sound: ${figuresOfTheSound(sound)}`,
    `figures, the frames: ${figuresOfTheFrames(sound)}`,
    `figures, the recording: ${figuresOfTheRecording(sound, recording, testFrames)}`,
    `figures, the sending: ${figuresOfTheSending(sound, sending, testFrames)}`,
  ];
  // A broadcast whose link never made a try has no such counts, and its line is left out rather
  // than written with zeros.
  if (lastTry !== null) {
    lines.push(
      `figures, the last try: ${lastTry.bytesSent} bytes sent; ${acknowledgedInWords(lastTry)}`,
    );
  }
  return [...lines, `figures, the end: ${ending}`];
}

function figuresOfTheSound(sound: SoundPathCounts): string {
  return (
    `${sound.samplesRead} samples read, ${sound.samplesOfFiller} of filler, ` +
    `${sound.samplesOfSwitchZeros} of zeros across switches, ` +
    `${sound.samplesGivenAgain} given to an encoder a second time, ` +
    `${sound.samplesLetGo} let go, ${sound.samplesLostAtTheStop} lost at the stop; ` +
    `the reader was started again ${sound.readerRestarts} times ` +
    `(${sound.readerRestartsForRunningAhead} as its sound ran ahead of the clock) ` +
    `and the encoder ${sound.encoderRestarts}; ` +
    `${sound.bytesSkipped} bytes from the encoder were not a frame`
  );
}

/**
 * Compares the samples that the encoder's frames can hold with the samples that should have
 * reached them.
 */
function figuresOfTheFrames(sound: SoundPathCounts): string {
  const { room, silence, filler } = sound.framesOut;
  const frames = framesFrom(sound);
  // Filler and zeros across switches are added because they are encoded like the input's own
  // samples; what was let go or lost at the stop never came to a frame. Samples given to an
  // encoder a second time stay out of the sum, as they were counted when first read.
  const due =
    sound.samplesRead +
    sound.samplesOfFiller +
    sound.samplesOfSwitchZeros -
    sound.samplesLetGo -
    sound.samplesLostAtTheStop;
  // May run from 0 to one sample short of a whole frame. For example, 10 frames of 1024 samples
  // hold 10240; with 10000 due the surplus is 240, which is the last frame's filling. A negative
  // surplus means that samples went missing.
  const surplus = frames * SAMPLES_IN_A_FRAME - due;
  // The encoder fills its last frame up with silence.
  const verdict =
    surplus >= 0 && surplus < SAMPLES_IN_A_FRAME
      ? 'every sample is in a frame'
      : `SAMPLES AND FRAMES DO NOT AGREE: the frames hold ${Math.abs(surplus)} samples ` +
        `${surplus < 0 ? 'fewer' : 'more'} than were due`;
  return (
    `${frames} from the encoder (${room} room, ${silence} silence, ${filler} filler), ` +
    `for ${due} samples; ${verdict}`
  );
}

/**
 * Judges the room's frames only: silence and filler from the encoder are not expected in a part,
 * so they take no share in this sum.
 */
function figuresOfTheRecording(
  sound: SoundPathCounts,
  recording: RecorderCounts,
  testFrames: TestFrames,
): string {
  const { parts, framesNotRecorded } = recording;
  // Includes the frames of parts that failed, so a failed part does not by itself upset the sum
  // below.
  const recorded = framesIn(parts);
  // Both kinds bypass the recorder, whether they went out in a test or were held back, so both
  // must be added for the room's frames to balance.
  const framesOfATest = testFrames.sent + testFrames.heldBack;
  const inFailedParts = framesIn(parts.filter((part) => part.failed));
  let verdict = 'every room frame is accounted for';
  // A sum that does not balance is told before a failed part, since only one verdict is written.
  // With 4 room frames, 4 recorded and 1 not recorded, 4 is set against 5 and the first verdict is
  // given.
  if (sound.framesOut.room !== recorded + framesNotRecorded + framesOfATest) {
    verdict = 'ROOM FRAMES ARE NOT ALL ACCOUNTED FOR';
  } else if (inFailedParts > 0) {
    verdict = `ROOM FRAMES IN PARTS THAT FAILED: ${inFailedParts}`;
  }
  const test =
    framesOfATest > 0
      ? `${framesOfATest} room frames of a test or held back, which are never recorded; `
      : '';
  return (
    `${recorded} frames in ${parts.length} parts (${parts.map(partInWords).join('; ') || 'none'}); ` +
    `${framesNotRecorded} room frames not recorded; ${test}${verdict}`
  );
}

function partInWords({ fileName, frames, bytes, failed }: PartCounts): string {
  return `${fileName} ${frames} frames ${bytes} bytes${failed ? ' FAILED' : ''}`;
}

/**
 * Gives 0 for an empty list, so a broadcast without parts still balances when no room frame came.
 */
function framesIn(parts: readonly PartCounts[]): number {
  return parts.reduce((sum, part) => sum + part.frames, 0);
}

/**
 * Judges every frame from the encoder, whichever its kind, since silence and filler are sent as
 * well as the room.
 */
function figuresOfTheSending(
  sound: SoundPathCounts,
  sending: LinkCounts,
  { heldBack }: TestFrames,
): string {
  const { attempts, framesSent, framesNotSent, framesWithNoConnection } = sending;
  // Only the frames held back are added here: a test's sent frames count among the link's own.
  // With 10 frames, 7 sent and 1 without a connection, 2 are missing. A frame counted twice makes
  // the number negative, which is reported too.
  const missing =
    framesFrom(sound) - (framesSent + framesNotSent + framesWithNoConnection + heldBack);
  const held = heldBack > 0 ? `, ${heldBack} of the room held back` : '';
  const verdict =
    missing === 0
      ? 'every frame is accounted for'
      : `FRAMES ARE NOT ALL ACCOUNTED FOR: ${missing} missing`;
  return (
    `${attempts} tries; ${framesSent} frames sent, ` +
    `${framesNotSent} left out because the connection was behind or had gone, ` +
    `${framesWithNoConnection} came while there was no connection${held}; ${verdict}`
  );
}

function framesFrom({ framesOut }: SoundPathCounts): number {
  return framesOut.room + framesOut.silence + framesOut.filler;
}

function acknowledgedInWords(counts: PublishCounts): string {
  const { bytesSent, bytesAcknowledged, acknowledgements } = counts;
  // Null is kept apart from a count of 0, and no difference can be taken from it.
  if (bytesAcknowledged === null) return 'Wowza acknowledged nothing';
  // Below zero when more was acknowledged than is counted as sent: 1000 - 1073 gives -73, told as
  // 73 more.
  const left = bytesSent - bytesAcknowledged;
  // Wowza may count the handshake's bytes, which are not among those sent.
  const leaving =
    left >= 0
      ? `leaving ${left} not acknowledged`
      : `${-left} more than were sent after the handshake`;
  return `Wowza acknowledged ${bytesAcknowledged} of them in ${acknowledgements} acknowledgements, ${leaving}`;
}

/** What a broadcast was prepared with, so that its figures can be judged afterwards. */
export function settingsInWords(settings: BroadcastCoreSettings): string {
  // A 0 in either of the two settings below means that the thing is switched off, so it gets words
  // of its own instead of a phrase such as "every 0 bytes".
  const { acknowledgementWindowBytes, firstFrameMilliseconds, keepSamplesSeconds } = settings;
  const asking =
    acknowledgementWindowBytes === 0
      ? 'Wowza is not asked to acknowledge'
      : `Wowza is asked to acknowledge every ${acknowledgementWindowBytes} bytes`;
  const kept =
    keepSamplesSeconds === 0
      ? 'no samples are kept'
      : `the input's samples are kept for ${keepSamplesSeconds} s`;
  return `for the proof: ${asking}; the stream's clock begins at ${firstFrameMilliseconds} ms; ${kept}`;
}
