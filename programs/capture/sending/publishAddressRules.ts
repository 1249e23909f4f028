/** The one check that every address passes before anything connects to it. */
import type { PublishAddress } from '../../../protocol/captureProtocol.ts';

const LARGEST_PORT = 65_535;
/** The only hosts that plain RTMP may go to, letter for letter. */
const THIS_COMPUTER: readonly string[] = ['127.0.0.1', '::1', 'localhost'];

/** The first fault of an address, in words for the log, or null when it has none. */
export function whatIsWrongWith(address: PublishAddress): string | null {
  const { host, port, insideTls, application, streamName } = address;
  if (host.trim() === '') return 'no host is given';
  if (host.trim() !== host) return 'the host has spaces before or after it';
  if (!Number.isInteger(port) || port < 1 || port > LARGEST_PORT) {
    return `the port must be from 1 to ${LARGEST_PORT}`;
  }
  if (application.trim() === '') return 'no application is given';
  if (streamName.trim() === '') return 'no stream is given';
  if (!insideTls && !THIS_COMPUTER.includes(host)) {
    return 'without TLS the credential would cross the network in the clear: plain RTMP is only for this computer';
  }
  return null;
}
