import type { PublishAddress } from '../../../protocol/captureProtocol.ts';

/** A publish address as the log writes it. A credential is never written with it. */
export function describeAddress(address: PublishAddress): string {
  const { host, port, insideTls, application, streamName } = address;
  return `${insideTls ? 'rtmps' : 'rtmp'}://${host}:${port}/${application}/${streamName}`;
}
