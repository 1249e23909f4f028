/**
 * Reads what the screens' requests came with. A window can send anything, so each reader gives a new
 * record of what it read and nothing else, or refuses: a fault of the screens, never an answer for the
 * officer.
 */
import {
  isACouncilName,
  NO_INPUT,
  STOP_ASKED_FROM,
  type BroadcastToPrepare,
  type NetworkCheckRequest,
  type PublishTo,
  type StopAskedFrom,
} from '../../../protocol/captureProtocol.ts';
import {
  OVER_BECAUSE,
  type MeetingChosen,
  type OverBecause,
  type WhoDecided,
} from '../../../protocol/finishProtocol.ts';
import { isARecord, isOneOf } from '../../../protocol/records.ts';
import { isAnId } from '../../recordings/recordingsFolder.ts';
import { whyTheAddressesMayNotBeAsked } from '../../shared/servers/finishingAddresses.ts';

/**
 * What fieldsOf lets through: a record whose values are still unknown, so each has to be checked
 * before it is returned.
 */
type Fields = Record<string, unknown>;

/**
 * Each of these starts a refusal. The readers of single fields add what was wrong after a colon,
 * as in "Refused: not a broadcast to prepare: no council".
 */
const NOT_A_BROADCAST = 'Refused: not a broadcast to prepare';
const NOT_WHERE_TO_SEND = 'Refused: not where to send a broadcast';
const NOT_A_RECORDING = 'Refused: not a recording';
const NOT_A_REASON = 'Refused: not a reason a recording is over';
const NOT_A_VORBELS_ADDRESS = 'Refused: not an address for vorbels';
const NOT_AN_INPUT = 'Refused: not an input';
const NOT_A_BATTERY_LEVEL = 'Refused: not a battery level';
const NOT_A_COUNCIL = 'Refused: not a council';
const NOT_A_PERSON = 'Refused: not who decided';
const NOT_A_MEETING = 'Refused: not a meeting';
const NOT_A_NUMBER_OF_SECONDS = 'Refused: not a whole number of seconds';

const LONGEST_NAME = 200;
const HIGHEST_PERCENT = 100;

/**
 * Reads the fields one after another and throws at the first that can't be read, so with several
 * odd fields only one is named, the meeting before the others.
 */
export function broadcastToPrepare(given: unknown): BroadcastToPrepare {
  const fields = fieldsOf(given, NOT_A_BROADCAST);
  const { meetingId } = fields;
  // Number.isInteger is false for text, so '12' is refused and not converted; 2.5 fails here too,
  // and 0 and -3 fail the second half. It doesn't narrow the type, hence the Number calls.
  if (!Number.isInteger(meetingId) || Number(meetingId) <= 0) {
    throw new Error(`${NOT_A_BROADCAST}: no meeting`);
  }
  // A missing or null title becomes ''. Fields that aren't named here are left behind.
  return {
    vorbelsAddress: neededTextIn(fields, 'vorbelsAddress', NOT_A_BROADCAST),
    council: neededTextIn(fields, 'council', NOT_A_BROADCAST),
    meetingId: Number(meetingId),
    meetingTitle: textOrNoneIn(fields, 'meetingTitle', NOT_A_BROADCAST) ?? '',
    ...whereToSendIn(fields, NOT_A_BROADCAST),
  };
}

export function publishToGiven(given: unknown): PublishTo {
  return whereToSendIn(fieldsOf(given, NOT_WHERE_TO_SEND), NOT_WHERE_TO_SEND);
}

/** Never refused: a Stop must not fail for want of a word. */
export function stopAsGiven(
  leavingOutTheUnconfirmed: unknown,
  askedFrom: unknown,
): { leavingOutTheUnconfirmed: boolean; askedFrom: StopAskedFrom } {
  // Only the boolean true counts, so 'true' and 1 both give false. A place that isn't in
  // STOP_ASKED_FROM turns into 'broadcastPage' and doesn't throw.
  return {
    leavingOutTheUnconfirmed: leavingOutTheUnconfirmed === true,
    askedFrom: isOneOf(STOP_ASKED_FROM, askedFrom) ? askedFrom : 'broadcastPage',
  };
}

export function recordingGiven(given: unknown): string {
  if (!isAnId(given)) throw new Error(NOT_A_RECORDING);
  return given;
}

export function becauseGiven(given: unknown): OverBecause | null {
  // No reason is a valid answer and goes on as null, but a word outside OVER_BECAUSE throws and is
  // not taken for none.
  if (given === undefined || given === null) return null;
  if (!isOneOf(OVER_BECAUSE, given)) throw new Error(NOT_A_REASON);
  return given;
}

export function vorbelsAddressGiven(given: unknown): string {
  // Checks only that there is some text, not what form it has.
  if (typeof given !== 'string' || given === '') throw new Error(NOT_A_VORBELS_ADDRESS);
  return given;
}

/** Whether it is offered is the capture's to say. */
export function inputGiven(given: unknown): number {
  // NO_INPUT is itself accepted, as the lowest number that passes.
  if (!isASafeWholeNumber(given) || given < NO_INPUT) throw new Error(NOT_AN_INPUT);
  return given;
}

