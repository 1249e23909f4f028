/*
 * Drives the judge of sending troubles tick by tick with made-up counts, and looks at the troubles
 * in force and the lines logged. No clock is involved: each call of tick stands for one second.
 * What the judge learned from earlier ticks stays, so the order of calls within a test matters.
 */
import { expect, test } from 'vitest';
import type { PublishCounts } from '../rtmp/publishing.ts';
import { NOTHING_COUNTED } from './publisherThread.ts';
import { createSendingTroubles } from './sendingTroubles.ts';
import type { LinkState } from './wowzaLink.ts';

function judged() {
  const troubles = new Set<string>();
  const lines: string[] = [];
  const sending = createSendingTroubles({
    troubles,
    acknowledgementWindowBytes: 4096,
    log: (line) => void lines.push(line),
  });
  return {
    lines,
    /** The troubles in force after one tick with these counts of the given try. */
    tick: (
      latest: Partial<PublishCounts>,
      attempts = 1,
      link: LinkState = 'connected',
    ): string[] => {
      // The totals stay 0 because the judge reads only the number of attempts and the latest
      // attempt's counts.
      sending.judge(link, {
        attempts,
        framesSent: 0,
        framesNotSent: 0,
        framesWithNoConnection: 0,
        latestAttempt: { ...NOTHING_COUNTED, ...latest },
      });
      return [...troubles];
    },
  };
}

test('frames left out are a trouble until ten ticks have left out none', () => {
  const { tick, lines } = judged();
  expect(tick({ framesNotSent: 3 })).toEqual(['sendingIsBehind']);
  expect(tick({ framesNotSent: 5 })).toEqual(['sendingIsBehind']);
  // Nine quiet ticks keep the trouble and the tenth ends it. The rise from 3 to 5 logged nothing,
  // as the trouble was already in force.
  for (let quiet = 1; quiet < 10; quiet += 1) {
    expect(tick({ framesNotSent: 5 })).toEqual(['sendingIsBehind']);
  }
  expect(tick({ framesNotSent: 5 })).toEqual([]);
  expect(lines).toHaveLength(2);
  expect(lines[0]).toContain('3 frames left out in the last second');
});

test('what a lost try left unsent is no trouble of the next one', () => {
  const { tick } = judged();
  tick({ framesNotSent: 3 });
  // The count rises, but a link that is not connected ends the trouble at once.
  expect(tick({ framesNotSent: 90 }, 1, 'retrying')).toEqual([]);
  expect(tick({ framesNotSent: 0 }, 2)).toEqual([]);
  // 1 is compared with the second try's own 0, not with the 90 before it.
  expect(tick({ framesNotSent: 1 }, 2)).toEqual(['sendingIsBehind']);
});

test('the line is called dead past one and a half of the steps in which Wowza acknowledges', () => {
  const { tick, lines } = judged();
  const quiet = ['wowzaHasStoppedAcknowledging'];
  expect(tick({ bytesSent: 1_000_000 })).toEqual([]);
  // The step is 700 at first, then 300 from two readings of one try, and never less than that.
  const first = { acknowledgements: 1, bytesAcknowledged: 700 };
  // 1750 - 700 = 1050 is exactly 1.5 steps of 700, and only more than that is a trouble.
  expect(tick({ ...first, bytesSent: 1750 })).toEqual([]);
  expect(tick({ ...first, bytesSent: 1751 })).toEqual(quiet);
  // (1300 - 700) / 2 = 300 replaces the first figure although it is lower. The limit is now 450,
  // just what is unacknowledged.
  expect(tick({ acknowledgements: 3, bytesAcknowledged: 1300, bytesSent: 1750 })).toEqual([]);
  // This reading gives (1800 - 1300) / 2 = 250, which is below 300 and so is not taken.
  const third = { acknowledgements: 5, bytesAcknowledged: 1800 };
  expect(tick({ ...third, bytesSent: 2250 })).toEqual([]);
  expect(tick({ ...third, bytesSent: 2251 })).toEqual(quiet);
  expect(tick({ ...third, bytesSent: 2251 }, 1, 'retrying')).toEqual([]);
  expect(lines).toContain(
    'Wowza acknowledges every 300 bytes it receives; it was asked to every 4096',
  );
});
