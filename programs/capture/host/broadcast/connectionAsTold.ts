/** The connection to Wowza as the screens are told of it, and its latest loss while live. */
import { NOT_CAPTURING, type LinkAsTold } from '../../../../protocol/captureProtocol.ts';
import type { BroadcastCoreStatus } from '../../core/broadcastCoreParts.ts';

type Written = {
  link: LinkAsTold;
  ticksConnected: number;
  /** A try that was only stopped has not failed. */
  cameUpOrFailed: boolean;
  /** The connection was lost while live, and the meeting has not been on air since. */
  lost: {
    readonly atClock: number;
    /** Earlier for a meeting carried on, of which listeners heard nothing from its loss on. */
    readonly unheardSinceClock: number;
    readonly attemptsBefore: number;
  } | null;
  backOnAir: { readonly atClock: number; readonly lostForSeconds: number } | null;
  /** The test broadcast as last told, in JSON. */
  testTold: string;
};

export type ConnectionAsTold = Readonly<Written>;

export function noConnectionYet(): ConnectionAsTold {
  return {
    link: NOT_CAPTURING.link,
    ticksConnected: 0,
    cameUpOrFailed: false,
    lost: null,
    backOnAir: null,
    testTold: JSON.stringify(null),
  };
}

export function countTheTickConnected(connection: Written): void {
  connection.ticksConnected += 1;
}

export function tellOfTheLink(connection: Written, link: LinkAsTold): void {
  connection.link = link;
  if (link !== 'connected') return;
  connection.ticksConnected = 0;
  connection.cameUpOrFailed = true;
}

export function aTryHasFailed(connection: Written): void {
  connection.cameUpOrFailed = true;
}

/** One loss lasts until the meeting is on air again, however often the link comes and goes. */
export function loseTheConnection(
  connection: Written,
  atClock: number,
  { link, sending }: BroadcastCoreStatus,
  unheardSinceClock = atClock,
): void {
  const attempts = sending?.attempts ?? 0;
  // A link that connects again at once has already made the first try of this loss.
  const attemptsBefore = Math.max(link === 'connecting' ? attempts - 1 : attempts, 0);
  connection.lost = { atClock, unheardSinceClock, attemptsBefore };
  connection.backOnAir = null;
}

/** How many seconds the loss lasted, or null when there was none. */
export function endTheLoss(connection: Written, atClock: number): number | null {
  if (connection.lost === null) return null;
  const { unheardSinceClock } = connection.lost;
  const lostForSeconds = Math.max(Math.floor((atClock - unheardSinceClock) / 1000), 0);
  connection.backOnAir = { atClock, lostForSeconds };
  connection.lost = null;
  return lostForSeconds;
}

/** Keeps how the test stands, and gives whether that is news to the screens. */
export function tellOfTheTest(connection: Written, test: BroadcastCoreStatus['test']): boolean {
  const told = JSON.stringify(test);
  if (told === connection.testTold) return false;
  connection.testTold = told;
  return true;
}
