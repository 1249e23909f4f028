/** Which input a broadcast reads and why, and what the screens and the warnings are told of it. */
import { NO_INPUT, type OfferedInput } from '../../../../protocol/captureProtocol.ts';
import { inputsForTheStatus, inputsOffered, type InputIds } from '../../inputs/inputsOffered.ts';
import type { SoundInput } from '../../inputs/soundInputs.ts';
import type { SoundSource } from '../../sound/soundSource.ts';
import { INPUTS_LISTED_EVERY_TICKS, type InputState } from '../../warnings/warningRules.ts';

type Written = {
  /** The test tone is read in place of any input: nothing is listed or offered. */
  readonly tone: boolean;
  /** The name of the input chosen. */
  choice: string | null;
  /** The last listing that gave inputs. */
  listing: readonly SoundInput[];
  /** The input that the reader is told to read. */
  reading: string | null;
  /** Why nothing is read; "read" while something is. */
  nothingBecause: InputState;
  startWaits: WaitingStart | null;
  ticksSinceTheLastListing: number;
  ticksSinceAGoodListing: number;
};

export type BroadcastInputs = Readonly<Written>;

/** A start of a reader that waits for a listing. */
export type WaitingStart = {
  readonly because: 'aFailure' | 'aChoice';
  /** Only a listing with a higher number decides; while this is null, none does. */
  readonly decidedByAListingAfter: number | null;
  readonly retryWaitIsOver: boolean;
  /** The listing that was to decide could not be made. */
  readonly listingFailed: boolean;
};

/** What a start was able to decide: a refusal, or what is read first. */
export type StartDecision =
  | { readonly refusal: string; readonly why: string }
  | { readonly source: SoundSource | null; readonly inputs: BroadcastInputs };

export function inputsFor(tone: boolean, choice: string | null): BroadcastInputs {
  return {
    tone,
    choice,
    listing: [],
    reading: null,
    nothingBecause: tone ? 'read' : 'nothingOffered',
    startWaits: null,
    ticksSinceTheLastListing: 0,
    ticksSinceAGoodListing: 0,
  };
}

export function chooseByName(inputs: Written, name: string): void {
  inputs.choice = name;
}

/** `nothingBecause` counts only while `input` is null. */
export function setWhatIsRead(
  inputs: Written,
  input: string | null,
  nothingBecause: InputState,
): void {
  inputs.reading = input;
  inputs.nothingBecause = input === null ? nothingBecause : 'read';
}

/** True when the inputs are to be listed again now. */
export function countATickToTheNextListing(inputs: Written): boolean {
  inputs.ticksSinceAGoodListing += 1;
  inputs.ticksSinceTheLastListing += 1;
  if (inputs.ticksSinceTheLastListing < INPUTS_LISTED_EVERY_TICKS) return false;
  inputs.ticksSinceTheLastListing = 0;
  return true;
}

export function keepTheListing(inputs: Written, listing: readonly SoundInput[]): void {
  inputs.listing = listing;
  inputs.ticksSinceAGoodListing = 0;
}

export function letAStartWait(
  inputs: Written,
  start: Omit<WaitingStart, 'listingFailed'> | null,
): void {
  inputs.startWaits = start && { ...start, listingFailed: false };
}

export function changeTheWaitingStart(
  inputs: Written,
  change: Partial<Omit<WaitingStart, 'because'>>,
): void {
  if (inputs.startWaits !== null) inputs.startWaits = { ...inputs.startWaits, ...change };
}

export function offeredOf(inputs: BroadcastInputs, ids: InputIds): OfferedInput[] {
  return inputs.tone ? [] : inputsOffered(inputs.listing, ids);
}

/** Includes the inputs that cannot be chosen by their names. */
export function namesListed(inputs: BroadcastInputs): string[] {
  return inputs.listing.map((input) => input.name);
}

export function namesOffered(inputs: BroadcastInputs, ids: InputIds): string[] {
  return offeredOf(inputs, ids).map((input) => input.name);
}

export function inputStateOf(inputs: BroadcastInputs): InputState {
  if (inputs.tone) return 'read';
  if (inputs.startWaits !== null) {
    return inputs.startWaits.listingFailed ? 'notListed' : 'waitingToStart';
  }
  return inputs.reading === null ? inputs.nothingBecause : 'read';
}

/**
 * The input being read while it is listed and its name can no longer choose it. Its reader is left
 * running, but no reader is ever started on the name.
 */
export function heldWhileListed(inputs: BroadcastInputs, ids: InputIds): string | null {
  const reading = inputs.startWaits === null && !inputs.tone ? inputs.reading : null;
  if (reading === null || namesOffered(inputs, ids).includes(reading)) return null;
  return namesListed(inputs).includes(reading) ? reading : null;
}

/** The status's three fields about inputs. */
export function inputsAsTold(
  inputs: BroadcastInputs,
  ids: InputIds,
  readerBlockedOnWindows: boolean,
): { inputs: OfferedInput[]; inputChosen: number; inputInUse: number } {
  const told = inputs.tone
    ? []
    : inputsForTheStatus(inputs.listing, ids, heldWhileListed(inputs, ids));
  const idOf = (name: string | null) => told.find((input) => input.name === name)?.id ?? NO_INPUT;
  // A reader that Windows turns away ends within the second, and would flicker in and out of use.
  const readerRuns = inputs.startWaits === null && !readerBlockedOnWindows;
  return {
    inputs: told,
    inputChosen: idOf(inputs.choice),
    inputInUse: readerRuns ? idOf(inputs.reading) : NO_INPUT,
  };
}
