/** What every step of the capture host is given: its parts, and what outlives each broadcast. */
import type { PowerEvent } from '../../../protocol/captureProtocol.ts';
import { createTurns, type Turns } from '../../shared/turns.ts';
import type { BroadcastCore } from '../core/broadcastCoreParts.ts';
import { createInputIds, type InputIds } from '../inputs/inputsOffered.ts';
import { createRepeatedFailures, type RepeatedFailures } from '../warnings/repeatedFailures.ts';
import type { HostBroadcast, StopPress } from './broadcast/hostBroadcast.ts';
import type { RecordingUnderWay } from './broadcast/recordingUnderWay.ts';
import type { CaptureHostParts, InputsListed } from './captureHostParts.ts';
import { readTheClocks, type Clocks } from './losses/clocks.ts';

export const MILLISECONDS_IN_A_TICK = 1000;

export type Host = {
  readonly parts: CaptureHostParts;
  /** The one broadcast core of the process, which every broadcast runs on. */
  readonly core: BroadcastCore;
  broadcast: HostBroadcast | null;

  /** A start is waiting to know what to read; there is no broadcast yet. */
  choosingTheSource: boolean;
  /** What came meanwhile to stop that start. */
  stopWhileChoosing: StopPress | 'theProcessIsEnding' | null;
  /** The recording that a resume is taking up while it chooses. */
  takenUp: RecordingUnderWay | null;
  /** Power events that came while a start was choosing, for the broadcast that it makes. */
  powerWhileStarting: PowerEventTold[];
  /** The highest line of the power-events file that this process has taken in. */
  powerEventsKnown: number;
  networkCheckRunning: boolean;

  lastLook: Clocks;
  /** How often ticks were found missed. */
  ticksMissedFound: number;
  /** The calendar clock at the last tick. */
  lastTickClock: number;

  readonly inputIds: InputIds;
  listingUnderWay: Promise<InputsListed> | null;
  /** Also the number of the last listing begun. */
  listingsBegun: number;
  anotherListingOwed: boolean;
  /** Choices of an input are kept on the disk in the order in which they were made. */
  readonly choicesInTurn: Turns;
  readonly repeatedFailures: RepeatedFailures;
  /** The core is starting a reader again, so its lines are folded with the reader's failures. */
  coreLinesAreARestarts: boolean;
};

export type PowerEventTold = {
  readonly event: PowerEvent;
  readonly atClock: number;
  readonly number: number;
};

export function createHost(parts: CaptureHostParts, core: BroadcastCore): Host {
  return {
    parts,
    core,
    broadcast: null,
    choosingTheSource: false,
    stopWhileChoosing: null,
    takenUp: null,
    powerWhileStarting: [],
    powerEventsKnown: parts.powerEventsTakenInAtTheStart,
    networkCheckRunning: false,
    lastLook: readTheClocks(parts),
    ticksMissedFound: 0,
    lastTickClock: parts.wallClockMilliseconds(),
    inputIds: createInputIds(),
    listingUnderWay: null,
    listingsBegun: 0,
    anotherListingOwed: false,
    choicesInTurn: createTurns(),
    repeatedFailures: createRepeatedFailures(parts.log),
    coreLinesAreARestarts: false,
  };
}

/** The host's state, as the log's lines name it. */
export function stateInWords({ broadcast, choosingTheSource }: Host): string {
  if (broadcast === null) return choosingTheSource ? 'choosing what to read' : 'idle';
  return broadcast.ending.because === null
    ? broadcast.phase
    : `ending (${broadcast.ending.because})`;
}
