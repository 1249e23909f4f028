/**
 * The ffmpeg that this process runs, and what there is to read with it. If none ran when the
 * process started, it is looked for again before a broadcast is refused.
 */
import { existsSync } from 'node:fs';
import { messageOf } from '../../shared/errors.ts';
import {
  ffmpegForTheApp,
  MESSAGE_NO_FFMPEG,
  whereNoFfmpegWasFound,
} from '../../shared/processes/appFfmpeg.ts';
import type { Computer } from '../../shared/processes/computer.ts';
import { ffmpegPlacesOn, placesOnThePath } from '../../shared/processes/whichFfmpeg.ts';
import { realPrograms } from '../sound/programs.ts';
import type { CaptureHostParts } from '../host/captureHostParts.ts';
import { INPUT_SETTING, TEST_TONE } from '../inputs/inputChoice.ts';
import { createInputLister } from '../inputs/inputLister.ts';
import { hasInputs, whyTheNameCannotBeChosen } from '../inputs/inputNames.ts';
import type { RunningFile } from '../../recordings/running/runningFile.ts';
import { notedPrograms } from './notedPrograms.ts';
import { shownSafely } from '../rtmp/outsideText.ts';
import { THE_TONE } from '../sound/soundSource.ts';
import { A_LISTING_TAKES_AT_MOST_TICKS } from '../warnings/warningRules.ts';

/** An ffmpeg that takes longer to say its version is taken for one that cannot be run. */
const FFMPEG_VERSION_WAIT_MILLISECONDS = 10_000;
/** Together with a listing of the inputs, less than the main process waits for a call's answer. */
const FFMPEG_LOOKED_FOR_AGAIN_WAIT_MILLISECONDS = 3000;
const INPUTS_LISTED_WITHIN_MILLISECONDS = A_LISTING_TAKES_AT_MOST_TICKS * 1000;

export type SoundPrograms = Pick<
  CaptureHostParts,
  'chooseTheSource' | 'listTheInputs' | 'programsFor'
> & {
  /** Gives which ffmpeg runs, or why none does, in words for the log. */
  lookForFfmpeg(): Promise<string>;
};

export type SoundProgramsParts = {
  readonly computer: Computer;
  readonly packedFfmpeg: string | null;
  readonly resourcesFolder: string | null;
  readonly running: Pick<RunningFile, 'programStarted'>;
  readonly log: (line: string) => void;
  readonly monotonicMilliseconds: () => number;
};

export function createSoundPrograms(parts: SoundProgramsParts): SoundPrograms {
  const { computer, packedFfmpeg, resourcesFolder, running, log } = parts;
  const { platform, environment } = computer;
  const lister = createInputLister(
    platform,
    log,
    INPUTS_LISTED_WITHIN_MILLISECONDS,
    parts.monotonicMilliseconds,
  );
  const newestListing = () => lister.newestGood();
  let ffmpeg: string | null = null;

  async function lookForFfmpeg(withinMilliseconds: number): Promise<string> {
    const places = ffmpegPlacesOn(computer, packedFfmpeg, resourcesFolder);
    const found = ffmpegForTheApp(places);
    if (found === null) {
      const why = `no ffmpeg was found: ${whereNoFfmpegWasFound(places)}`;
      log(why);
      return `none: ${why}`;
    }
    const inWords = `${found.path} (${found.from})`;
    try {
      const versionAsked = ['-hide_banner', '-version'];
      const said = await computer.run(found.path, versionAsked, withinMilliseconds);
      log(`ffmpeg is ${inWords}`);
      log(`ffmpeg says: ${versionAndConfiguration(said)}`);
    } catch (error) {
      const why = `${inWords} could not be run: ${shownSafely(messageOf(error))}`;
      log(`no ffmpeg that runs: ${why}`);
      return `none that runs: ${why}`;
    }
    ffmpeg = found.path;
    return inWords;
  }

  return {
    lookForFfmpeg: () => lookForFfmpeg(FFMPEG_VERSION_WAIT_MILLISECONDS),

    async chooseTheSource() {
      if (ffmpeg === null) {
        log('no ffmpeg ran when the capture process started: looking again before refusing');
        await lookForFfmpeg(FFMPEG_LOOKED_FOR_AGAIN_WAIT_MILLISECONDS);
      }
      if (ffmpeg === null) {
        log('asked to prepare a broadcast with no ffmpeg that runs: refused');
        return { refusal: MESSAGE_NO_FFMPEG };
      }
      const setting = environment[INPUT_SETTING] || null;
      if (setting === TEST_TONE) {
        log(`the broadcast reads ${INPUT_SETTING} is ${TEST_TONE}: a tone, with no input read`);
        return { source: THE_TONE };
      }
      const whyTheSettingCannotChoose =
        setting !== null && hasInputs(platform)
          ? whyTheNameCannotBeChosen(platform, setting)
          : null;
      return { setting, whyTheSettingCannotChoose };
    },

    listTheInputs: async () =>
      ffmpeg === null ? { inputs: null, why: 'there is no ffmpeg that runs' } : lister.list(ffmpeg),

    programsFor(_source, readerLog) {
      if (ffmpeg === null) throw new Error('there is no ffmpeg to run');
      const programs = realPrograms(ffmpeg, platform, log, newestListing, readerLog);
      return notedPrograms(programs, wholePathOf(ffmpeg, environment['PATH'] ?? null), running);
    },
  };
}

function versionAndConfiguration(said: string): string {
  const lines = said.split(/\r?\n/);
  const configuration = lines.find((line) => line.startsWith('configuration:'));
  return `${lines[0]}; ${configuration ?? 'no configuration line'}`;
}

/** The setting may give a bare name, which would never be found among the running programs. */
function wholePathOf(program: string, searchPath: string | null): string {
  if (program.includes('/') || program.includes('\\')) return program;
  return placesOnThePath(searchPath, program).find(existsSync) ?? program;
}
