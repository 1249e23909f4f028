/**
 * The address at which each host last took a connection, as this process or thread found it. A host's
 * name can give an address that leads nowhere, such as IPv6 on a line without it: each connection
 * would else wait for that one again before the next was tried.
 */
import { lookup, type LookupAddress } from 'node:dns';
import { isIP, type LookupFunction, type Socket } from 'node:net';

const lastAddresses = new Map<string, string>();

/**
 * Looks names up as `lookUp` does, and puts the last address first. The rest keep their order. One that
 * the name no longer gives may be another's by now.
 */
export function lastAddressFirst(lookUp: LookupFunction = lookup): LookupFunction {
  return (host, options, found) => {
    lookUp(host, options, (error, addresses, family) => {
      const last = lastAddresses.get(host);
      const place = ({ address }: LookupAddress) => (address === last ? 0 : 1);
      const inOrder = Array.isArray(addresses)
        ? addresses.toSorted((one, another) => place(one) - place(another))
        : addresses;
      found(error, inOrder, family);
    });
  };
}

/** Of a connection that has opened, and went straight to the host. */
export function learnTheAddress({ remoteAddress }: Socket, host: string): void {
  if (remoteAddress !== undefined && !isIP(host)) lastAddresses.set(host, remoteAddress);
}

/** A server can take connections and do nothing with them: the next address is to get its turn. */
export function forgetTheAddress(host: string): void {
  lastAddresses.delete(host);
}
