/**
 * What the broadcast controller is given: the capture, vorbels, the clocks, and what the shell
 * knows.
 */
import type { StopListening } from '../../../protocol/bridge.ts';
import type { WhoDecided } from '../../../protocol/finishProtocol.ts';
import type { DeviceCapture } from '../../capture/deviceCapture.ts';
import type { DeviceKind } from '../../capture/deviceKind.ts';
import type { Timers } from '../../../tools/timers.ts';
import type { ControlRow } from '../../../protocol/controlRow.ts';
import type { AfterStop } from '../../vorbels/broadcasts/afterStop.ts';
import type { StreamHealth, TeamsRelay } from '../../vorbels/broadcasts/streamHealth.ts';
import type { TestCheck } from '../../vorbels/broadcasts/testCheck.ts';
import type { WhereToPublish } from '../../vorbels/broadcasts/whereToPublish.ts';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import type { BroadcastMemory } from './broadcastMemory.ts';

export type BroadcastControllerParts = {
  council: string;
  capture: DeviceCapture | null;
  deviceKind: DeviceKind;
  vorbels: BroadcastCalls;
  memory: BroadcastMemory;
  timers: Timers;
  /** The time of day, which can be set back. */
  now(): number;
  monotonicNow(): number;
  /** Calls `listener` when the application comes to the front again. */
  onActive(listener: () => void): StopListening;
};

/** What the shell passes on each time it is drawn, as it may have changed. */
export type GivenByTheShell = {
  /** If the session turns out to be over, the sign-in screen shows the notice. */
  checkSession(notice: string | null): void;
  /** True when a Stop from outside the page waits for the officer's answer. */
  stopAsked: { asked: boolean; forget(): void };
  /** The person who decides about recordings. */
  person: WhoDecided | null;
};

/** The calls to vorbels for one session. Each fails with a VorbelsError. */
export type BroadcastCalls = {
  /** The capture needs the token for its own requests to vorbels. */
  sessionToken(): Promise<string>;
  vorbelsBaseAddress(): string;
  uploadServiceAddress(): string;
  /** Gives the address that vorbels named, or else the council's usual one. */
  publishAddressFor(given: string | null): string;

  readControlRow(): Promise<ControlRow>;
  readMeetingsWindow(): Promise<WindowMeeting[]>;
  readTodaysMeetings(): Promise<WindowMeeting[]>;
  readWhereToPublish(): Promise<WhereToPublish>;
  readStreamHealth(): Promise<StreamHealth | null>;
  readAfterStop(): Promise<AfterStop | null>;
  /** Gives null when vorbels could not be asked. */
  isKnownCouncil(council: string): Promise<boolean | null>;

  prepareMeeting(meetingId: number): Promise<void>;
  unprepareMeeting(): Promise<void>;
  startMeeting(
    meetingId: number,
    options: { video: boolean; teams?: boolean },
  ): Promise<{ reachesListeners: boolean }>;
  pauseMeeting(
    meetingId: number,
  ): Promise<{ said: 'paused' | 'notRunning'; relay: TeamsRelay | null }>;
  resumeMeeting(meetingId: number): Promise<{
    said: 'resumed' | 'startedAgain' | 'alreadyRunning';
    reachesListeners: boolean;
    relay: TeamsRelay | null;
  }>;
  stopMeeting(meetingId: number): Promise<void>;
  changePublicBroadcast(on: boolean): Promise<boolean | null>;
  changeTranscription(meetingId: number, on: boolean): Promise<boolean | null>;
  sendSilenceAlert(meetingId: number): Promise<void>;
  checkTestBroadcast(): Promise<TestCheck>;
};
