/** The input that a broadcast begins with, and the officer's choice of another while it runs. */
import { NO_INPUT, type CaptureAnswer } from '../../../../protocol/captureProtocol.ts';
import {
  INPUT_SETTING,
  MESSAGE_INPUTS_NOT_READ,
  MESSAGE_NO_INPUT,
  readTheChoice,
} from '../../inputs/inputChoice.ts';
import { whatIsRead } from '../../inputs/whichInput.ts';
import {
  A_LISTING_IS_ON_TIME_WITHIN_TICKS,
  INPUTS_LISTED_EVERY_TICKS,
} from '../../warnings/warningRules.ts';
import {
  heldWhileListed,
  inputsFor,
  keepTheListing,
  letAStartWait,
  namesOffered,
  offeredOf,
  setWhatIsRead,
  type StartDecision,
} from '../broadcast/broadcastInputs.ts';
import type { HostBroadcast } from '../broadcast/hostBroadcast.ts';
import type { SourceChoice } from '../captureHostParts.ts';
import type { Host } from '../host.ts';
import { listTheInputs, listTheInputsAsTheyAreNow } from './listings.ts';
import {
  keepAsTheChoice,
  readNow,
  sayWhyTheChoiceIsNotOffered,
  sourceNamed,
} from './whatIsReadNow.ts';
import { statusOf } from '../status.ts';

/** A meeting carried on is never refused for want of an input: it begins reading nothing. */
export async function decideAtTheStart(
  host: Host,
  choice: SourceChoice,
  carryingOn: boolean,
): Promise<StartDecision> {
  const { log } = host.parts;
  if ('refusal' in choice) return { refusal: choice.refusal, why: 'no ffmpeg can be run' };
  if ('source' in choice) return { source: choice.source, inputs: inputsFor(true, null) };

  const inputs = inputsFor(false, await nameOfTheChoice(host, choice));
  const { inputs: listing, why } = await listTheInputs(host);
  if (listing === null) {
    if (!carryingOn) {
      return { refusal: MESSAGE_INPUTS_NOT_READ, why: `the inputs could not be listed: ${why}` };
    }
    log(
      `the inputs could not be listed (${why}): the meeting is carried on reading nothing, and they are listed again every ${INPUTS_LISTED_EVERY_TICKS} ticks`,
    );
    return { source: null, inputs: { ...inputs, nothingBecause: 'notListed' } };
  }
  keepTheListing(inputs, listing);
  const decision = whatIsRead(inputs.choice, namesOffered(inputs, host.inputIds), null);
  sayWhyTheChoiceIsNotOffered(host, inputs, decision);
  if (decision.read === null) {
    if (decision.because === 'nothingOffered' && !carryingOn) {
      return { refusal: MESSAGE_NO_INPUT, why: decision.why };
    }
    log(`the broadcast reads nothing: ${decision.why}`);
    setWhatIsRead(inputs, null, decision.because);
    return { source: null, inputs };
  }
  if (decision.takenAsTheChoice) keepAsTheChoice(host, inputs, decision.read);
  log(`the broadcast reads the input "${decision.read}": ${decision.why}`);
  setWhatIsRead(inputs, decision.read, 'read');
  return { source: sourceNamed(decision.read), inputs };
}

async function nameOfTheChoice(
  host: Host,
  {
    setting,
    whyTheSettingCannotChoose,
  }: Exclude<SourceChoice, { refusal: string } | { source: unknown }>,
): Promise<string | null> {
  const { runFolder, log } = host.parts;
  // Read in its turn, so that a choice made a moment ago is already kept.
  if (setting === null) return host.choicesInTurn(() => readTheChoice(runFolder, log));
  const butNotThisOne =
    whyTheSettingCannotChoose === null
      ? ''
      : `, which cannot choose an input (${whyTheSettingCannotChoose}), so it is never listed and nothing is read in its place`;
  log(`${INPUT_SETTING} names "${setting}", which stands in for the input kept${butNotThisOne}`);
  return setting;
}

export function chooseInput(host: Host, broadcast: HostBroadcast, given: number): CaptureAnswer {
  const { inputs } = broadcast;
  const { log } = host.parts;
  const offered = offeredOf(inputs, host.inputIds).find(({ id }) => id === given);
  const held = heldWhileListed(inputs, host.inputIds);
  if (given === NO_INPUT) {
    log(
      'asked to let the computer choose the input: a computer does not choose one, so nothing changes',
    );
  } else if (offered === undefined && held !== null && host.inputIds.idOf(held) === given) {
    log(
      `the officer chose "${held}", which is read already and held while it is listed, though its name cannot choose it now: nothing changes`,
    );
  } else if (offered === undefined) {
    log(
      `asked to choose the input ${JSON.stringify(given)}, which is not offered now: nothing changes`,
    );
  } else if (inputs.choice === offered.name && inputs.reading === offered.name) {
    log(
      `the officer chose "${offered.name}", which is the input chosen and read already: nothing changes`,
    );
  } else {
    choose(host, broadcast, offered.name);
  }
  return { ok: true, status: statusOf(host, broadcast) };
}

function choose(host: Host, broadcast: HostBroadcast, name: string): void {
  const { inputs } = broadcast;
  const { log } = host.parts;
  log(`the officer chose the input "${name}"`);
  keepAsTheChoice(host, inputs, name);
  // A change of input is no failure, so a start that waited for the last one is dropped.
  letAStartWait(inputs, null);
  const aSwitch = { aStartWaited: false, asASwitch: true };
  if (inputs.ticksSinceAGoodListing <= A_LISTING_IS_ON_TIME_WITHIN_TICKS) {
    const reasoning = 'the officer chose it';
    readNow(host, broadcast, name, { ...aSwitch, nothingBecause: 'read', reasoning });
    return;
  }
  log(
    `the last listing that gave inputs is ${inputs.ticksSinceAGoodListing} ticks old, so the inputs are listed first, and "${name}" is read only if that listing shows it`,
  );
  letAStartWait(inputs, {
    because: 'aChoice',
    decidedByAListingAfter: host.listingsBegun,
    retryWaitIsOver: true,
  });
  listTheInputsAsTheyAreNow(host);
  readNow(host, broadcast, null, {
    ...aSwitch,
    nothingBecause: 'waitingToStart',
    reasoning: 'the officer chose another, which waits for a listing',
  });
}
