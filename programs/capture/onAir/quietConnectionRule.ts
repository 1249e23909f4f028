/**
 * Finds a connection to Wowza that seems healthy while nothing arrives at the far end. When the
 * path is broken past the local network, this computer can go on filling its send buffer with no
 * error; the one sign is vorbels reading a rate of 0 at Wowza.
 */
import { isForARunningMeeting, type VorbelsStreamAnswer } from './streamAnswer.ts';

/** The rate that Wowza reports is averaged, and starts low on a new connection. */
const CONNECTION_SETTLES_AFTER_MILLISECONDS = 20_000;
/**
 * After each new connection that did not help, the next is left longer: the 0 may be wrong, and the
 * broadcast good.
 */
const SETTLING_GROWS_BY = 2;
const LONGEST_SETTLING_MILLISECONDS = 300_000;

/** One for each broadcast. */
export class QuietConnectionRule {
  /** The time of vorbels's check that read the first 0; two are needed. */
  #checkedAtOfLastZero: string | null = null;
  #reconnectsNotCured = 0;

  /** A 0 does not count on a connection that is no older than this. */
  settlingMilliseconds(): number {
    return Math.min(
      CONNECTION_SETTLES_AFTER_MILLISECONDS * SETTLING_GROWS_BY ** this.#reconnectsNotCured,
      LONGEST_SETTLING_MILLISECONDS,
    );
  }

  /** Takes an answer that came while connected, and gives whether to connect again. */
  takeAnAnswer(answer: VorbelsStreamAnswer, connectionAgeMilliseconds: number): boolean {
    if (answer.bytesInRate !== null && answer.bytesInRate > 0) this.#reconnectsNotCured = 0;

    const counts =
      isForARunningMeeting(answer) &&
      answer.bytesInRate === 0 &&
      connectionAgeMilliseconds > this.settlingMilliseconds();
    const before = this.#checkedAtOfLastZero;
    this.#checkedAtOfLastZero = counts ? answer.checkedAt : null;
    if (!counts || answer.checkedAt === null) return false;

    // Two answers can report the same check of vorbels's, so their times must differ.
    if (before === null || before === answer.checkedAt) return false;
    this.#checkedAtOfLastZero = null;
    this.#reconnectsNotCured += 1;
    return true;
  }

  /** Zeros seen before a connection was replaced say nothing of the new one. */
  forget(): void {
    this.#checkedAtOfLastZero = null;
  }
}
