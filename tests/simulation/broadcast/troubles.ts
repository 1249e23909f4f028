/** What goes wrong around the capture, or with it, and mends itself after a while. */
import type { PowerEvent } from '../../../protocol/captureProtocol.ts';
import type { Officer } from './officer.ts';
import type { Promises } from './promises.ts';
import type { SimulatedCapture, Surroundings } from './simulatedCapture.ts';

/**
 * One trouble at a time is begun, but they may overlap, as most mend themselves by a timer and not
 * before somethingGoesWrong is over.
 */
export type Troubles = {
  somethingGoesWrong(): void | Promise<void>;
  /** Mends everything, until the next trouble. */
  everythingWorksAgain(): void;
};

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const A_STOP_TAKES_AT_MOST_MILLISECONDS = 20 * SECOND;

/**
 * The capture is asked for through captureNow, since a trouble may replace it. What acts later
 * keeps the capture it began with and looks whether that one still lives.
 */
export function createTroubles(
  surroundings: Surroundings,
  captureNow: () => SimulatedCapture,
  startAnother: () => void,
  officer: Officer,
  promises: Promises,
): Troubles {
  const { time, random, computer, disk, wowza, vorbels, log, broken } = surroundings;

  // The event is noted at once and told up to 50 ms later, to the capture of that moment. If that
  // one has died by then, its successor is not told.
  function tell(what: PowerEvent): void {
    const { atClock, number } = computer.note(what);
    const capture = captureNow();
    time.after(random.between(0, 50), () => {
      if (capture.isAlive) capture.host.power(what, atClock, number);
    });
  }

  async function sleep(): Promise<void> {
    // A pick of 20 gives a sleep of 20,000 to 21,000 ms.
    const milliseconds = random.oneOf([5, 20, 90, 900]) * SECOND + random.between(0, SECOND);
    const isTold = random.chance(0.8);
    log(`the computer sleeps for ${milliseconds} ms${isTold ? '' : ', and nobody is told'}`);
    if (isTold) tell('suspend');
    // 60 ms is more than the 50 that tell takes at most, so here the capture hears of the sleep
    // before it begins. In the other fifth of the cases it may not.
    if (random.chance(0.8)) await time.pass(60);
    computer.standStill(milliseconds, true);
    promises.soundIsTroubled();
    if (isTold && random.chance(0.9)) tell('resume');
    // Only the pick of 5 seconds, which gives six at most, leaves the line alone.
    if (milliseconds > 10 * SECOND) troubleTheLine('down', 20);
  }

  /** Another program may have refused the sleep, and then nobody tells of a waking. */
  function onlySayThatItSleeps(): void {
    log('the computer says that it sleeps, and stays awake');
    tell('suspend');
    time.after(random.between(0, 5 * SECOND), () => officer.pressWhatIsOffered());
  }

  // Unlike a sleep, this is told to nobody and does not trouble the line.
  function holdTheProcess(): void {
    const seconds = random.between(1, 15);
    log(`the process is held for ${seconds} s`);
    computer.standStill(seconds * SECOND, false);
    promises.soundIsTroubled();
  }

  function setTheClock(): void {
    // Gives a second, a minute or an hour, forward or back: -60 times MINUTE is an hour back,
    // while 60 times SECOND and 1 times MINUTE are both a minute.
    const milliseconds = random.oneOf([-60, -1, 1, 60]) * random.oneOf([SECOND, MINUTE]);
    log(`the calendar clock is moved by ${milliseconds} ms`);
    computer.setTheClock(milliseconds);
    promises.soundIsTroubled();
  }

  function loseTheCapture(how: string): void {
    const capture = captureNow();
    log(`the capture process is ${how}`);
    // Marked dead before another is started, so that timers and answers still under way for the
    // old process find it gone.
    capture.isAlive = false;
    promises.captureLost(capture);
    startAnother();
  }

  function killSoon(): void {
    const capture = captureNow();
    time.after(random.between(0, 8 * SECOND), () => {
      // If this capture was lost meanwhile, its successor is spared.
      if (capture.isAlive) loseTheCapture('killed');
    });
  }

  function startTheComputerAgain(): void {
    log('the computer goes down, and starts again');
    if (random.chance(0.7)) computer.note('shutdown');
    // The computer is up again before loseTheCapture starts the next capture on it.
    computer.startAgain(random.oneOf([40, 300, 1200]) * SECOND);
    loseTheCapture('lost with it');
  }

  async function quit(): Promise<void> {
    log('the app quits');
    const capture = captureNow();
    let isOver = false;
    // Not awaited, since simulated time moves only while pass runs: waiting here for a stop that
    // needs time would never end.
    void capture.host.stopEverything('the app is quitting').then(() => (isOver = true));
    if (random.chance(0.3)) time.after(random.between(0, 8 * SECOND), () => officer.stop());
    await time.pass(A_STOP_TAKES_AT_MOST_MILLISECONDS);
    // Another trouble may have killed the capture during these twenty seconds. Its successor is
    // then already there, and the stop owes nothing more.
    if (!capture.isAlive) return;
    if (!isOver) broken('the end of the process takes seconds');
    loseTheCapture('started again');
  }

  function fillTheDisk(): void {
    log('the disk is full');
    disk.isFull = true;
    time.after(random.between(1, 60) * SECOND, () => {
      disk.isFull = false;
      promises.diskIsTroubled();
    });
    // The officer's stop comes within ten seconds and the kill within eight, so the kill can fall
    // before, during or after the stop.
    if (random.chance(0.3)) {
      time.after(random.between(0, 10 * SECOND), () => officer.stop());
      killSoon();
    }
  }

  function slowTheDisk(): void {
    log('the disk is slow');
    disk.isSlow = true;
    time.after(random.between(1, 60) * SECOND, () => {
      disk.isSlow = false;
      promises.soundIsTroubled();
    });
  }

  // Whichever timer comes first brings the line up, even if a later trouble wanted it down for
  // longer. A line that goes down ends its connections up to 15 seconds later, so they can be lost
  // although it is back.
  function troubleTheLine(line: 'down' | 'quiet', secondsAtMost: number): void {
    log(`the line is ${line}`);
    wowza.setTheLine(line);
    time.after(random.between(0, secondsAtMost * SECOND), () => wowza.setTheLine('up'));
  }

  function refuse(): void {
    // Only connections that begin from now on are refused. One already accepted stays up.
    wowza.refuses = random.oneOf(['other', 'credentialWrong']);
    log(`Wowza refuses from now: ${wowza.refuses}`);
    time.after(random.between(1, 30) * SECOND, () => (wowza.refuses = null));
  }

  function pullAMicrophoneOut(): void {
    // Takes the first that is plugged in. With none, the name falls back to "Mixer", which is then
    // plugged in when the timer runs out.
    const [name = 'Mixer'] = computer.microphonesPluggedIn;
    log(`the microphone "${name}" is pulled out`);
    computer.microphonesPluggedIn.delete(name);
    failTheReader();
    time.after(random.between(1, 60) * SECOND, () => computer.microphonesPluggedIn.add(name));
  }

  function failTheReader(): void {
    promises.soundIsTroubled();
    captureNow().programs.failTheReader('the reader was ended');
  }

  function failTheEncoder(): void {
    promises.soundIsTroubled();
    captureNow().programs.failTheEncoder();
  }

  return {
    // The last pair of brackets runs what was picked. Only sleep and quit give a promise, and the
    // caller has to await it before it goes on.
    somethingGoesWrong: () =>
      random.oneOf<() => void | Promise<void>>([
        sleep,
        onlySayThatItSleeps,
        holdTheProcess,
        setTheClock,
        () => tell(random.oneOf(['shutdown', 'sessionEnding'])),
        killSoon,
        startTheComputerAgain,
        quit,
        fillTheDisk,
        slowTheDisk,
        () => troubleTheLine('down', 120),
        () => troubleTheLine('quiet', 120),
        () => wowza.dropTheConnection(),
        refuse,
        () => void (vorbels.answers = random.oneOf(['well', 'slowly', 'not'])),
        pullAMicrophoneOut,
        failTheReader,
        failTheEncoder,
      ])(),

    // Timers of earlier troubles still run afterwards and mend what is already mended. A
    // microphone comes back by its own timer, a minute after it was pulled out at the latest.
    everythingWorksAgain() {
      disk.isFull = disk.isSlow = false;
      wowza.setTheLine('up');
      wowza.refuses = null;
      vorbels.answers = 'well';
    },
  };
}
