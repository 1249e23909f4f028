/**
 * A reader that failed is started again only on a listing made since that shows its input: the same
 * name may by then open another microphone, or none.
 */
import type { ReaderFailure } from '../../sound/reading/readerSupervisor.ts';
import { THE_TONE } from '../../sound/soundSource.ts';
import { changeTheWaitingStart, letAStartWait } from '../broadcast/broadcastInputs.ts';
import type { Host } from '../host.ts';
import { listTheInputsAsTheyAreNow } from './listings.ts';
import { judgeWhetherWindowsKeepsTheMicrophone } from './soundAndWarnings.ts';
import { startTheReaderAgain } from './whatIsReadNow.ts';

export function readerFailed(host: Host, failure: ReaderFailure): void {
  // A reader can fail while it is being started again, which ends the restart and its log lines.
  host.coreLinesAreARestarts = false;
  host.repeatedFailures.failed(failure);
  const broadcast = host.broadcast;
  if (broadcast === null || broadcast.ending.because !== null) return;
  judgeWhetherWindowsKeepsTheMicrophone(host, broadcast, failure);
  const { retryWaitIsOver } = failure;
  if (broadcast.inputs.tone) {
    if (retryWaitIsOver) startTheReaderAgain(host, THE_TONE);
    return;
  }
  letAStartWait(broadcast.inputs, {
    because: 'aFailure',
    decidedByAListingAfter: host.listingsBegun,
    retryWaitIsOver,
  });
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
  if (broadcast === null || broadcast.ending.because !== null) return;
  if (broadcast.inputs.tone) {
    startTheReaderAgain(host, THE_TONE);
    return;
  }
  if (broadcast.inputs.startWaits?.because !== 'aFailure') return;
  changeTheWaitingStart(broadcast.inputs, {
    retryWaitIsOver: true,
    decidedByAListingAfter: host.listingsBegun,
  });
  host.repeatedFailures.line(
    "the retry schedule's wait is over: the inputs are listed again, and the reader is started again only if that listing shows its input",
  );
  listTheInputsAsTheyAreNow(host);
}
