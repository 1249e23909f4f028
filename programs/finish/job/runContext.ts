/**
 * One run of the finishing job while it goes: its state, and what all its steps do alike. It all
 * ends with the run. What has to be kept is in the recordings' folders, or remembered until the
 * application ends.
 */
import type { WaitingFor, FinishWithAddresses } from '../../../protocol/finishProtocol.ts';
import { vorbelsOf } from '../../shared/servers/finishingAddresses.ts';
import { readSendingNotes } from '../notes/sendingNotes.ts';
import { itWaitsFor } from '../notes/sendingSteps.ts';
import type { RecordingInHand } from '../recordings/recordingAsItStands.ts';
import type { TusWire } from '../sending/uploadWire.ts';
import type { SignedInPerson } from '../vorbels/finishingAnswers.ts';
import type { FinishingVorbelsClient } from '../vorbels/finishingVorbels.ts';
import type { FinishingJobParts } from './finishingJobParts.ts';

export type RunContext = {
  readonly parts: FinishingJobParts;
  readonly addresses: FinishWithAddresses;
  readonly wire: TusWire;
  /** Asks vorbels nothing while the line is the meeting's: each question fails then. */
  readonly vorbels: FinishingVorbelsClient;
  /** The run is stopped, or the line is the meeting's. */
  readonly mustLetGoOfTheLine: () => boolean;
  /** The id of the recording the run is at. */
  finishingNow: string | null;
  /**
   * True once vorbels has been silent. Then it is asked nothing more in this run: without a
   * network, the run should end soon and come back. A bad answer, in contrast, concerns one
   * recording only.
   */
  vorbelsDidNotAnswer: boolean;
  uploadDidNotAnswer: boolean;
  /**
   * How the recordings are left that failed, or that the capture took up. No step is tried for them
   * again in this run.
   */
  readonly givenUp: Map<string, RecordingLeft>;
  /** What vorbels last said of who is signed in, and of which session token. */
  signIn: { readonly token: string; readonly who: SignedInPerson } | null;
};

/** How a run leaves a recording. Null in its place means that the next step follows. */
export type RecordingLeft =
  /** There is nothing more to do for it until something changes. */
  | 'doneWith'
  | 'toComeBackTo'
  /** Whichever run is next looks at it again. */
  | 'waitingForAPerson';

/** Thrown in place of a request to vorbels when the run is stopped, or the capture broadcasts. */
export class TheLineIsTheMeetings extends Error {}

/** Thrown when the capture has taken up the recording that the run is at. */
export class TheCaptureHoldsIt extends Error {}

export function createRunContext(
  parts: FinishingJobParts,
  addresses: FinishWithAddresses,
  wire: TusWire,
  isStopped: () => boolean,
): RunContext {
  const vorbels = parts.vorbelsAt(vorbelsOf(addresses));

  /**
   * Asks only while neither the line is the meeting's nor the recording the capture's, and fails
   * otherwise.
   */
  function gated<Asked extends unknown[], Answer>(ask: (...asked: Asked) => Promise<Answer>) {
    return async (...asked: Asked): Promise<Answer> => {
      letGoOfTheLineIfItIsTheMeetings(run);
      if (run.finishingNow !== null) await letGoIfTheCaptureHolds(run, run.finishingNow);
      // A broadcast can have begun during that look.
      letGoOfTheLineIfItIsTheMeetings(run);
      const answer = await ask(...asked);
      run.vorbelsDidNotAnswer ||= vorbels.fellSilent();
      return answer;
    };
  }

  const run: RunContext = {
    parts,
    addresses,
    wire,
    vorbels: {
      controlRow: gated(vorbels.controlRow),
      recordingOf: gated(vorbels.recordingOf),
      versionsByPeople: gated(vorbels.versionsByPeople),
      whoIsSignedIn: gated(vorbels.whoIsSignedIn),
      stop: gated(vorbels.stop),
      fellSilent: vorbels.fellSilent,
      cutNow: vorbels.cutNow,
    },
    mustLetGoOfTheLine: () => isStopped() || parts.broadcasting(),
    finishingNow: null,
    vorbelsDidNotAnswer: false,
    uploadDidNotAnswer: false,
    givenUp: new Map(),
    signIn: null,
  };
  return run;
}

export function letGoOfTheLineIfItIsTheMeetings(run: RunContext): void {
  if (run.mustLetGoOfTheLine()) throw new TheLineIsTheMeetings();
}

export async function letGoIfTheCaptureHolds(run: RunContext, id: string): Promise<void> {
  if (await theCaptureHolds(run, id)) throw new TheCaptureHoldsIt();
}

export async function theCaptureHolds({ parts }: RunContext, id: string): Promise<boolean> {
  return (await parts.untouchable()).includes(id);
}

export function say({ parts }: RunContext, { id }: { id: string }, what: string): void {
  parts.log(`finishing ${id}: ${what}`);
}

/**
 * Writes the line only the first time since the application started. `what` tells it from the
 * recording's other lines.
 */
export function sayOnce(
  run: RunContext,
  recording: { id: string },
  what: string,
  line: string,
): void {
  if (run.parts.remembered.noteSaid(`${what}: ${recording.id}`)) say(run, recording, line);
}

/** Notes what the recording waits for. `saying` is written only when that wait begins. */
export async function waits(
  run: RunContext,
  recording: RecordingInHand,
  waitingFor: Exclude<WaitingFor, 'theBroadcast' | 'network'>,
  saying?: string,
): Promise<RecordingLeft> {
  const { keptWaitingFor } = await readSendingNotes(recording.folder);
  if (keptWaitingFor !== waitingFor) {
    if (saying !== undefined) say(run, recording, saying);
    await itWaitsFor(recording.folder, waitingFor);
    run.parts.sendingChanged(false);
  }
  return waitingFor === 'ondraval' ? 'toComeBackTo' : 'waitingForAPerson';
}
