/**
 * Finds, once a second, two troubles of a connection that still seems to be up. Frames are left out
 * because it can't take them: the line is failing, which shows within seconds. Or Wowza's
 * acknowledgements no longer come: the line is dead, which shows more slowly. Both are only told:
 * nothing is closed or tried again because of them.
 */
import type { LinkCounts, LinkState } from './wowzaLink.ts';

const SENDING_BEHIND_TROUBLE = 'sendingIsBehind';
export const NOT_ACKNOWLEDGED_TROUBLE = 'wowzaHasStoppedAcknowledging';

const TICKS_WITHOUT_FRAMES_LEFT_OUT_BEFORE_MENDED = 10;
/** Counted in steps. A step is the bytes that Wowza receives from one acknowledgement to the next. */
const STEPS_UNACKNOWLEDGED_BEFORE_TROUBLE = 1.5;

export type SendingTroubles = {
  /** Called once a tick, after the link has had the same tick. */
  judge(link: LinkState, counts: LinkCounts): void;
};

type Acknowledged = { attempt: number; acknowledgements: number; bytesAcknowledged: number };

export function createSendingTroubles(parts: {
  /** The trouble words in force, which this adds to and takes from. */
  troubles: Set<string>;
  acknowledgementWindowBytes: number;
  log: (line: string) => void;
}): SendingTroubles {
  const { troubles, acknowledgementWindowBytes, log } = parts;
  let framesLeftOut = { attempt: 0, count: 0 };
  let ticksSinceFramesLeftOut = 0;
  let step: number | null = null;
  let stepIsFromTwoAcknowledgements = false;
  let lastAcknowledgement: Acknowledged | null = null;

  /** Compared within one try only: what an ended try left unsent is no trouble of the next one. */
  function judgeTheFramesLeftOut(link: LinkState, counts: LinkCounts): void {
    const count = counts.latestAttempt?.framesNotSent ?? 0;
    const before = framesLeftOut.attempt === counts.attempts ? framesLeftOut.count : 0;
    framesLeftOut = { attempt: counts.attempts, count };
    if (link === 'connected' && count > before) {
      ticksSinceFramesLeftOut = 0;
      begin(
        SENDING_BEHIND_TROUBLE,
        `${count - before} frames left out in the last second, because the connection could not ` +
          'take them; the line may be failing',
      );
      return;
    }
    ticksSinceFramesLeftOut += 1;
    if (
      link !== 'connected' ||
      ticksSinceFramesLeftOut >= TICKS_WITHOUT_FRAMES_LEFT_OUT_BEFORE_MENDED
    ) {
      end(SENDING_BEHIND_TROUBLE);
    }
  }

  function judgeTheAcknowledgements(link: LinkState, counts: LinkCounts): void {
    const { attempts: attempt, latestAttempt: latest } = counts;
    const bytesAcknowledged = latest?.bytesAcknowledged ?? null;
    if (latest !== null && bytesAcknowledged !== null && latest.acknowledgements > 0) {
      const { acknowledgements } = latest;
      learnTheStep({ attempt, acknowledgements, bytesAcknowledged });
    }
    const unacknowledged = (latest?.bytesSent ?? 0) - (bytesAcknowledged ?? 0);
    if (
      step !== null &&
      link === 'connected' &&
      unacknowledged > step * STEPS_UNACKNOWLEDGED_BEFORE_TROUBLE
    ) {
      begin(
        NOT_ACKNOWLEDGED_TROUBLE,
        `${unacknowledged} bytes sent since Wowza last acknowledged, where it acknowledges every ` +
          `${Math.round(step)}; the line may be dead`,
      );
    } else {
      end(NOT_ACKNOWLEDGED_TROUBLE);
    }
  }

  /**
   * Wowza need not acknowledge at the window it was asked for, so its step is measured. The largest
   * is kept: an acknowledgement that comes late is then not taken for a dead line.
   */
  function learnTheStep(now: Acknowledged): void {
    const before = lastAcknowledgement;
    lastAcknowledgement = now;
    if (before?.attempt !== now.attempt) {
      // This first figure is too high, as Wowza counts the handshake too. It serves until there are
      // two acknowledgements.
      step ??= now.bytesAcknowledged / now.acknowledgements;
      return;
    }
    const acknowledgements = now.acknowledgements - before.acknowledgements;
    if (acknowledgements <= 0) return;
    const measured = (now.bytesAcknowledged - before.bytesAcknowledged) / acknowledgements;
    if (stepIsFromTwoAcknowledgements && step !== null && measured <= step) return;
    step = measured;
    stepIsFromTwoAcknowledgements = true;
    const asked =
      acknowledgementWindowBytes === 0
        ? 'it was asked for none'
        : `it was asked to every ${acknowledgementWindowBytes}`;
    log(`Wowza acknowledges every ${Math.round(step)} bytes it receives; ${asked}`);
  }

  function begin(trouble: string, why: string): void {
    if (troubles.has(trouble)) return;
    troubles.add(trouble);
    log(`trouble: ${trouble}: ${why}`);
  }

  function end(trouble: string): void {
    if (troubles.delete(trouble)) log(`mended: ${trouble}`);
  }

  return {
    judge(link, counts) {
      judgeTheFramesLeftOut(link, counts);
      judgeTheAcknowledgements(link, counts);
    },
  };
}
