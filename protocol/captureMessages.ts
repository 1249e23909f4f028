/**
 * What the main process and the capture process say to each other. Each message is one plain record
 * whose `kind` names it, and arrives whole and in the order in which it was posted.
 */
import type { WaysTable } from './waysTable.ts';
import type {
  BroadcastToPrepare,
  CaptureAnswer,
  CaptureLevel,
  CaptureStatus,
  ComputerCondition,
  NetworkCheckRequest,
  PowerEvent,
  PublishTo,
  StopAskedFrom,
} from './captureProtocol.ts';
import type { Press } from './presses.ts';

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

export type WhatACallAsks =
  | { call: Press | 'status' | 'letTheRecordingGo' }
  | { call: 'prepare'; broadcast: BroadcastToPrepare }
  | { call: 'stop'; leavingOutTheUnconfirmed: boolean; askedFrom: StopAskedFrom }
  | { call: 'resume'; recording: string; vorbelsAddress: string }
  | { call: 'connect' | 'carryOnAfterTheQuestion'; to: PublishTo }
  | { call: 'chooseInput'; input: number }
  /** `startedAgain`: vorbels began the meeting again as a broadcast of its own. */
  | { call: 'endThePause'; startedAgain: boolean }
  | { call: 'sendATest'; seconds: number }
  | { call: 'recordOnly'; council: string }
  | { call: 'checkTheNetwork'; what: NetworkCheckRequest };
