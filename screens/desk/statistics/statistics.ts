/** Reads the council's figures. If one of them fails, the others are still shown. */
import { createStore, type Readable } from '../../kit/state/store.ts';
import type { TranscriptMeeting } from '../../transcription/client/records.ts';
import { failureInWords, isNotAccepted } from '../../transcription/client/transcriptionError.ts';
import { isNotAuthorised, NOT_ACCEPTED_MESSAGE } from '../../vorbels/client/vorbelsError.ts';
import { LOADING, type ReadState } from '../reading/readState.ts';
import type { ViewerYear } from '../../vorbels/figures/liveViewers.ts';
import type { CouncilFile, TranscriptionUsage } from '../../vorbels/figures/usage.ts';

/**
 * The keys here shape both the state and the reading functions, so a new figure also needs an
 * entry in NAMES and NOTHING_YET.
 */
type Figures = {
  /** The latest year comes first. */
  viewers: readonly ViewerYear[];
  usage: TranscriptionUsage;
  transcripts: readonly TranscriptMeeting[];
  files: readonly CouncilFile[];
};

export type StatisticsState = { [Name in keyof Figures]: ReadState<Figures[Name]> };

export type Statistics = Readable<StatisticsState> & {
  /** Reads all figures again. */
  readAgain(): void;
  /**
   * Makes answers still on their way count for nothing. The requests themselves are not cancelled.
   */
  end(): void;
};

export type StatisticsParts = {
  read: { [Name in keyof Figures]: () => Promise<Figures[Name]> };
  checkSession(note: string): void;
};

const MESSAGE_CHECK_STATISTICS = 'If you were looking at Statistics, open it again to see them.';

const NAMES = ['viewers', 'usage', 'transcripts', 'files'] as const;
/**
 * One shared object can serve each round, because updates build a new object and do not change
 * this one.
 */
const NOTHING_YET = { viewers: LOADING, usage: LOADING, transcripts: LOADING, files: LOADING };

export function createStatistics({ read, checkSession }: StatisticsParts): Statistics {
  const shown = createStore<StatisticsState>(NOTHING_YET);
  // The number of the current reading. If round 1 is still waiting when readAgain starts round 2,
  // its late answers compare 1 with 2 and are dropped.
  let round = 0;
  let isSessionAskedFor = false;

  function readAgain(): void {
    round += 1;
    // A new round may ask for the session check once more.
    isSessionAskedFor = false;
    shown.set(NOTHING_YET);
    // Started together and not awaited. readOne catches a failed reading itself, so one failure
    // does not stop the others.
    for (const name of NAMES) void readOne(name, round);
  }

  async function readOne(name: keyof Figures, ownRound: number): Promise<void> {
    // Copies the state as it is when the answer arrives. A copy taken before the wait would wipe
    // out figures that came in meanwhile.
    const take = (found: ReadState<unknown>) => shown.set({ ...shown.state(), [name]: found });
    try {
      const value = await read[name]();
      if (ownRound === round) take({ read: 'loaded', value });
    } catch (failure) {
      // An outdated failure is dropped before failureText runs, so it cannot set off a session
      // check either.
      if (ownRound === round) take({ read: 'failed', message: failureText(failure) });
    }
  }

  /**
   * Gives the sentence for a failure. The session is checked only once, however many figures failed
   * because of it.
   */
  function failureText(failure: unknown): string {
    if (!isNotAccepted(failure) && !isNotAuthorised(failure)) return failureInWords(failure);
    if (!isSessionAskedFor) checkSession(MESSAGE_CHECK_STATISTICS);
    isSessionAskedFor = true;
    return NOT_ACCEPTED_MESSAGE;
  }

  // Reading starts on creation, so the caller need not call readAgain first.
  readAgain();
  return {
    state: shown.state,
    subscribe: shown.subscribe,
    readAgain,
    // No reading under way carries the new number, so none of them can change the state any more.
    end: () => void (round += 1),
  };
}
