/**
 * A reader that failed is started again only on a listing made since that shows its input: the same
 * name may by then open another microphone, or none.
 */
import type { ReaderFailure } from '../../sound/reading/readerSupervisor.ts';
import { THE_TONE } from '../../sound/soundSource.ts';
import type { HostBroadcast } from '../broadcast/hostBroadcast.ts';
import type { Host } from '../host.ts';
import { listTheInputsAsTheyAreNow } from './listings.ts';
import { startTheReaderAgain } from './whatIsReadNow.ts';

/** What ffmpeg writes when Windows keeps the microphone from it. */
const WINDOWS_WOULD_NOT_OPEN_IT = 'Could not find output pin from audio only capture device';

/**
 * The tone needs no listing, so it is started again as soon as the retry wait allows. For a
 * microphone the waiting start is set down first; then the inputs are listed at once, or later by
 * the function retryWaitIsOver, whose name the failure's own boolean hides in here.
 */
export function readerFailed(host: Host, failure: ReaderFailure): void {
  // A start that fails at once does so within the restart, whose lines end with it.
  host.coreLinesAreARestarts = false;
  // Counted even when there is no broadcast or it is ending, though neither gets its reader
  // started again.
  host.repeatedFailures.failed(failure);
  const broadcast = host.broadcast;
  if (broadcast === null || broadcast.endingBecause !== null) return;
  judgeWhetherWindowsKeepsTheMicrophone(host, broadcast, failure);
  const { retryWaitIsOver } = failure;
  if (broadcast.inputs.tone) {
    if (retryWaitIsOver) startTheReaderAgain(host, THE_TONE);
    return;
  }
  // The count of listings is read before the one below is asked for. Read after it, the mark could
  // take in the very listing that is to decide.
  broadcast.inputs.startWaits = {
    because: 'aFailure',
    decidedByAListingAfter: host.listingsBegun,
    retryWaitIsOver,
    listingFailed: false,
  };
  if (retryWaitIsOver) {
    host.repeatedFailures.line(
      'the reader failed: the inputs are listed again at once, and it is started again only if that listing shows its input',
    );
    listTheInputsAsTheyAreNow(host);
  } else {
    host.repeatedFailures.line(
      "the reader failed again: the inputs are listed once the retry schedule's wait is over, and it is started again only if that listing shows its input",
    );
  }
}

export function retryWaitIsOver(host: Host): void {
  const broadcast = host.broadcast;
  if (broadcast === null || broadcast.endingBecause !== null) return;
  if (broadcast.inputs.tone) {
    startTheReaderAgain(host, THE_TONE);
    return;
  }
  const waiting = broadcast.inputs.startWaits;
  // A start that waits for another reason is left as it is, and so is a broadcast with no start
  // waiting.
  if (waiting?.because !== 'aFailure') return;
  waiting.retryWaitIsOver = true;
  // The mark moves up: with 3 listings begun at the failure and 5 by now it goes from 3 to 5, so
  // the decision falls to one begun from here on.
  waiting.decidedByAListingAfter = host.listingsBegun;
  host.repeatedFailures.line(
    "the retry schedule's wait is over: the inputs are listed again, and the reader is started again only if that listing shows its input",
  );
  listTheInputsAsTheyAreNow(host);
}

function judgeWhetherWindowsKeepsTheMicrophone(
  host: Host,
  { sound }: HostBroadcast,
  { linesSaid }: ReaderFailure,
): void {
  const isKept =
    host.parts.platform === 'win32' &&
    linesSaid.some((line) => line.includes(WINDOWS_WOULD_NOT_OPEN_IT));
  // Logged on a change alone, not at every failure in a row. A failure without those words takes
  // an earlier verdict back, and on other platforms the verdict is false whatever was said.
  if (isKept === sound.readerBlockedOnWindows) return;
  sound.readerBlockedOnWindows = isKept;
  host.parts.log(
    isKept
      ? `the reader said "${WINDOWS_WOULD_NOT_OPEN_IT}": Windows is taken to be keeping the microphone from Ondraval`
      : 'the reader failed without saying Windows would not open the microphone: it is no longer taken to be keeping it',
  );
}
