/**
 * Whether this computer can reach every service that a broadcast depends on: four steps, each as a
 * real broadcast would connect, each with a limit of its own.
 */

export const MESSAGE_NOT_TESTED_WHILE_BROADCASTING =
  'The network is not tested while this device is broadcasting.';
export const MESSAGE_ALREADY_BEING_TESTED = 'The network is already being tested.';
export const MESSAGE_NETWORK_BEING_TESTED = 'The network is being tested. Try again in a minute.';
export const MESSAGE_NETWORK_NOT_TESTED = 'The network could not be tested.';
