/**
 * Where a test is published: in the meeting's own Wowza application, but never to the meeting's own
 * stream. The address is read by stricter rules than the publisher's. URL is no help here: it
 * trims, decodes and drops what must not be there.
 */
import { isACouncilName } from '../../../protocol/captureProtocol.ts';

type TestAddress = {
  host: string;
  port: number;
  /** The publish address of the test's own stream. */
  address: string;
};

/** Both follow the council's name in the name of the stream. */
export const NETWORK_CHECK_STREAM_ENDING = '-networktest';
export const TEST_BROADCAST_STREAM_ENDING = '-test';

const PORT_WHEN_NONE_IS_GIVEN = 443;
const LARGEST_PORT_TAKEN = 2 ** 31 - 1;

const BYTE = String.raw`0*(?:25[0-5]|2[0-4]\d|1?\d{1,2})`;
const IPV4_ADDRESS = String.raw`${BYTE}(?:\.${BYTE}){3}`;
const REST_OF_A_LABEL = '[A-Za-z0-9-]*(?<!-)';
const LABEL = `[A-Za-z0-9]${REST_OF_A_LABEL}`;
/** The last of several labels begins with a letter, so that no number is taken for a name. */
const HOST_NAME = String.raw`(?:${LABEL}|(?:${LABEL}\.)+[A-Za-z]${REST_OF_A_LABEL})\.?`;
/** No "%": the publisher would decode an escape into a character that was never looked at here. */
const NAME_IN_THE_PATH = String.raw`(?:[A-Za-z0-9\-_.!~*'\(\):@&=+$,;]|[^\u0000-\u00a0\p{Z}])+`;

const PUBLISH_ADDRESS = new RegExp(
  `^(?<application>rtmps://(?<host>${IPV4_ADDRESS}|${HOST_NAME})(?::(?<port>\\d*))?` +
    `(?:/${NAME_IN_THE_PATH})+/)(?<streamName>${NAME_IN_THE_PATH})$`,
  'u',
);

/** Null when the meeting's publish address and council give the test no stream of its own. */
export function whereTheTestPublishes(
  publishAddress: string | null,
  council: string | null,
  ending: string,
): TestAddress | null {
  if (publishAddress === null || council === null || !isACouncilName(council)) return null;
  const { application, host, port, streamName } =
    PUBLISH_ADDRESS.exec(publishAddress)?.groups ?? {};
  const testsStream = council + ending;
  if (!application || !host || streamName === testsStream) return null;
  const portTaken = port ? Number(port) : PORT_WHEN_NONE_IS_GIVEN;
  if (portTaken > LARGEST_PORT_TAKEN) return null;
  return { host, port: portTaken, address: application + testsStream };
}
