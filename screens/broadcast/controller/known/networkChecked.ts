/** The last check of the network between this device and vorbels. */
import type { NetworkCheck } from '../controllerState.ts';

type Written = { check: NetworkCheck | null; testing: boolean; problem: string | null };

export type NetworkChecked = Readonly<Written>;

export function noNetworkCheckYet(): NetworkChecked {
  return { check: null, testing: false, problem: null };
}

export function beginTheNetworkCheck(network: Written): void {
  forgetTheNetworkCheck(network);
  network.testing = true;
}

export function keepTheNetworkCheck(network: Written, check: NetworkCheck): void {
  network.check = check;
}

export function theNetworkCheckFailed(network: Written, problem: string): void {
  network.problem = problem;
}

export function endTheNetworkCheck(network: Written): void {
  network.testing = false;
}

export function forgetTheNetworkCheck(network: Written): void {
  network.check = null;
  network.problem = null;
}
