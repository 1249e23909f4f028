/**
 * Changing the microphone: one is picked from the list, the pick is confirmed, and the capture then
 * says whether it took it. The list is open while there is something to pick or to say.
 */

export type MicrophoneChoice = {
  picked: number | null;
  /** The capture was told, and has yet to say that it changed. */
  isConfirmed: boolean;
  /** What the capture stayed with when it was told of another. */
  stayedWith: { chosen: number | null } | null;
  /** The list was opened by its button, over this one. */
  openedOver: number | null;
};

/** As the capture has it. */
export type MicrophonesNow = { chosen: number | null; offered: readonly number[] };

export const NOTHING_PICKED: MicrophoneChoice = {
  picked: null,
  isConfirmed: false,
  stayedWith: null,
  openedOver: null,
};

/**
 * Without what no longer holds, as the capture changed the microphone, or one was unplugged. It is
 * kept so: what came to nothing must not hold again later.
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

/** Nobody waits longer: the capture is taken at its word. */
export function giveUpWaiting(choice: MicrophoneChoice, chosen: number | null): MicrophoneChoice {
  return { ...choice, picked: null, isConfirmed: false, stayedWith: { chosen } };
}
