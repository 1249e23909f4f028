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
  /** Once, when calls can be answered. `ffmpeg` says which one runs, or why none does. */
  | { kind: 'ready'; processId: number; ffmpeg: string }
  /** Once for each call, by its id; calls that take long are overtaken by others. */
  | ({ kind: 'answer'; id: number } & CaptureAnswer)
  | { kind: 'status'; status: CaptureStatus }
  | { kind: 'level'; level: CaptureLevel }
  /** As it was written, with its time. */
  | { kind: 'log'; line: string }
  /** There is a question that the officer must see. */
  | { kind: 'showTheWindow' };

export type CaptureCall = { kind: 'call'; id: number } & WhatACallAsks;

/** The main process asks the last two by itself. */
export type WhatACallAsks = Call<CaptureCallName> | { call: 'status' | 'letTheRecordingGo' };
