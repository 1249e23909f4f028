/**
 * Stands between the room and the encoder: nothing that is said before the meeting starts gets
 * past. Once the gate is open, silence or the adjournment sound can take the room's place without a
 * break.
 */
import { BYTES_IN_A_SAMPLE, type FrameOrigin } from '../../shared/sound/soundFormat.ts';

/** What stands in for the room once the gate is open; null gives the room as it is. */
export type RoomReplacement = 'silence' | 'adjournmentSound' | null;

export type SilenceGate = {
  open(): void;
  close(): void;
  replaceTheRoom(replacement: RoomReplacement): void;
  /**
   * Gives as many samples as it was given, and where they come from. The given samples are not
   * changed.
   */
  pass(samples: Uint8Array): { samples: Uint8Array; from: FrameOrigin };
};

const REPLACEMENT_IN_WORDS = {
  silence: 'replaced by silence',
  adjournmentSound: 'replaced by the adjournment sound',
} as const;

export function createSilenceGate(
  adjournmentSamples: Uint8Array | null,
  logChange: (whatChanged: string) => void,
): SilenceGate {
  const adjournmentSound = createLoop(adjournmentSamples ?? new Uint8Array());
  let isOpen = false;
  let replacement: RoomReplacement = null;

  function replaced(samples: Uint8Array): Uint8Array {
    if (replacement === null) return samples;
    if (replacement === 'adjournmentSound') return adjournmentSound.next(samples.length);
    return new Uint8Array(samples.length);
  }

  return {
    open() {
      if (isOpen) return;
      isOpen = true;
      logChange('the gate opened');
    },
    close() {
      if (!isOpen) return;
      isOpen = false;
      logChange('the gate closed');
    },
    replaceTheRoom(next) {
      if (next === replacement) return;
      const before = replacement;
      if (next === 'adjournmentSound') adjournmentSound.goToItsStart();
      replacement = next;
      logChange(`the room is ${inWords(next)} from now, in place of ${inWords(before)},`);
    },
    pass: (samples) =>
      isOpen
        ? { samples: replaced(samples), from: 'room' }
        : { samples: new Uint8Array(samples.length), from: 'silence' },
  };
}

function inWords(replacement: RoomReplacement): string {
  return replacement === null ? 'given as it is' : REPLACEMENT_IN_WORDS[replacement];
}

/** Repeats a sound without a break. A sound of no samples gives zeros. */
function createLoop(sound: Uint8Array) {
  // Half a sample at the end would turn all that follows into noise.
  const wholeSamples = sound.subarray(0, sound.length - (sound.length % BYTES_IN_A_SAMPLE));
  let place = 0;
  return {
    goToItsStart: () => void (place = 0),
    next(byteCount: number): Uint8Array {
      const bytes = new Uint8Array(byteCount);
      if (wholeSamples.length === 0) return bytes;
      for (let at = 0; at < byteCount;) {
        const stretch = wholeSamples.subarray(place, place + byteCount - at);
        bytes.set(stretch, at);
        at += stretch.length;
        place = (place + stretch.length) % wholeSamples.length;
      }
      return bytes;
    },
  };
}
