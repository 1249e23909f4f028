/**
 * Changing the microphone: the officer picks one from the list and confirms it, and the capture
 * then says whether it has changed. The list is open while there is something to pick or to read.
 */

export type MicrophoneChoice = {
  picked: number | null;
  /** True once the capture was told, until it says that it has changed. */
  isConfirmed: boolean;
  /** The microphone that the capture kept when it was told to change. */
  stayedWith: { chosen: number | null } | null;
  /** The microphone in use when the officer opened the list. */
  openedOver: number | null;
};

/** What the capture says about its microphones. */
export type MicrophonesNow = { chosen: number | null; offered: readonly number[] };

export const NOTHING_PICKED: MicrophoneChoice = {
  picked: null,
  isConfirmed: false,
  stayedWith: null,
  openedOver: null,
};

/**
 * Drops what is out of date, because the capture changed the microphone or one was unplugged. Keep
 * the result, so that an old choice can't come back later.
 */
export function choiceNow(choice: MicrophoneChoice, now: MicrophonesNow): MicrophoneChoice {
  const { picked, stayedWith, openedOver } = choice;
  const isWaiting = picked !== null && picked !== now.chosen && now.offered.includes(picked);
  const stays = stayedWith !== null && stayedWith.chosen === now.chosen;
  const staysOpen = openedOver !== null && (now.chosen ?? openedOver) === openedOver;
  const holds =
    isWaiting === (picked !== null) &&
    stays === (stayedWith !== null) &&
    staysOpen === (openedOver !== null);
  if (holds) return choice;
  return {
    picked: isWaiting ? picked : null,
    isConfirmed: isWaiting && choice.isConfirmed,
    stayedWith: stays ? stayedWith : null,
    openedOver: staysOpen ? openedOver : null,
  };
}

export function isListOpen(choice: MicrophoneChoice, { chosen }: MicrophonesNow): boolean {
  const { picked, stayedWith, openedOver } = choice;
  return chosen === null || picked !== null || stayedWith !== null || openedOver !== null;
}

export function pick(choice: MicrophoneChoice, picked: number): MicrophoneChoice {
  return { ...choice, picked, isConfirmed: false, stayedWith: null };
}

/** Call this when the capture takes too long: its microphone is then taken as its answer. */
export function giveUpWaiting(choice: MicrophoneChoice, chosen: number | null): MicrophoneChoice {
  return { ...choice, picked: null, isConfirmed: false, stayedWith: { chosen } };
}
