/**
 * The address at which each host last took a connection, as this process or thread found it. A host's
 * name can give an address that leads nowhere, such as IPv6 on a line without it: each connection
 * would else wait for that one again before the next was tried.
 */
import { lookup, type LookupAddress } from 'node:dns';
import { isIP, type LookupFunction, type Socket } from 'node:net';

type LastAddress = { readonly address: string; readonly isOfUse: boolean };

const lastAddresses = new Map<string, LastAddress>();

/**
 * Looks names up as `lookUp` does, and puts the last address first, or last where it was of no use. The
 * rest keep their order. One that the name no longer gives may be another's by now.
 */
export function lastAddressFirst(lookUp: LookupFunction = lookup): LookupFunction {
  return (host, options, found) => {
    lookUp(host, options, (error, addresses, family) => {
      const last = lastAddresses.get(host);
      const place = ({ address }: LookupAddress) => {
        if (address !== last?.address) return 1;
        return last.isOfUse ? 0 : 2;
      };
      const inOrder = Array.isArray(addresses)
        ? addresses.toSorted((one, another) => place(one) - place(another))
        : addresses;
      found(error, inOrder, family);
    });
  };
}

/** Of a connection that has opened, and went straight to the host. */
export function learnTheAddress({ remoteAddress }: Socket, host: string): void {
  if (remoteAddress === undefined || isIP(host)) return;
  lastAddresses.set(host, { address: remoteAddress, isOfUse: true });
}

/** A server can take connections and refuse every publish: the next address is to get its turn. */
export function theAddressWasOfNoUse(host: string): void {
  const last = lastAddresses.get(host);
  if (last !== undefined) lastAddresses.set(host, { ...last, isOfUse: false });
}
