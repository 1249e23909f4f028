/** A capture process, called as the desktop calls it. */
import type {
  MessageFromTheCapture,
  MessageToTheCapture,
  WhatACallAsks,
} from '../../shell/shared/protocol/captureMessages.ts';
import type { CaptureAnswer } from '../../shell/shared/protocol/captureProtocol.ts';
import { forkAProcess } from './forkedProcess.ts';

type CapturesLine = {
  heard: MessageFromTheCapture;
  told: MessageToTheCapture;
  call: WhatACallAsks;
  answer: CaptureAnswer;
};

export const forkTheCapture = forkAProcess<CapturesLine>;
