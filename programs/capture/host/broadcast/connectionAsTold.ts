/** The connection to Wowza as the screens are told of it, and its latest loss while live. */
import { NOT_CAPTURING, type LinkAsTold } from '../../../../protocol/captureProtocol.ts';
import type { BroadcastCoreStatus } from '../../core/broadcastCoreParts.ts';

type Written = {
  link: LinkAsTold;
  ticksConnected: number;
  /** A try that was only stopped has not failed. */
  cameUpOrFailed: boolean;
  /** The connection was lost while live, and the meeting has not been on air since. */
  lost: { readonly atClock: number; readonly attemptsBefore: number } | null;
  /** Up to then, listeners have missed nothing of the meeting. */
  heardUntilClock: number;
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
    heardUntilClock: 0,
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
): void {
  const attempts = sending?.attempts ?? 0;
  // A link that connects again at once has already made the first try of this loss.
  const attemptsBefore = Math.max(link === 'connecting' ? attempts - 1 : attempts, 0);
  connection.lost = { atClock, attemptsBefore };
  connection.backOnAir = null;
}

export function hearUntil(connection: Written, atClock: number): void {
  connection.heardUntilClock = atClock;
}

/** In a pause there is nothing to miss, so only what was missed before it counts. */
export function leaveThePauseOut(
  connection: Written,
  pausedAtClock: number,
  atClock: number,
): void {
  const missedBefore = Math.max(pausedAtClock - connection.heardUntilClock, 0);
  connection.heardUntilClock = atClock - missedBefore;
  // Less than a second is nothing, as that time is renewed at each tick.
  if (connection.link === 'connected' && missedBefore < 1000) connection.lost = null;
}

/** For how many seconds listeners missed the meeting, or null when the connection was not lost. */
export function endTheLoss(connection: Written, atClock: number): number | null {
  if (connection.lost === null) return null;
  const lostForSeconds = Math.max(Math.floor((atClock - connection.heardUntilClock) / 1000), 0);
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
