/** The computer's sound inputs, read out of the list of devices that ffmpeg writes for a person. */
import { spawn } from 'node:child_process';
import { whyEachInputCannotBeChosen, type SystemWithInputs } from './inputNames.ts';

export type SoundInput = {
  /** Exactly as ffmpeg wrote it, spaces and all, as ffmpeg compares it. */
  readonly name: string;
  /** Null when the name can choose the input. */
  readonly whyItCannotBeChosen: string | null;
};

/** The inputs in ffmpeg's order, and the text that they were read from. */
export type InputsRead = { readonly inputs: readonly SoundInput[]; readonly listing: string };

/** Enough for hundreds of devices. An ffmpeg that writes more is not listing inputs. */
const LONGEST_LISTING_BYTES = 64 * 1024;

function listingArgumentsFor(platform: SystemWithInputs): readonly string[] {
  return platform === 'darwin'
    ? ['-hide_banner', '-f', 'avfoundation', '-list_devices', 'true', '-i', '']
    : ['-hide_banner', '-f', 'dshow', '-list_devices', 'true', '-i', 'dummy'];
}

/** Fails when ffmpeg cannot be started, and when it is ended by `ending`. */
export function listSoundInputs(
  ffmpegPath: string,
  platform: SystemWithInputs,
  ending: AbortSignal,
): Promise<InputsRead> {
  return new Promise((resolve, reject) => {
    const ffmpeg = spawn(ffmpegPath, listingArgumentsFor(platform), {
      stdio: ['ignore', 'ignore', 'pipe'],
      windowsHide: true,
      signal: ending,
      // An ffmpeg that is stuck in the system's own device calls heeds no gentler signal.
      killSignal: 'SIGKILL',
    });
    const fail = (why: string) => reject(new Error(`the inputs could not be listed: ${why}`));
    const written: Buffer[] = [];
    let bytesWritten = 0;
    ffmpeg.on('error', (error) => fail(error.message));
    // A process that has run out of file handles gets no error stream; the error event tells of
    // that.
    ffmpeg.stderr?.on('data', (bytes: Buffer) => {
      written.push(bytes);
      bytesWritten += bytes.length;
      if (bytesWritten <= LONGEST_LISTING_BYTES) return;
      ffmpeg.kill('SIGKILL');
      fail(`ffmpeg wrote more than ${LONGEST_LISTING_BYTES} bytes`);
    });
    ffmpeg.on('close', (code, signal) => {
      const listing = Buffer.concat(written).toString();
      // Inputs that a crash left out would be taken for unplugged, even a microphone in use.
      if (signal !== null || isACrashOnWindows(code) || !listing.endsWith('\n')) {
        fail('ffmpeg ended before it had listed them');
      } else resolve(readSoundInputs(platform, listing));
    });
  });
}

/**
 * Windows has no signals: a program that crashed ends with the code of the fault, such as
 * 0xC0000005.
 */
function isACrashOnWindows(code: number | null): boolean {
  // Other codes say nothing: ffmpeg always ends a listing as a failure to open its input.
  return code !== null && code >= 0xc0000000 && code < 0xd0000000;
}

export function readSoundInputs(platform: SystemWithInputs, listing: string): InputsRead {
  const lines = listing.split(/\r?\n/);
  const names = platform === 'darwin' ? namesOnAMac(lines) : namesOnWindows(lines);
  const reasons = whyEachInputCannotBeChosen(platform, names);
  const inputs = names.map((name, place) => ({
    name,
    whyItCannotBeChosen: reasons[place] ?? null,
  }));
  return { inputs, listing };
}

/**
 * Each ffmpeg writes new addresses before its lines, though nothing else has changed. Newer Macs put
 * the time and the process before a line of their own.
 */
export function withoutFfmpegsAddresses(text: string): string {
  return text
    .replaceAll(/ @ (?:0x[0-9a-f]+|[0-9a-f]{8,16})\]/gi, ' @ ]')
    .replaceAll(/^\d{4}-\d\d-\d\d \S+ ffmpeg\[\w+:\w+\]/gm, 'ffmpeg[]');
}

// A name may hold any character, so the expressions below let a dot stand for line separators too:
// an input left out of the list could be the one that another's name opens.

function namesOnAMac(lines: readonly string[]): string[] {
  const names: string[] = [];
  let areSoundDevices = false;
  for (const text of textsBehind(['[AVFoundation'], lines)) {
    if (text.includes('AVFoundation audio devices')) areSoundDevices = true;
    else if (text.includes('AVFoundation video devices')) areSoundDevices = false;
    else if (areSoundDevices) {
      const name = /^\[\d+\] (.+)$/s.exec(text)?.[1];
      if (name !== undefined) names.push(name);
    }
  }
  return names;
}

function namesOnWindows(lines: readonly string[]): string[] {
  const names: string[] = [];
  let areSoundDevices = false;
  // Newer versions of ffmpeg begin these lines with the input being opened, not with "dshow".
  for (const text of textsBehind(['[dshow', '[in#'], lines)) {
    // Older versions list the devices under headings; newer ones say behind each name what it is.
    if (text.includes('DirectShow audio devices')) areSoundDevices = true;
    else if (text.includes('DirectShow video devices')) areSoundDevices = false;
    else if (!/^\s*Alternative name ".*"\s*$/s.test(text)) {
      const [, name, kinds] = /^\s*"(.*)"(?:\s+\(([^()]*)\))?\s*$/s.exec(text) ?? [];
      const isASoundInput = kinds === undefined ? areSoundDevices : kinds.includes('audio');
      if (name !== undefined && isASoundInput) names.push(name);
    }
  }
  return names;
}

/** What follows ffmpeg's own prefix on the lines that begin with one of these. */
function textsBehind(prefixes: readonly string[], lines: readonly string[]): string[] {
  return lines
    .filter((line) => prefixes.some((prefix) => line.startsWith(prefix)) && line.includes('] '))
    .map((line) => line.slice(line.indexOf('] ') + 2));
}
