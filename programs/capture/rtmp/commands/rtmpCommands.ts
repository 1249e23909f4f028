/** The commands that a publisher sends, and what it reads of the ones a server sends back. */
import { type Amf0Value, amf0Object, decodeAmf0, encodeAmf0, isAmf0Object } from './amf0.ts';

/**
 * A command as far as its body could be read: what came before an unreadable part is kept. The
 * arguments leave out the name, and the transaction where it is a number.
 */
export type ReceivedCommand = {
  name: string;
  transactionId: number | null;
  arguments: Amf0Value[];
  /** Why the rest of the body could not be read. */
  unreadable: string | null;
};

export type CommandStatus = { level: string | null; code: string | null };

/** Makes a server's text fit for the log. */
export type Clean = (text: string) => string;

/** The connect is the first command on every connection. */
const CONNECT_TRANSACTION = 1;
const FLASH_VERSION = 'FMLE/3.0 (compatible; Ondraval)';
const LONGEST_ARGUMENTS_SHOWN = 1200;

/**
 * Takes no transaction number, unlike the commands below. A reply is matched by that number, so a
 * later command that waits for one needs a number other than this 1.
 */
export function connectCommand(application: string, tcUrl: string): Uint8Array {
  const commandObject = amf0Object({
    app: application,
    type: 'nonprivate',
    flashVer: FLASH_VERSION,
    tcUrl,
  });
  return encodeAmf0(['connect', CONNECT_TRANSACTION, commandObject]);
}

export function releaseStreamCommand(transactionId: number, streamName: string): Uint8Array {
  // The null holds the place of the command object, which a server expects before the stream's
  // name.
  return encodeAmf0(['releaseStream', transactionId, null, streamName]);
}

export function fcPublishCommand(transactionId: number, streamName: string): Uint8Array {
  return encodeAmf0(['FCPublish', transactionId, null, streamName]);
}

/**
 * The reply repeats this transaction number and gives the message stream's number, which
 * deleteStreamCommand later needs.
 */
export function createStreamCommand(transactionId: number): Uint8Array {
  return encodeAmf0(['createStream', transactionId, null]);
}

export function publishCommand(transactionId: number, streamName: string): Uint8Array {
  // The last argument is the kind of publishing: live asks for no recording.
  return encodeAmf0(['publish', transactionId, null, streamName, 'live']);
}

export function fcUnpublishCommand(transactionId: number, streamName: string): Uint8Array {
  return encodeAmf0(['FCUnpublish', transactionId, null, streamName]);
}

export function deleteStreamCommand(transactionId: number, messageStreamId: number): Uint8Array {
  return encodeAmf0(['deleteStream', transactionId, null, messageStreamId]);
}

/** Null for a body that does not begin with a name. */
export function readCommand(body: Uint8Array): ReceivedCommand | null {
  const { values, refused } = decodeAmf0(body);
  const [name, transactionId, ...rest] = values;
  if (typeof name !== 'string') return null;
  // A second value that is no number is kept as an argument: a body of "x", "a", "b" gives no
  // transaction and the arguments "a" and "b", while "x", 4, "b" gives transaction 4 and "b"
  // alone.
  return typeof transactionId === 'number'
    ? { name, transactionId, arguments: rest, unreadable: refused }
    : { name, transactionId: null, arguments: values.slice(1), unreadable: refused };
}

/** Reads the first argument that has a level or a code: a command object may stand before it. */
export function statusIn(command: ReceivedCommand): CommandStatus | null {
  for (const argument of command.arguments) {
    if (!isAmf0Object(argument)) continue;
    const level = textOrNull(argument.properties.get('level'));
    const code = textOrNull(argument.properties.get('code'));
    // One of the two is enough, and the other stays null. Objects nested inside an argument are
    // not searched.
    if (level !== null || code !== null) return { level, code };
  }
  return null;
}

function textOrNull(value: Amf0Value): string | null {
  return typeof value === 'string' ? value : null;
}

/** Every text of the arguments, wherever it stands in them. */
export function wordsIn(command: ReceivedCommand): string {
  // The space keeps neighbouring texts apart. meaningOfRefusal ends a value at white space and
  // lets a name begin after it, so salt=ab does not run into the text that follows.
  return command.arguments.flatMap(textsIn).join(' ');
}

function textsIn(value: Amf0Value): string[] {
  if (typeof value === 'string') return [value];
  if (Array.isArray(value)) return value.flatMap(textsIn);
  // Only the values of properties count, at any depth; their names, and numbers, booleans and
  // nulls, add nothing.
  return isAmf0Object(value) ? [...value.properties.values()].flatMap(textsIn) : [];
}

/**
 * With a clean that changes nothing, a command onStatus with transaction 0, a null and an object
 * gives: onStatus, transaction 0: null, {level: "error"}.
 */
export function describeCommand(command: ReceivedCommand, clean: Clean): string {
  const values = command.arguments;
  return [
    `${clean(command.name)}, transaction ${command.transactionId ?? 'none'}`,
    values.length === 0 ? '' : `: ${describeArguments(values, clean)}`,
    command.unreadable === null ? '' : ` (the rest could not be read: ${command.unreadable})`,
  ].join('');
}

export function describeArguments(values: readonly Amf0Value[], clean: Clean): string {
  if (values.length === 0) return 'nothing';
  const whole = describeEach(values, clean);
  // The length is taken after cleaning and counts quotes and brackets too. A text of 1300
  // characters shows its first 1200 and then says 1300 in all; one of exactly 1200 stays whole.
  return whole.length <= LONGEST_ARGUMENTS_SHOWN
    ? whole
    : `${whole.slice(0, LONGEST_ARGUMENTS_SHOWN)}... (${whole.length} characters in all)`;
}

function describeEach(values: readonly Amf0Value[], clean: Clean): string {
  return values.map((value) => describeValue(value, clean)).join(', ');
}

function describeValue(value: Amf0Value, clean: Clean): string {
  // The quotes tell the text "1" from the number 1, which is shown bare.
  if (typeof value === 'string') return `"${clean(value)}"`;
  if (Array.isArray(value)) return `[${describeEach(value, clean)}]`;
  if (!isAmf0Object(value)) return String(value);
  const properties = Array.from(
    value.properties,
    ([name, property]) => `${clean(name)}: ${describeValue(property, clean)}`,
  );
  return `{${properties.join(', ')}}`;
}
