/**
 * Reads the arguments of the screens' requests. A window can send anything, so each reader gives a
 * new record of what it read and nothing else, or throws: odd arguments are a fault of the screens,
 * and nothing that the officer could mend.
 */
import { CALLS, type Asked, type Call, type CallName } from '../../../protocol/calls.ts';
import {
  isACouncilName,
  NO_INPUT,
  STOP_ASKED_FROM,
  type NetworkCheckRequest,
  type PublishTo,
} from '../../../protocol/captureProtocol.ts';
import { OVER_BECAUSE } from '../../../protocol/finishProtocol.ts';
import { isARecord, isOneOf } from '../../../tools/records.ts';
import { isAnId } from '../../recordings/recordingsFolder.ts';
import { whyTheAddressesMayNotBeAsked } from '../../shared/servers/finishingAddresses.ts';

type Fields = Record<string, unknown>;

/**
 * All calls but two, whose addresses are judged by this computer's rules. These two are answered
 * even if they can't be read.
 */
export type CallToRead = Exclude<CallName, 'checkTheNetwork' | 'finishWith'>;
type AskedForReading = (typeof CALLS)[CallToRead][number];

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

/** Each reader reads the argument of its name. */
const READERS: { readonly [Name in AskedForReading]: (given: unknown) => Asked[Name] } = {
  broadcast(given) {
    const fields = fieldsOf(given, NOT_A_BROADCAST);
    const { meetingId } = fields;
    if (!Number.isInteger(meetingId) || Number(meetingId) <= 0) {
      throw new Error(`${NOT_A_BROADCAST}: no meeting`);
    }
    return {
      vorbelsAddress: neededTextIn(fields, 'vorbelsAddress', NOT_A_BROADCAST),
      council: neededTextIn(fields, 'council', NOT_A_BROADCAST),
      meetingId: Number(meetingId),
      meetingTitle: textOrNoneIn(fields, 'meetingTitle', NOT_A_BROADCAST) ?? '',
      ...whereToSendIn(fields, NOT_A_BROADCAST),
    };
  },
  to: (given) => whereToSendIn(fieldsOf(given, NOT_WHERE_TO_SEND), NOT_WHERE_TO_SEND),

  // The next two never refuse: a Stop must not fail because of an odd argument.
  leavingOutTheUnconfirmed: isTrue,
  askedFrom: (given) => (isOneOf(STOP_ASKED_FROM, given) ? given : 'broadcastPage'),

  recording(given) {
    if (!isAnId(given)) throw new Error(NOT_A_RECORDING);
    return given;
  },
  because(given) {
    if (given === undefined || given === null) return null;
    if (!isOneOf(OVER_BECAUSE, given)) throw new Error(NOT_A_REASON);
    return given;
  },
  vorbelsAddress(given) {
    if (typeof given !== 'string' || given === '') throw new Error(NOT_A_VORBELS_ADDRESS);
    return given;
  },
  /** The capture itself knows whether the input exists. */
  input(given) {
    if (!isASafeWholeNumber(given) || given < NO_INPUT) throw new Error(NOT_AN_INPUT);
    return given;
  },
  percent(given) {
    if (given === undefined || given === null) return null;
    if (!isASafeWholeNumber(given) || given < 0 || given > HIGHEST_PERCENT) {
      throw new Error(NOT_A_BATTERY_LEVEL);
    }
    return given;
  },
  council(given) {
    if (!isACouncilName(given)) throw new Error(NOT_A_COUNCIL);
    return given;
  },
  by(given) {
    const { person, name } = fieldsOf(given, NOT_A_PERSON);
    const isAName = typeof name === 'string' && name.length >= 1 && name.length <= LONGEST_NAME;
    if (!isAnIdOfTheServer(person) || !isAName) throw new Error(NOT_A_PERSON);
    return { person, name };
  },
  meeting(given) {
    const { meetingId, meetingTitle = null } = fieldsOf(given, NOT_A_MEETING);
    const isATitle = meetingTitle === null || typeof meetingTitle === 'string';
    if (!isAnIdOfTheServer(meetingId) || !isATitle) throw new Error(NOT_A_MEETING);
    return { meetingId, meetingTitle };
  },
  release: isTrue,
  startedAgain: isTrue,
  isEnding: isTrue,
  /** The capture itself limits how long a test lasts. */
  seconds(given) {
    if (!isASafeWholeNumber(given)) throw new Error(NOT_A_NUMBER_OF_SECONDS);
    return given;
  },
};

/** The call as it goes on, from the arguments with which the screens made it. */
export function readTheCall<Name extends CallToRead>(
  call: Name,
  given: readonly unknown[],
): Call<Name> {
  const asks: readonly AskedForReading[] = CALLS[call];
  const read = asks.map((asked, place) => [asked, READERS[asked](given[place])]);
  return { call, ...Object.fromEntries(read) } as Call<Name>;
}

export type NetworkCheckRules = {
  /** The address of the vorbels that the main process itself talks to. */
  readonly vorbelsAddress: string;
  readonly developmentRun: boolean;
};

/**
 * A check that may not be passed on is not thrown back: the officer gets an answer, and the log the
 * reason.
 */
export function networkCheckAsked(
  given: unknown,
  { vorbelsAddress, developmentRun }: NetworkCheckRules,
): { ok: true; what: NetworkCheckRequest } | { ok: false; why: string } {
  if (!isARecord(given)) return { ok: false, why: 'it is not a request' };
  const why = whyTheAddressesMayNotBeAsked(given, vorbelsAddress, developmentRun);
  if (why !== null) return { ok: false, why };
  const { council } = given;
  if (!isACouncilName(council)) return { ok: false, why: "the council is not a council's name" };
  const names = ['publishAddress', 'publishUser', 'publishPassword'] as const;
  const notText = names.find((name) => !isTextOrNone(given[name]));
  if (notText) return { ok: false, why: `${notText} is not text` };
  const [publishAddress = null, publishUser = null, publishPassword = null] = names.map(
    (name) => given[name] as string | null | undefined,
  );
  const addresses = {
    vorbelsAddress: String(given['vorbelsAddress']),
    uploadAddress: String(given['uploadAddress']),
  };
  return {
    ok: true,
    what: { ...addresses, council, publishAddress, publishUser, publishPassword },
  };
}

function isTrue(given: unknown): boolean {
  return given === true;
}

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
  return value ?? null;
}

function isTextOrNone(value: unknown): value is string | null | undefined {
  return value === undefined || value === null || typeof value === 'string';
}

function isASafeWholeNumber(value: unknown): value is number {
  return Number.isSafeInteger(value);
}

function isAnIdOfTheServer(value: unknown): value is number {
  return isASafeWholeNumber(value) && value > 0;
}
