/**
 * Simulates an afternoon of broadcasts, which a seed decides: the real capture host and core, with
 * an officer who presses anything at any time, on a computer that sleeps, fills its disk and loses
 * its capture process, and a line, a Wowza and a vorbels that come and go. What must hold all the
 * while is in `broadcast/promises.ts`. In the end every recording must come to its end.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { isOver } from '../../programs/recordings/recordingIsOver.ts';
import { readNotes } from '../../programs/recordings/recordingNotes.ts';
import { recordingFolder } from '../../programs/recordings/recordingsFolder.ts';
import { createRandom } from '../../testing/random.ts';
import { createOfficer, recordingsIn } from './broadcast/officer.ts';
import { createPromises } from './broadcast/promises.ts';
import {
  startACapture,
  type SimulatedCapture,
  type Surroundings,
} from './broadcast/simulatedCapture.ts';
import { createSimulatedComputer } from './broadcast/simulatedComputer.ts';
import { createSimulatedDisk } from './broadcast/simulatedDisk.ts';
import { createSimulatedTime } from './broadcast/simulatedTime.ts';
import { createSimulatedVorbels } from './broadcast/simulatedVorbels.ts';
import { createSimulatedWowza } from './broadcast/simulatedWowza.ts';
import { createTroubles } from './broadcast/troubles.ts';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const LINES_SHOWN = 60;

/**
 * Each run works in a temporary folder of its own. The finally block takes the error listeners off
 * again and deletes the folder even when lead throws, so one seed leaves nothing behind for the
 * next.
 */
export async function simulate(seed: number, show?: (line: string) => void): Promise<void> {
  const runFolder = mkdtempSync(join(tmpdir(), 'ondraval-simulation-'));
  const life = createLife(seed, runFolder, show);
  // An error that nobody caught is only noted here as a broken promise. It is thrown by the next
  // look, together with the log lines that led to it.
  const unexpected = (error: unknown) => life.broken(`no error goes unexpected: ${String(error)}`);
  process.on('unhandledRejection', unexpected);
  process.on('uncaughtException', unexpected);
  try {
    await life.lead();
  } finally {
    process.off('unhandledRejection', unexpected);
    process.off('uncaughtException', unexpected);
    rmSync(runFolder, { recursive: true, force: true });
  }
}

type Life = {
  broken(promise: string): void;
  /** Throws once a promise is broken. */
  lead(): Promise<void>;
};

function createLife(seed: number, runFolder: string, show = (_line: string) => {}): Life {
  const lines: string[] = [];
  const brokenPromises = new Set<string>();

  function write(line: string): void {
    const whole = `${(time.now() / SECOND).toFixed(3)} ${line}`;
    lines.push(whole);
    show(whole);
  }

  // Promises read each line after it is written, and may call broken in turn. That goes to write
  // and not to log, so a broken promise is never itself checked as a log line.
  function log(line: string): void {
    write(line);
    promises.lineWritten(line);
  }

  // Notes the promise and does not throw, because the caller may be deep inside the simulated
  // capture. The set keeps a promise that breaks repeatedly from being listed twice.
  function broken(promise: string): void {
    write(`BROKEN: ${promise}`);
    brokenPromises.add(promise);
  }

  const random = createRandom(seed);
  const time = createSimulatedTime();
  const computer = createSimulatedComputer(runFolder, time, random);
  const disk = createSimulatedDisk(time, random, broken);
  const wowza = createSimulatedWowza(time, random, broken);
  const vorbels = createSimulatedVorbels(time, random, wowza);
  const surroundings: Surroundings = {
    random,
    time,
    computer,
    disk,
    wowza,
    vorbels,
    log,
    broken,
  };
  // Must exist before the first capture starts: whatever a capture logs goes through log, which
  // hands it to promises.
  const promises = createPromises(surroundings);
  let capture: SimulatedCapture = startACapture(surroundings, promises.told);
  const startAnother = () => void (capture = startACapture(surroundings, promises.told));
  // Officer and troubles get a function instead of the capture itself, since startAnother replaces
  // it after a loss.
  const officer = createOfficer(surroundings, () => capture, promises);
  const troubles = createTroubles(surroundings, () => capture, startAnother, officer, promises);

  function look(): void {
    officer.lookForCallsNotAnswered();
    if (brokenPromises.size === 0) return;
    throw new Error([...brokenPromises, ...lines.slice(-LINES_SHOWN)].join('\n'));
  }

  async function passAndLook(milliseconds: number): Promise<void> {
    await time.pass(milliseconds);
    look();
  }

  // The look inside passAndLook comes before the phase is checked, so a Stop that failed is thrown
  // by a later look.
  async function stopAndWait(): Promise<void> {
    officer.stop();
    await passAndLook(20 * SECOND);
    if (capture.status.phase !== 'idle') broken('a Stop ends every broadcast within seconds');
  }

  // A recording without notes counts as ended. Any other that is not over is resumed, given 10 s,
  // and stopped. The last look throws what was noted after time last passed.
  async function bringToAnEnd(recording: string): Promise<void> {
    const folder = recordingFolder(runFolder, recording);
    const ends = async () => {
      const notes = await readNotes(folder);
      return notes === null || isOver(folder, notes);
    };
    if (await ends()) return;
    if (promises.isStopped(recording)) broken('a Stop that was answered is in the notes');
    // Not awaited, because the answer comes while the next line lets simulated time pass.
    void officer.resume(recording);
    await passAndLook(10 * SECOND);
    await stopAndWait();
    if (!(await ends())) broken('every recording comes to an end');
    look();
  }

  return {
    broken,
    async lead() {
      const until = random.between(3, 40) * MINUTE;
      const mostBetweenTwoThings = random.oneOf([10, 30, 90]) * SECOND;
      while (time.now() < until) {
        await passAndLook(random.between(0, mostBetweenTwoThings));
        // Of 100 turns about 60 press what is offered. Of the other 40, 0.4 or 16 press anything
        // at all, and 24 bring a trouble.
        if (random.chance(0.6)) officer.pressWhatIsOffered();
        else if (random.chance(0.4)) officer.pressAnythingAtAll();
        else await troubles.somethingGoesWrong();
      }
      // One more minute passes with the troubles still in place, then one with everything working,
      // so that the final Stop is judged on a computer that has had time to recover.
      await passAndLook(MINUTE);
      troubles.everythingWorksAgain();
      await passAndLook(MINUTE);
      await stopAndWait();
      for (const recording of recordingsIn(runFolder)) await bringToAnEnd(recording);
    },
  };
}
