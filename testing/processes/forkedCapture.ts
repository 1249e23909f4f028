/** A capture process, called as the desktop calls it. */
import type {
  MessageFromTheCapture,
  MessageToTheCapture,
  WhatACallAsks,
} from '../../protocol/captureMessages.ts';
import type { CaptureAnswer } from '../../protocol/captureProtocol.ts';
import { forkAProcess } from './forkedProcess.ts';

type CapturesLine = {
  heard: MessageFromTheCapture;
  told: MessageToTheCapture;
  call: WhatACallAsks;
  answer: CaptureAnswer;
};

export const forkTheCapture = forkAProcess<CapturesLine>;
