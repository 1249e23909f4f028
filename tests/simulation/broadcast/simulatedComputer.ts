/** The officer's computer: its clocks, its sleeps, its microphones, and what it tells of them. */
import type { PowerEvent } from '../../../protocol/captureProtocol.ts';
import type {
  CaptureHostParts,
  SourceChoice,
} from '../../../programs/capture/host/captureHostParts.ts';
import { THE_TONE } from '../../../programs/capture/sound/soundSource.ts';
import type { PowerEventLine } from '../../../programs/shared/files/powerEventsFile.ts';
import type { Random } from '../../../testing/random.ts';
import type { SimulatedTime } from './simulatedTime.ts';

const BEGINS_AT_CLOCK = Date.UTC(2026, 9, 14, 14);
/** A busy computer can hold any process for a second or two, which changes nothing. */
const SHORTEST_THAT_COUNTS_MILLISECONDS = 2000;
const MICROPHONES = ['Mixer', 'Webcam'];

export type SimulatedComputer = Pick<
  CaptureHostParts,
  'runFolder' | 'wallClockMilliseconds' | 'lastWokeAtClock' | 'powerEventsAfter'
> & {
  readonly sourceChoice: SourceChoice;
  readonly microphonesPluggedIn: Set<string>;
  sinceBootMilliseconds(): number;
  powerEventsNoted(): number;
  /** When everything began to run again after the last time that nothing did. */
  runsSince(): number;
  setTheClock(byMilliseconds: number): void;
  /** Lets time pass in which nothing runs. A sleep is one that the system notes. */
  standStill(milliseconds: number, isASleep: boolean): void;
  startAgain(milliseconds: number): void;
  /** Writes to the file of power events, as the main process does before it tells anybody. */
  note(what: PowerEvent): PowerEventLine;
};

export function createSimulatedComputer(
  runFolder: string,
  time: SimulatedTime,
  random: Random,
): SimulatedComputer {
  /** Only a Mac says when it last woke. */
  const saysWhenItWoke = random.chance(0.7);
  const readsATone = random.chance(0.5);
  const powerEvents: PowerEventLine[] = [];
  let clockMovedBy = 0;
  let bootedAt = 0;
  let wokeAtClock = 0;
  let runsSince = 0;
  const wallClockMilliseconds = () => BEGINS_AT_CLOCK + time.now() + clockMovedBy;

  return {
    runFolder,
    wallClockMilliseconds,
    lastWokeAtClock: async () => (saysWhenItWoke ? wokeAtClock : 'cannotTell'),
    powerEventsAfter: async (takenIn) => ({
      first: powerEvents.find(({ number }) => number > takenIn) ?? null,
      highest: powerEvents.length,
    }),
    sourceChoice: readsATone
      ? { source: THE_TONE }
      : { setting: null, whyTheSettingCannotChoose: null },
    microphonesPluggedIn: new Set(MICROPHONES),
    sinceBootMilliseconds: () => time.now() - bootedAt,
    powerEventsNoted: () => powerEvents.length,
    runsSince: () => runsSince,
    setTheClock: (byMilliseconds) => void (clockMovedBy += byMilliseconds),
    standStill(milliseconds, isASleep) {
      time.skip(milliseconds);
      if (milliseconds > SHORTEST_THAT_COUNTS_MILLISECONDS) runsSince = time.now();
      if (isASleep) wokeAtClock = wallClockMilliseconds();
    },
    startAgain(milliseconds) {
      time.skip(milliseconds);
      runsSince = bootedAt = time.now();
      wokeAtClock = 0;
    },
    note(what) {
      const line = { number: powerEvents.length + 1, what, atClock: wallClockMilliseconds() };
      powerEvents.push(line);
      return line;
    },
  };
}
