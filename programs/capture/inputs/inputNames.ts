/**
 * Which names ffmpeg would turn back into the input that they came from. A name that could open
 * another microphone is never offered and never read.
 */

/** The systems whose sound inputs ffmpeg can list and read. */
export type SystemWithInputs = 'darwin' | 'win32';

export function hasInputs(platform: string): platform is SystemWithInputs {
  return platform === 'darwin' || platform === 'win32';
}

/** Why a name can never choose its input, whatever other inputs there are; or null. */
export function whyTheNameCannotBeChosen(platform: SystemWithInputs, name: string): string | null {
  if (name === '') return 'it has no name';
  if (name.includes(':')) return 'ffmpeg would cut the name at its colon';
  if (platform === 'win32') return null;
  if (/^\s*[+-]?\d/.test(name)) {
    return "ffmpeg would take the number at the start of the name for the input's place in its list";
  }
  if (name.startsWith('default')) {
    return 'ffmpeg opens the system\'s default input for any name that begins "default"';
  }
  if (name.startsWith('none')) {
    return 'ffmpeg takes a name that begins "none" to mean no input';
  }
  return null;
}

/** A reason or null for each name of one listing, in its order. */
export function whyEachInputCannotBeChosen(
  platform: SystemWithInputs,
  names: readonly string[],
): (string | null)[] {
  return names.map((name, place) => {
    const ofItsOwn = whyTheNameCannotBeChosen(platform, name);
    if (ofItsOwn !== null) return ofItsOwn;
    const others = names.toSpliced(place, 1);
    if (others.includes(name)) {
      return 'another input has the same name, so the name does not say which is meant';
    }
    if (platform === 'win32') return null;
    // Its place in the list does not matter: the order can change as devices are unplugged.
    const longer = others.find((other) => other.startsWith(name));
    return longer === undefined
      ? null
      : `ffmpeg opens the first input whose name begins with this one, and "${longer}" does`;
  });
}
