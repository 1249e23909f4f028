/** This computer's own addresses, which say when a cable or a Wi-Fi has come back. */
import { isIPv4, isIPv6 } from 'node:net';
import { networkInterfaces } from 'node:os';

export type NetworkAddress = {
  interfaceName: string;
  address: string;
  /** True for an address by which the computer only reaches itself. */
  internal: boolean;
};

export function addressesOfThisComputer(): NetworkAddress[] {
  return Object.entries(networkInterfaces()).flatMap(([interfaceName, addresses = []]) =>
    addresses.map(({ address, internal }) => ({ interfaceName, address, internal })),
  );
}

/** A link-local address leads nowhere: a computer gives itself one when no network has. */
export function couldBeAWayToWowza({ address, internal }: NetworkAddress): boolean {
  if (internal) return false;
  if (isIPv4(address)) return !address.startsWith('169.254.');
  return !isIPv6(address) || (Number.parseInt(address, 16) & 0xffc0) !== 0xfe80;
}

/** The interface is part of it: the same address by cable and by Wi-Fi counts as two. */
export function inWords({ interfaceName, address }: NetworkAddress): string {
  return `${interfaceName} ${address}`;
}
