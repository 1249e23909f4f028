/** Which input a broadcast reads, for as long as it runs. */
import type { CaptureAnswer } from '../../../shared/protocol/captureProtocol.ts';
import type { ReaderFailure } from '../../sound/reading/readerSupervisor.ts';
import { THE_TONE } from '../../sound/soundSource.ts';
import { TAKEN } from '../answers.ts';
import type { BroadcastUnderWay } from '../broadcastUnderWay.ts';
import type { SourceChoice } from '../captureHostParts.ts';
import type { Host } from '../host.ts';
import type { StartDecision } from './broadcastInputs.ts';

export async function decideAtTheStart(
  _host: Host,
  choice: SourceChoice,
  _carryingOn: boolean,
): Promise<StartDecision> {
  if ('refusal' in choice) return { refusal: choice.refusal, why: 'no ffmpeg can be run' };
  return {
    source: THE_TONE,
    inputs: {
      tone: true,
      choice: null,
      listing: [],
      reading: null,
      nothingBecause: 'read',
      startWaits: null,
      ticksSinceTheLastListing: 0,
      ticksSinceAGoodListing: 0,
    },
  };
}

export function chooseInput(_host: Host, _under: BroadcastUnderWay, _input: number): CaptureAnswer {
  return TAKEN;
}

export function readerFailed(_host: Host, _failure: ReaderFailure): void {}

export function retryWaitIsOver(_host: Host): void {}

export function listTheInputsWhenDue(_host: Host, _under: BroadcastUnderWay): void {}
