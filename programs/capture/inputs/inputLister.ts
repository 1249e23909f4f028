/** Lists the sound inputs within a time limit, and logs ffmpeg's own list whenever it changes. */
import { messageOf } from '../../shared/errors.ts';
import { realTimers, type Timers } from '../../../tools/timers.ts';
import { hasInputs } from './inputNames.ts';
import {
  listSoundInputs,
  withoutFfmpegsAddresses,
  type InputsRead,
  type SoundInput,
} from './soundInputs.ts';

export type InputLister = {
  /** One listing at a time. `why` is empty when it gave inputs. */
  list(ffmpegPath: string): Promise<{ inputs: readonly SoundInput[] | null; why: string }>;
  /** The inputs of the last listing that did not fail. */
  newestGood(): readonly SoundInput[] | null;
};

export function createInputLister(
  platform: string,
  logLine: (line: string) => void,
  withinMilliseconds: number,
  monotonicMilliseconds: () => number,
  timers: Timers = realTimers,
): InputLister {
  let newestGood: readonly SoundInput[] | null = null;
  let lastLoggedWhole: string | null = null;

  async function listInTime(ffmpegPath: string): Promise<InputsRead | { why: string }> {
    if (!hasInputs(platform)) {
      return { why: `inputs can be read only on a Mac or on Windows, and this is ${platform}` };
    }
    const ending = new AbortController();
    const timeIsUp = Promise.withResolvers<{ why: string }>();
    const stopWaiting = timers.after(withinMilliseconds, () => {
      const why = `ffmpeg did not list them within ${withinMilliseconds} ms, and was ended`;
      timeIsUp.resolve({ why });
      ending.abort();
    });
    try {
      const listed = listSoundInputs(ffmpegPath, platform, ending.signal);
      return await Promise.race([listed, timeIsUp.promise]);
    } catch (error) {
      return { why: messageOf(error) };
    } finally {
      stopWaiting();
    }
  }

  /**
   * ffmpeg's text is logged whole: the code that reads it follows the documentation, which may
   * differ.
   */
  function logTheListing({ inputs, listing }: InputsRead, milliseconds: number): void {
    const text = withoutFfmpegsAddresses(listing);
    if (text === lastLoggedWhole) {
      logLine(
        `ffmpeg listed ${inputs.length} inputs in ${milliseconds} ms, as in the listing last logged`,
      );
      return;
    }
    lastLoggedWhole = text;
    logLine(`ffmpeg's own list of inputs, as it wrote it:\n${listing}`);
    logLine(`inputs read from it: ${inputs.map(inWords).join(', ') || 'none'}`);
    logLine(`that listing took ${milliseconds} ms`);
  }

  return {
    async list(ffmpegPath) {
      const began = monotonicMilliseconds();
      const listed = await listInTime(ffmpegPath);
      const milliseconds = Math.round(monotonicMilliseconds() - began);
      if ('why' in listed) {
        logLine(`the inputs could not be listed, in ${milliseconds} ms: ${listed.why}`);
        return { inputs: null, why: listed.why };
      }
      newestGood = listed.inputs;
      logTheListing(listed, milliseconds);
      return { inputs: listed.inputs, why: '' };
    },
    newestGood: () => newestGood,
  };
}

function inWords({ name, whyItCannotBeChosen }: SoundInput): string {
  return whyItCannotBeChosen === null
    ? `"${name}"`
    : `"${name}" (cannot be chosen: ${whyItCannotBeChosen})`;
}
