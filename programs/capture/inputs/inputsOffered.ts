/** The inputs that the screens are offered, each by an id that it keeps as devices come and go. */
import { NO_INPUT, type OfferedInput } from '../../../protocol/captureProtocol.ts';
import type { SoundInput } from './soundInputs.ts';

export type InputIds = {
  /** A name not met before gets the next id. */
  idOf(name: string): number;
  nameOf(id: number): string | null;
};

export function createInputIds(): InputIds {
  const names: string[] = [];
  const firstId = NO_INPUT + 1;
  return {
    idOf(name) {
      const place = names.indexOf(name);
      return firstId + (place === -1 ? names.push(name) - 1 : place);
    },
    nameOf: (id) => names[id - firstId] ?? null,
  };
}

/** In the order in which the names were first met: ffmpeg's own order changes with the devices. */
export function inputsOffered(listing: readonly SoundInput[], ids: InputIds): OfferedInput[] {
  return listing
    .filter((input) => input.whyItCannotBeChosen === null)
    .map((input) => offered(input.name, ids))
    .sort((one, other) => one.id - other.id);
}

/**
 * The inputs offered, and the one being read though its name can no longer choose it, so that the
 * screens go on showing it in use.
 */
export function inputsForTheStatus(
  listing: readonly SoundInput[],
  ids: InputIds,
  heldWhileListed: string | null,
): OfferedInput[] {
  const inputs = inputsOffered(listing, ids);
  if (heldWhileListed === null || inputs.some((input) => input.name === heldWhileListed)) {
    return inputs;
  }
  return [...inputs, offered(heldWhileListed, ids)].sort((one, other) => one.id - other.id);
}

function offered(name: string, ids: InputIds): OfferedInput {
  return { id: ids.idOf(name), kind: 'other', name };
}
