/** One capture process of the simulated computer: the real host and core, until it is killed. */
import type { CaptureStatus } from '../../../protocol/captureProtocol.ts';
import { createCaptureHost } from '../../../programs/capture/host/captureHost.ts';
import type { CaptureHost, InputsListed } from '../../../programs/capture/host/captureHostParts.ts';
import { SAMPLES_IN_A_PIECE } from '../../../programs/shared/sound/encoder.ts';
import type { Random } from '../../../testing/random.ts';
import {
  createScriptedPrograms,
  type ScriptedPrograms,
} from '../../../testing/benches/scriptedPrograms.ts';
import type { SimulatedComputer } from './simulatedComputer.ts';
import type { SimulatedDisk } from './simulatedDisk.ts';
import type { SimulatedTime } from './simulatedTime.ts';
import type { SimulatedVorbels } from './simulatedVorbels.ts';
import type { SimulatedWowza } from './simulatedWowza.ts';

export type SimulatedCapture = {
  readonly host: CaptureHost;
  readonly programs: ScriptedPrograms;
  /**
   * Setting this to false kills the process: its timers, answers, log lines and statuses stop, and
   * nobody has to cancel them.
   */
  isAlive: boolean;
  /** The last status told. */
  status: CaptureStatus;
  readonly writesOfNotes: ReturnType<SimulatedDisk['filesFor']>['writesOfNotes'];
};

/** Everything around the capture. */
export type Surroundings = {
  readonly time: SimulatedTime;
  readonly random: Random;
  readonly computer: SimulatedComputer;
  readonly disk: SimulatedDisk;
  readonly wowza: SimulatedWowza;
  readonly vorbels: SimulatedVorbels;
  log(line: string): void;
  /** Called for a promise that does not hold. */
  broken(promise: string): void;
};

const TICK_MILLISECONDS = 1000;
const A_SECOND_OF_THE_ADJOURNMENT_SOUND = new Uint8Array(96_000).fill(1);

/**
 * Builds the host around simulated parts and starts its ticks. Each part that acts later checks
 * the same life object, so a dead capture falls silent while another one runs beside what is left
 * of it.
 */
export function startACapture(
  surroundings: Surroundings,
  told: (status: CaptureStatus) => void,
): SimulatedCapture {
  const { time, random, disk, wowza, vorbels, computer } = surroundings;
  const { runFolder, wallClockMilliseconds, lastWokeAtClock, powerEventsAfter } = computer;
  const startedAt = time.now();
  // This very object becomes the capture further down. Disk, wowza and vorbels hold it too, so a
  // copy would leave them serving a process that has died.
  const life = { isAlive: true };
  const files = disk.filesFor(life);
  const programs = createScriptedPrograms(SAMPLES_IN_A_PIECE);
  const tickListeners: (() => void)[] = [];
  let ticks = 0;
  // The timer of a dead process still comes due, but then does nothing.
  const after = (milliseconds: number, run: () => void) =>
    time.after(milliseconds, () => life.isAlive && run());
  /** Answers after a while, or never for a process that has died. */
  const soon = <Answer>(answer: () => Answer, most = 1500): Promise<Answer> =>
    new Promise((resolve) => after(random.between(0, most), () => resolve(answer())));
  // Begins at zero for each process, while the simulated time runs on across all of them.
  const monotonicMilliseconds = () => time.now() - startedAt;

  // About one listing in twenty fails, with null for the inputs. That differs from an empty list,
  // which means that no microphone is plugged in.
  function listTheInputs(): InputsListed {
    if (random.chance(0.05)) return { inputs: null, why: 'ffmpeg could not be started' };
    const names = [...computer.microphonesPluggedIn];
    return { inputs: names.map((name) => ({ name, whyItCannotBeChosen: null })), why: '' };
  }

  const host = createCaptureHost({
    runFolder,
    wallClockMilliseconds,
    lastWokeAtClock,
    powerEventsAfter,
    powerEventsTakenInAtTheStart: computer.powerEventsNoted(),
    platform: 'linux',
    ticks: { onTick: (listener) => void tickListeners.push(listener), stop() {} },
    chooseTheSource: () => soon(() => computer.sourceChoice),
    listTheInputs: () => soon(listTheInputs),
    // Whether the disk is full is read when the answer comes, up to 1.5 s after the question, and
    // not when it is asked.
    freeBytes: () => soon(() => (disk.isFull ? 0 : 1e12)),
    condition: () => ({ onBattery: null, batteryPercent: null, thermalState: null }),
    programsFor: () => programs,
    makePublisher: wowza.makePublisherFor(life),
    watchVorbels: (_address, _council, listener) => vorbels.watchFor(life, listener),
    log: (line) => life.isAlive && surroundings.log(line),
    // Uses capture, which is assigned only after createCaptureHost returns, so the host must not
    // tell a status while it is being created. The first status is fetched with host.status()
    // instead.
    tell(status) {
      if (!life.isAlive) return;
      capture.status = status;
      told(status);
    },
    tellLevel() {},
    monotonicMilliseconds,
    memoryInUseBytes: () => 0,
    notesClocks: {
      clockMilliseconds: wallClockMilliseconds,
      sinceBootMilliseconds: computer.sinceBootMilliseconds,
      processId: `the capture of ${startedAt}`,
      processMilliseconds: monotonicMilliseconds,
    },
    writerMayStillBeRunning: () => false,
    noteTheRecording() {},
    showTheWindow() {},
    after,
    adjournmentSamples: A_SECOND_OF_THE_ADJOURNMENT_SOUND,
    checkTheNetwork: () => soon(() => [], 20_000),
    notesFileSystem: files.notes,
    recordingFileSystem: files.recorder,
  });
  // Object.assign adds to life and returns that same object, which keeps isAlive shared with
  // everything that was given life above.
  const capture: SimulatedCapture = Object.assign(life, {
    host,
    programs,
    status: host.status(),
    writesOfNotes: files.writesOfNotes,
  });

  function tick(): void {
    // Set anew each time, as the platform's interval never makes up for the ticks of a sleep.
    after(TICK_MILLISECONDS, tick);
    // The listeners hear the tick before the frames of that second are read.
    for (const listener of tickListeners) listener();
    // Counted so that each eighth tick reads 46 frames and the others 47: 7 times 47 plus 46 is
    // 375, exactly 8 times 46.875, so the sound does not drift from the clock.
    ticks += 1;
    // A second has 46.875 frames.
    programs.readFrames(ticks % 8 === 0 ? 46 : 47);
  }
  after(TICK_MILLISECONDS, tick);
  return capture;
}
