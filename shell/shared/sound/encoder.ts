/** The encoder: an ffmpeg that takes samples on its input and writes AAC frames behind ADTS headers. */
import { startProgram, type RunningProgram } from '../programs/runningProgram.ts';
import { BITS_A_SECOND, CHANNELS, SAMPLE_RATE } from './soundFormat.ts';

export const encoderArguments: readonly string[] = [
  '-hide_banner -loglevel warning',
  // Left to itself, ffmpeg probes some four seconds of its input before it writes anything.
  '-probesize 32 -analyzeduration 0',
  `-f s16le -ar ${SAMPLE_RATE} -ac ${CHANNELS} -i pipe:0`,
  `-c:a aac -b:a ${BITS_A_SECOND / 1000}k -flush_packets 1 -f adts pipe:1`,
].flatMap((group) => group.split(' '));

export function startEncoder(
  ffmpegPath: string,
  errorLine: (line: string) => void,
): RunningProgram {
  return startProgram(ffmpegPath, encoderArguments, true, errorLine);
}
