/**
 * When the system says that the computer last woke. Only a Mac says so: on Windows the officer is
 * asked instead, whenever a meeting is carried on.
 */
import { messageOf } from '../../../shared/errors.ts';
import type { Computer } from '../../../shared/processes/computer.ts';
import { realTimers } from '../../../../tools/timers.ts';
import type { LastWoke } from '../captureHostParts.ts';
import { timeInWords } from './clocks.ts';

export type LastWokeReader = { lastWokeAtClock(): Promise<LastWoke> };

/**
 * lastWokeFrom returns this both when the system gives a wake time of zero and when the wake it
 * gives is older than the boot.
 */
export const NO_WAKE_SINCE_BOOT = 0;

const LAST_WOKE_READ_WITHIN_MILLISECONDS = 3000;
const SYSCTL = '/usr/sbin/sysctl';
const MICROSECONDS_IN_A_SECOND = 1_000_000;

export function lastWokeReaderFor(
  computer: Pick<Computer, 'platform' | 'run'>,
  log: (line: string) => void,
  timers = realTimers,
): LastWokeReader {
  // On other platforms no program is run and nothing is logged.
  if (computer.platform !== 'darwin') return { lastWokeAtClock: async () => 'cannotTell' };

  const ask = (name: string) =>
    computer.run(SYSCTL, ['-n', name], LAST_WOKE_READ_WITHIN_MILLISECONDS);

  return {
    async lastWokeAtClock() {
      // A limit besides the programs' own, which may not end a program that hangs in the system.
      const { promise: timeIsUp, resolve } = Promise.withResolvers<null>();
      const cancel = timers.after(LAST_WOKE_READ_WITHIN_MILLISECONDS, () => resolve(null));
      // Both programs run side by side, so they share one limit. allSettled does not reject, so a
      // program that fails after the time is up causes no unhandled rejection.
      const bothAnswered = Promise.allSettled([ask('kern.waketime'), ask('kern.boottime')]);
      const answers = await Promise.race([bothAnswered, timeIsUp]);
      cancel();
      if (answers === null) {
        log(`the system's last wake was not read within ${LAST_WOKE_READ_WITHIN_MILLISECONDS} ms`);
        return 'cannotTell';
      }
      const [wake, boot] = answers;
      if (wake.status === 'rejected' || boot.status === 'rejected') {
        const failures = answers.filter((answer) => answer.status === 'rejected');
        const why = failures.map(({ reason }) => messageOf(reason)).join(' ');
        log(`the system's last wake could not be read: ${why}`.trim());
        return 'cannotTell';
      }
      const lastWoke = lastWokeFrom(wake.value, boot.value);
      log(
        `the system says kern.waketime ${wake.value.trim()} and kern.boottime ${boot.value.trim()}: ${lastWokeInWords(lastWoke)}`,
      );
      return lastWoke;
    },
  };
}

export function lastWokeFrom(wakeTime: string, bootTime: string): LastWoke {
  const wokeAt = timevalMilliseconds(wakeTime);
  if (wokeAt === null) return 'cannotTell';
  // Zero is tested before the boot time is parsed, so an unreadable boot time does not matter
  // here. Further down it does, because a wake can only be placed against a known boot: a wake at
  // 1700000000999 with a boot at 1700000001000 counts as no wake.
  if (wokeAt === 0) return NO_WAKE_SINCE_BOOT;
  const bootedAt = timevalMilliseconds(bootTime);
  if (bootedAt === null) return 'cannotTell';
  return wokeAt < bootedAt ? NO_WAKE_SINCE_BOOT : wokeAt;
}

/** Reads a text such as "{ sec = 1700000000, usec = 999999 } Tue Nov 14 22:13:20 2023". */
export function timevalMilliseconds(text: string): number | null {
  // The pattern is anchored only at the start, so the date in words after the brace is ignored.
  // Without a match both parts are undefined and become NaN.
  const [, sec, usec] = /^\{ sec = (\d+), usec = (\d+) \}/.exec(text) ?? [];
  const seconds = Number(sec);
  const microseconds = Number(usec);
  // The comparison is negated so that NaN fails it too. A usec of 1000000 is refused, while sec
  // 1700000000 with usec 999999 gives 1700000000999, rounded down to the millisecond.
  if (!Number.isSafeInteger(seconds) || !(microseconds < MICROSECONDS_IN_A_SECOND)) return null;
  return seconds * 1000 + Math.floor(microseconds / 1000);
}

export function lastWokeInWords(lastWoke: LastWoke): string {
  if (lastWoke === 'cannotTell') return 'it cannot tell when the computer last woke';
  if (lastWoke === NO_WAKE_SINCE_BOOT) return 'no wake since the computer started';
  return `it last woke at ${timeInWords(lastWoke)}`;
}
