/**
 * The address at which each host last took a connection, as this process or thread found it. A host's
 * name can give an address that leads nowhere, such as IPv6 on a line without it: each connection
 * would else wait for that one again before the next was tried.
 */
import { lookup, type LookupAddress } from 'node:dns';
import { isIP, type LookupFunction, type Socket } from 'node:net';

const lastAddresses = new Map<string, LookupAddress>();

/** Looks names up as `lookUp` does, and puts the last address first. The rest keep their order. */
export function lastAddressFirst(lookUp: LookupFunction = lookup): LookupFunction {
  return (host, options, found) => {
    lookUp(host, options, (error, addresses, family) => {
      const last = lastAddresses.get(host);
      if (error || !last || !Array.isArray(addresses)) {
        found(error, addresses, family);
        return;
      }
      found(null, [last, ...addresses.filter(({ address }) => address !== last.address)]);
    });
  };
}

/** Of a connection that has opened, and went straight to the host. */
export function learnTheAddress(connection: Socket, host: string): void {
  const { remoteAddress: address } = connection;
  if (address === undefined || isIP(host)) return;
  lastAddresses.set(host, { address, family: isIP(address) });
}
