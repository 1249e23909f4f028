/** The computer's inputs, listed again and again for as long as a broadcast runs, once at a time. */
import { messageOf } from '../../../shared/errors.ts';
import { inForce } from '../../warnings/warningRules.ts';
import {
  changeTheWaitingStart,
  heldWhileListed,
  countATickToTheNextListing,
  keepTheListing,
  type WaitingStart,
} from '../broadcast/broadcastInputs.ts';
import type { HostBroadcast } from '../broadcast/hostBroadcast.ts';
import type { InputsListed } from '../captureHostParts.ts';
import type { Host } from '../host.ts';
import { factsOf, workOutTheWarnings } from './soundAndWarnings.ts';
import { decideWhatIsRead } from './whatIsReadNow.ts';
import { tellTheScreens } from '../status.ts';

export function listTheInputsWhenDue(host: Host, { inputs }: HostBroadcast): void {
  if (!inputs.tone && countATickToTheNextListing(inputs)) void listTheInputs(host);
}

/** Each listing runs an ffmpeg, so whoever asks while one is under way is given that one. */
export function listTheInputs(host: Host): Promise<InputsListed> {
  return (host.listingUnderWay ??= beginAListing(host));
}

/** For a start that waits: a listing already under way may show what was there before. */
export function listTheInputsAsTheyAreNow(host: Host): void {
  if (host.listingUnderWay === null) void listTheInputs(host);
  else host.anotherListingOwed = true;
}

async function beginAListing(host: Host): Promise<InputsListed> {
  host.listingsBegun += 1;
  const number = host.listingsBegun;
  const listed = await listOrSayWhy(host);
  host.listingUnderWay = null;
  const broadcast = host.broadcast;
  if (broadcast !== null && broadcast.ending.because === null && !broadcast.inputs.tone) {
    takeTheListing(host, broadcast, number, listed);
  }
  if (host.anotherListingOwed) {
    host.anotherListingOwed = false;
    void listTheInputs(host);
  }
  return listed;
}

async function listOrSayWhy(host: Host): Promise<InputsListed> {
  try {
    return await host.parts.listTheInputs();
  } catch (error) {
    return { inputs: null, why: messageOf(error) };
  }
}

function takeTheListing(
  host: Host,
  broadcast: HostBroadcast,
  number: number,
  listed: InputsListed,
): void {
  const { inputs } = broadcast;
  const waiting = inputs.startWaits;
  const decides = number > (waiting?.decidedByAListingAfter ?? Infinity);
  if (listed.inputs === null) {
    if (waiting !== null && decides) theDecidingListingFailed(host, broadcast, waiting);
    return;
  }
  const heldBefore = heldWhileListed(inputs, host.inputIds);
  keepTheListing(inputs, listed.inputs);
  if (waiting !== null && !decides) {
    tellTheScreens(host);
    return;
  }
  changeTheWaitingStart(inputs, { listingFailed: false });
  decideWhatIsRead(
    host,
    broadcast,
    waiting === null ? 'a listing' : theListingThatDecides(waiting),
  );
  const held = heldWhileListed(inputs, host.inputIds);
  if (held !== null && held !== heldBefore) {
    host.parts.log(
      `the input "${held}" is listed, but cannot be chosen by its name now: its reader is left running, and no reader is started again on that name`,
    );
  }
}

/** The last good listing stays in force, and the start goes on waiting. */
function theDecidingListingFailed(
  host: Host,
  broadcast: HostBroadcast,
  waiting: WaitingStart,
): void {
  if (waiting.listingFailed) return;
  changeTheWaitingStart(broadcast.inputs, { listingFailed: true });
  const isBlocked = inForce(factsOf(host, broadcast)).includes('microphoneBlocked');
  host.parts.log(
    `${theListingThatDecides(waiting)} could not be made: no reader is started until one can, and ${isBlocked ? 'microphoneBlocked' : 'silenced'} stands`,
  );
  workOutTheWarnings(host, broadcast);
  tellTheScreens(host);
}

function theListingThatDecides({ because }: WaitingStart): string {
  return because === 'aFailure'
    ? 'the listing made since the reader failed'
    : 'the listing made since the officer chose';
}