export function batteryPercentGiven(given: unknown): number | null {
  // An unknown level is no fault and goes on as null.
  if (given === undefined || given === null) return null;
  // Both ends are allowed: 0 and 100 pass, while -1, 101 and 50.5 throw.
  if (!isASafeWholeNumber(given) || given < 0 || given > HIGHEST_PERCENT) {
    throw new Error(NOT_A_BATTERY_LEVEL);
  }
  return given;
}

export function councilGiven(given: unknown): string {
  if (!isACouncilName(given)) throw new Error(NOT_A_COUNCIL);
  return given;
}

export function personGiven(given: unknown): WhoDecided {
  const { person, name } = fieldsOf(given, NOT_A_PERSON);
  // A name of 200 characters passes, one of 201 doesn't. It isn't trimmed, so a single space
  // counts as a name.
  const isAName = typeof name === 'string' && name.length >= 1 && name.length <= LONGEST_NAME;
  if (!isAnIdOfTheServer(person) || !isAName) throw new Error(NOT_A_PERSON);
  return { person, name };
}

export function meetingGiven(given: unknown): MeetingChosen {
  // The default replaces only undefined, and null passes as it is, so both end as null. In
  // broadcastToPrepare a missing title becomes '' instead.
  const { meetingId, meetingTitle = null } = fieldsOf(given, NOT_A_MEETING);
  const isATitle = meetingTitle === null || typeof meetingTitle === 'string';
  if (!isAnIdOfTheServer(meetingId) || !isATitle) throw new Error(NOT_A_MEETING);
  return { meetingId, meetingTitle };
}

/** The capture holds it within what a test may last. */
export function secondsGiven(given: unknown): number {
  // The sign isn't looked at: -20 passes, 10.5 doesn't.
  if (!isASafeWholeNumber(given)) throw new Error(NOT_A_NUMBER_OF_SECONDS);
  return given;
}

export type NetworkCheckRules = {
  /** Of the vorbels that the main process itself talks to. */
  readonly vorbelsAddress: string;
  readonly developmentRun: boolean;
};

/** The officer gets an answer also where it may not be passed on, and the log gets the reason. */
export function networkCheckAsked(
  given: unknown,
  { vorbelsAddress, developmentRun }: NetworkCheckRules,
): { ok: true; what: NetworkCheckRequest } | { ok: false; why: string } {
  if (!isARecord(given)) return { ok: false, why: 'it is not a request' };
  // The addresses are judged before the other fields, so their reason is the one given when
  // several things are wrong.
  const why = whyTheAddressesMayNotBeAsked(given, vorbelsAddress, developmentRun);
  if (why !== null) return { ok: false, why };
  const { council } = given;
  if (!isACouncilName(council)) return { ok: false, why: "the council is not a council's name" };
  const names = ['publishAddress', 'publishUser', 'publishPassword'] as const;
  // Finds the first field in the list that is neither text nor missing. The reason gets only the
  // field's name, not its value, which may be a password.
  const notText = names.find((name) => !isTextOrNone(given[name]));
  if (notText) return { ok: false, why: `${notText} is not text` };
  // The order must match the list of names above. The defaults turn undefined into null, and the
  // check above is what bears out the cast.
  const [publishAddress = null, publishUser = null, publishPassword = null] = names.map(
    (name) => given[name] as string | null | undefined,
  );
  // Both were judged above, but their type is still unknown, which String settles.
  const addresses = {
    vorbelsAddress: String(given['vorbelsAddress']),
    uploadAddress: String(given['uploadAddress']),
  };
  return {
    ok: true,
    what: { ...addresses, council, publishAddress, publishUser, publishPassword },
  };
}

/**
 * Only the address is required. An empty user or password stays '' and isn't turned into null,
 * whereas an empty address is refused.
 */
function whereToSendIn(fields: Fields, refusal: string): PublishTo {
  return {
    publishAddress: neededTextIn(fields, 'publishAddress', refusal),
    publishUser: textOrNoneIn(fields, 'publishUser', refusal),
    publishPassword: textOrNoneIn(fields, 'publishPassword', refusal),
  };
}

function fieldsOf(given: unknown, refusal: string): Fields {
  if (!isARecord(given)) throw new Error(refusal);
  return given;
}

function neededTextIn(fields: Fields, name: string, refusal: string): string {
  const value = fields[name];
  if (typeof value !== 'string' || value === '') throw new Error(`${refusal}: no ${name}`);
  return value;
}

function textOrNoneIn(fields: Fields, name: string, refusal: string): string | null {
  const value = fields[name];
  if (!isTextOrNone(value)) throw new Error(`${refusal}: ${name} is not text`);
  // Changes only undefined: '' stays ''.
  return value ?? null;
}

function isTextOrNone(value: unknown): value is string | null | undefined {
  return value === undefined || value === null || typeof value === 'string';
}

/**
 * Wraps Number.isSafeInteger because that doesn't narrow the type by itself. Text, fractions, NaN
 * and 2 ** 53 are all refused.
 */
function isASafeWholeNumber(value: unknown): value is number {
  return Number.isSafeInteger(value);
}

function isAnIdOfTheServer(value: unknown): value is number {
  return isASafeWholeNumber(value) && value > 0;
}
