/** The reader: an ffmpeg that opens one sound input and gives its samples in the capture's format. */
import { startProgram, type RunningProgram } from '../../../shared/processes/runningProgram.ts';
import { CHANNELS, SAMPLE_RATE } from '../../../shared/sound/soundFormat.ts';
import { whyTheNameCannotBeChosen, type SystemWithInputs } from '../../inputs/inputNames.ts';
import type { SoundInput } from '../../inputs/soundInputs.ts';

/**
 * Left to itself, DirectShow gathers half a second of sound, and the stream would lag behind the
 * room.
 */
const DIRECTSHOW_BUFFER_MILLISECONDS = 50;
const OF_DIRECTSHOW = ['-f', 'dshow', '-audio_buffer_size', String(DIRECTSHOW_BUFFER_MILLISECONDS)];

const BEFORE_THE_INPUT = '-hide_banner -loglevel warning -nostdin'.split(' ');
const AFTER_THE_INPUT = `-ac ${CHANNELS} -ar ${SAMPLE_RATE} -f s16le -flush_packets 1 pipe:1`.split(
  ' ',
);

export function startReader(
  ffmpegPath: string,
  readerArguments: readonly string[],
  errorLine: (line: string) => void,
): RunningProgram {
  return startProgram(ffmpegPath, readerArguments, false, errorLine);
}

/**
 * Names the input, as ffmpeg's number for it changes when devices come and go. Throws when ffmpeg
 * could open another input by that name.
 */
export function readerArgumentsFor(
  platform: SystemWithInputs,
  inputName: string,
  inputsListed: readonly SoundInput[] | null,
): string[] {
  const why = whyItCannotBeRead(platform, inputName, inputsListed);
  if (why !== null) {
    throw new Error(`the input "${inputName}" cannot be chosen by its name: ${why}`);
  }
  return readerArgumentsAround(
    platform === 'darwin'
      ? ['-f', 'avfoundation', '-i', `:${inputName}`]
      : [...OF_DIRECTSHOW, '-i', `audio=${inputName}`],
  );
}

export function readerArgumentsAround(inputArguments: readonly string[]): string[] {
  return [...BEFORE_THE_INPUT, ...inputArguments, ...AFTER_THE_INPUT];
}

function whyItCannotBeRead(
  platform: SystemWithInputs,
  inputName: string,
  inputsListed: readonly SoundInput[] | null,
): string | null {
  const ofTheNameItself = whyTheNameCannotBeChosen(platform, inputName);
  if (ofTheNameItself !== null || inputsListed === null) return ofTheNameItself;
  const listed = inputsListed.find(({ name }) => name === inputName);
  return listed === undefined ? 'it is not in the list of inputs' : listed.whyItCannotBeChosen;
}
