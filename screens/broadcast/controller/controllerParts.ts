/** What the broadcast controller is given: this device's capture, vorbels, clocks, and the shell's. */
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
  /** The calendar clock. */
  now(): number;
  monotonicNow(): number;
  /** Tells when the application is in front again. */
  onActive(listener: () => void): StopListening;
};

/** What may change with each drawing of the shell. */
export type GivenByTheShell = {
  /** The notice is shown on the sign-in screen, should the session be over. */
  checkSession(notice: string | null): void;
  /** A Stop asked outside the page waits for the officer. */
  stopAsked: { asked: boolean; forget(): void };
  /** Who presses the buttons about recordings. */
  person: WhoDecided | null;
};

/** vorbels for one session. Each call fails with a VorbelsError. */
export type BroadcastCalls = {
  /** For a capture that asks vorbels itself. */
  sessionToken(): Promise<string>;
  vorbelsBaseAddress(): string;
  uploadServiceAddress(): string;
  /** The address that vorbels gave, or else the council's usual one. */
  publishAddressFor(given: string | null): string;

  readControlRow(): Promise<ControlRow>;
  readMeetingsWindow(): Promise<WindowMeeting[]>;
  readTodaysMeetings(): Promise<WindowMeeting[]>;
  readWhereToPublish(): Promise<WhereToPublish>;
  readStreamHealth(): Promise<StreamHealth | null>;
  readAfterStop(): Promise<AfterStop | null>;
  /** Null when it could not be told. */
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
