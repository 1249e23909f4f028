/**
 * What the main process and the capture process say to each other. Each message is one plain record
 * whose `kind` names it, and arrives whole and in the order in which it was posted.
 */
import type { Call, CaptureCallName } from './calls.ts';
import type {
  CaptureAnswer,
  CaptureLevel,
  CaptureStatus,
  ComputerCondition,
  PowerEvent,
} from './captureProtocol.ts';
import type { WaysTable } from './waysTable.ts';

export type MessageToTheCapture =
  /** A line that the main process wants in the capture's log. */
  | { kind: 'note'; text: string }
  | CaptureCall
  /** `number` is that of the event's line in the file of power events. */
  | { kind: 'power'; event: PowerEvent; atClock: number; number: number }
  | ({ kind: 'condition' } & ComputerCondition)
  /** How each host is reached: the whole table each time. */
  | { kind: 'ways'; ways: WaysTable };

export type MessageFromTheCapture =
  /** Sent once, when calls can be answered. `ffmpeg` says which one runs, or why none does. */
  | { kind: 'ready'; processId: number; ffmpeg: string }
  /** Sent once for each call, with its id. A call that takes long is answered after later ones. */
  | ({ kind: 'answer'; id: number } & CaptureAnswer)
  | { kind: 'status'; status: CaptureStatus }
  | { kind: 'level'; level: CaptureLevel }
  /** A line of the capture's log, with its time. */
  | { kind: 'log'; line: string }
  /** There is a question that the officer must see. */
  | { kind: 'showTheWindow' };

export type CaptureCall = { kind: 'call'; id: number } & WhatACallAsks;

/** The screens' calls, and two that the main process makes by itself. */
export type WhatACallAsks = Call<CaptureCallName> | { call: 'status' | 'letTheRecordingGo' };
