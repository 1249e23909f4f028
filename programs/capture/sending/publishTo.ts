/** Reads the address and the credential with which the screens want a broadcast published. */
import type { PublishAddress, PublishCredential } from '../../../protocol/captureProtocol.ts';

/** Wowza's port inside TLS, and RTMP's own. */
const PORT_INSIDE_TLS = 443;
const PORT_OF_PLAIN_RTMP = 1935;

/** The stream is all that follows the application, and may hold "/", "?" and "#". */
const PUBLISH_ADDRESS =
  /^(?<scheme>rtmps?):\/\/(?<host>[^/:?#\s]+)(?::(?<port>\d+))?\/(?<application>[^/?#\s]+)\/(?<streamName>\S+)$/i;

export function publishAddressFrom(text: string): PublishAddress | null {
  const { scheme, host, port, application, streamName } =
    PUBLISH_ADDRESS.exec(text.trim())?.groups ?? {};
  if (!scheme || !host || !application || !streamName) return null;
  const insideTls = scheme.toLowerCase() === 'rtmps';
  const portWhenNoneIsGiven = insideTls ? PORT_INSIDE_TLS : PORT_OF_PLAIN_RTMP;
  return {
    host,
    port: port === undefined ? portWhenNoneIsGiven : Number(port),
    insideTls,
    application,
    streamName,
  };
}

/** Null for a council whose Wowza application asks for none. */
export function credentialFrom(
  publishUser: string | null,
  publishPassword: string | null,
): PublishCredential | null {
  return publishUser ? { user: publishUser, password: publishPassword ?? '' } : null;
}

/** A publish address as the log writes it. A credential is never written with it. */
export function describeAddress(address: PublishAddress): string {
  const { host, port, insideTls, application, streamName } = address;
  return `${insideTls ? 'rtmps' : 'rtmp'}://${host}:${port}/${application}/${streamName}`;
}
