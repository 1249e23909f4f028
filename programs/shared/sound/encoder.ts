/** The encoder: an ffmpeg that takes samples on its input and writes AAC frames behind ADTS headers. */
import { startProgram, type RunningProgram } from '../processes/runningProgram.ts';
import { BITS_A_SECOND, CHANNELS, SAMPLE_RATE, SAMPLES_IN_A_FRAME } from './soundFormat.ts';

const encoderArguments: readonly string[] = [
  '-hide_banner -loglevel warning',
  // Left to itself, ffmpeg probes some four seconds of its input before it writes anything.
  '-probesize 32 -analyzeduration 0',
  `-f s16le -ar ${SAMPLE_RATE} -ac ${CHANNELS} -i pipe:0`,
  `-c:a aac -b:a ${BITS_A_SECOND / 1000}k -flush_packets 1 -f adts pipe:1`,
].flatMap((group) => group.split(' '));

/**
 * The encoder gets 85 ms of sound at a time, as waking it costs more than encoding. The sound is
 * that much later, and a kill loses that much more of it; later versions of ffmpeg take no smaller
 * pieces anyhow.
 */
export const SAMPLES_IN_A_PIECE = 4 * SAMPLES_IN_A_FRAME;

export function startEncoder(
  ffmpegPath: string,
  errorLine: (line: string) => void,
): RunningProgram {
  const program = startProgram(ffmpegPath, encoderArguments, true, errorLine);
  return { ...program, samplesInAPiece: SAMPLES_IN_A_PIECE };
}
