/** What the broadcast controller is given: this device's capture, vorbels, clocks, and the shell's. */
import type { StopListening } from '../../../protocol/bridge.ts';
import type { WhoDecided } from '../../../protocol/finishProtocol.ts';
import type { DeviceCapture } from '../../capture/deviceCapture.ts';
import type { DeviceKind } from '../../capture/deviceKind.ts';
import type { Timers } from '../../../tools/timers.ts';
import type { AfterStop } from '../../vorbels/broadcasts/afterStop.ts';
import type { ControlRow } from '../../../protocol/controlRow.ts';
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

/** Each fails with a VorbelsError. */
export type BroadcastCalls = {
  /** Null when nobody is signed in, or somebody else is. */
  currentSessionToken(): Promise<string | null>;
  vorbelsBaseAddress(): string;
  uploadServiceAddress(): string;
  /** Of the address that vorbels gave, or else the council's usual one. */
  publishAddressFor(council: string, given: string | null): string;

  readCtrlState(council: string): Promise<ControlRow>;
  readMeetingsWindow(council: string): Promise<WindowMeeting[]>;
  readTodaysMeetings(council: string): Promise<WindowMeeting[]>;
  readWhereToPublish(token: string, council: string): Promise<WhereToPublish>;
  readAfterStop(council: string): Promise<AfterStop | null>;
  /** Null when it could not be told. */
  isKnownCouncil(council: string): Promise<boolean | null>;

  prepareMeeting(token: string, council: string, meetingId: number): Promise<void>;
  unprepareMeeting(token: string, council: string): Promise<void>;
  startMeeting(
    token: string,
    council: string,
    meetingId: number,
    options: { video: boolean; teams?: boolean },
  ): Promise<{ reachesListeners: boolean }>;
  pauseMeetingSaid(
    token: string,
    council: string,
    meetingId: number,
  ): Promise<'paused' | 'notRunning'>;
  resumeMeeting(
    token: string,
    council: string,
    meetingId: number,
  ): Promise<{
    said: 'resumed' | 'startedAgain' | 'alreadyRunning';
    reachesListeners: boolean;
  }>;
  stopMeeting(token: string, council: string, meetingId: number): Promise<void>;
  changePublicBroadcast(token: string, council: string, on: boolean): Promise<boolean | null>;
  changeTranscription(
    token: string,
    council: string,
    meetingId: number,
    on: boolean,
  ): Promise<boolean | null>;
  sendSilenceAlert(token: string, council: string, meetingId: number): Promise<void>;
};
