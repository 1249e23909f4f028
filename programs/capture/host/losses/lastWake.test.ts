/*
 * Checks how a Mac's last wake is read, from the inside out: the text of one sysctl answer becomes
 * milliseconds, the wake is then weighed against the start of the computer, and finally the asking
 * itself is tried. The test supplies the program runner and the timers, so no system program runs
 * and no real time passes.
 */
import { expect, test } from 'vitest';
import { createHandTimers } from '../../../../testing/handTimers.ts';
import { lastWokeFrom, lastWokeReaderFor, timevalMilliseconds } from './lastWake.ts';

const BOOTED = '{ sec = 1699999000, usec = 0 } Tue Nov 14 21:56:40 2023\n';

// Microseconds are cut, not rounded: 999999 gives 999 ms, where rounding would reach the next
// second. A full 1000000 is refused, as are seconds too large to hold and text without braces.
test.each([
  ['{ sec = 1700000000, usec = 999999 } Tue Nov 14 22:13:20 2023', 1_700_000_000_999],
  ['{ sec = 1, usec = 1000000 }', null],
  ['{ sec = 99999999999999999999, usec = 0 }', null],
  ['sec = 1, usec = 0', null],
])('%s is %s', (text, milliseconds) => {
  expect(timevalMilliseconds(text)).toBe(milliseconds);
});

// A wake one second before the start, 1699998999 against 1699999000, gives 0, as does a wake of
// zero, even with an unreadable start. Otherwise both texts must be readable.
test.each([
  ['{ sec = 1700000000, usec = 5 }', BOOTED, 1_700_000_000_000],
  ['{ sec = 0, usec = 0 }', 'nothing', 0],
  ['{ sec = 1699998999, usec = 0 }', BOOTED, 0],
  ['{ sec = 1700000000, usec = 5 }', 'nothing', 'cannotTell'],
  ['nothing', BOOTED, 'cannotTell'],
])('woken at %s on a Mac that started at %s: %s', (wake, boot, lastWoke) => {
  expect(lastWokeFrom(wake, boot)).toBe(lastWoke);
});

async function answerOfAMac(name: string): Promise<string> {
  return name === 'kern.boottime' ? BOOTED : '{ sec = 1700000000, usec = 0 }';
}

test('only a Mac is asked, by the full path of its own program, and an answer that never comes is not waited for', async () => {
  const asked: string[] = [];
  const lines: string[] = [];
  const timers = createHandTimers();
  // run looks this up at each call, so the same reader can meet different answers below.
  let answer = answerOfAMac;
  const readerOn = (platform: string) =>
    lastWokeReaderFor(
      {
        platform,
        run(program, programArguments) {
          asked.push([program, ...programArguments].join(' '));
          return answer(programArguments[1] ?? '');
        },
      },
      (line) => void lines.push(line),
      timers,
    );
  expect(await readerOn('win32').lastWokeAtClock()).toBe('cannotTell');
  expect(asked).toEqual([]);

  const mac = readerOn('darwin');
  expect(await mac.lastWokeAtClock()).toBe(1_700_000_000_000);
  expect(asked).toEqual(['/usr/sbin/sysctl -n kern.waketime', '/usr/sbin/sysctl -n kern.boottime']);

  answer = async (name) => Promise.reject(new Error(`no ${name}`));
  expect(await mac.lastWokeAtClock()).toBe('cannotTell');
  // Both failures are in the one line, so the first does not hide the second.
  expect(lines.at(-1)).toBe(
    "the system's last wake could not be read: no kern.waketime no kern.boottime",
  );
  answer = () => new Promise(() => {});
  // Called before the time is moved on, so that its timer is already set; the program's promise
  // never settles, and only that timer can end the wait.
  const waiting = mac.lastWokeAtClock();
  timers.pass(3000);
  expect(await waiting).toBe('cannotTell');
  expect(lines.at(-1)).toBe("the system's last wake was not read within 3000 ms");
});
