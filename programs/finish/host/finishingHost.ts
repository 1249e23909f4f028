/**
 * The finishing process's work: the runs, the joins and the screens' calls. It keeps to what the
 * main process last said: it never touches a recording that a capture holds, and while the capture
 * broadcasts, or is about to, the line is the meeting's.
 */
import type {
  AsTheMainProcessHasIt,
  MessageFromTheFinishing,
} from '../../../protocol/finishMessages.ts';
import type { HeldByTheCapture, RunAskedBecause } from '../../../protocol/finishProtocol.ts';
import { realNotesClocks } from '../../recordings/notesClocks.ts';
import { filesOf, readFinishingAddresses } from '../../shared/servers/finishingAddresses.ts';
import { realTimers, type Timers } from '../../../tools/timers.ts';
import { createFinishingJob } from '../job/finishingJob.ts';
import type { FinishingJobParts, FinishingRun } from '../job/finishingJobParts.ts';
import { createImports } from '../recordings/imports.ts';
import {
  createJoinsWantingDiskSpace,
  createSendingNow,
  rememberedSinceTheAppStarted,
} from '../rules/sinceTheAppStarted.ts';
import { logsToSupport } from '../sending/logToSupport.ts';
import { createUploadWire } from '../sending/uploadWire.ts';
import { createFinishingVorbels } from '../vorbels/finishingVorbels.ts';
import { createBackgroundJoins } from './backgroundJoins.ts';
import { holdTheLineForAPress } from './broadcastPressed.ts';
import { createCapturesHold } from './capturesHold.ts';
import { createFinishingCalls, type FinishingCalls } from './finishingCalls.ts';
import { createRuns } from './runs.ts';

export type FinishingHost = {
  /**
   * These work before setUp as well: recordings can be listed, finished and joined while no run
   * can be made yet.
   */
  readonly calls: FinishingCalls;
  /** Takes in what comes with every call, set-up and request for a run. */
  readonly takeIn: (given: AsTheMainProcessHasIt) => void;
  readonly heldChanged: (held: HeldByTheCapture) => void;
  readonly tokenChanged: (token: string | null) => void;
  /** Begins the runs, unless the application quits. Only the first call counts. */
  readonly setUp: (vorbelsAddress: string, developmentRun: boolean) => void;
  readonly run: (because: RunAskedBecause) => void;
  /** Ends the send under way, for a quit or for a wake. */
  readonly cut: (asTheAppQuits: boolean) => void;
  /**
   * Takes back a cut made for a quit. It resolves once the run that the quit stopped has ended, so
   * that two runs are never at work together.
   */
  readonly quitGivenUp: () => Promise<void>;
  readonly joinsDone: () => Promise<void>;
  readonly runsDone: () => Promise<void>;
};

export type FinishingHostParts = {
  readonly runFolder: string;
  /** Null when none was found. */
  readonly ffmpegPath: string | null;
  readonly log: (line: string) => void;
  /**
   * The one way out to the main process: changes of the list, joins, the state of the runs and
   * what is to be remembered all go through it.
   */
  readonly tell: (message: MessageFromTheFinishing) => void;
  /** The calendar clock. */
  readonly clock?: () => number;
  readonly timers?: Timers;
  readonly vorbelsAt?: FinishingJobParts['vorbelsAt'];
  readonly newWire?: FinishingJobParts['newWire'];
};

const CUT_AS_THE_COMPUTER_BROADCASTS =
  'this computer has begun to broadcast: it carries on from where ve-zevoda got to once the broadcast is over';
const CUT_AS_THE_COMPUTER_WAKES =
  'the computer has woken, and its connection is likely dead: it carries on from where ve-zevoda got to';
const CUT_AS_BROADCAST_THIS_MEETING_IS_PRESSED =
  'Broadcast this meeting was pressed on this device: the send carries on from where ve-zevoda got to once the broadcast is over, or once the press has been let go';

/**
 * Builds the parts once and ties them together. The runs ask makeARun for a new job each time,
 * while what must outlast a run is kept here and handed to every job.
 */
export function createFinishingHost(parts: FinishingHostParts): FinishingHost {
  const { runFolder, ffmpegPath, log, tell, clock = Date.now, timers = realTimers } = parts;
  const { vorbelsAt = createFinishingVorbels, newWire = createUploadWire } = parts;
  const joinParts = { runFolder, ffmpegPath, log };
  // Token and addresses are handed on as functions that read these variables, so a change reaches
  // a job or a log already made.
  let token: string | null = null;
  let server: { readonly address: string; readonly developmentRun: boolean } | null = null;
  // Set by each run from the addresses it has read, and null again when a run finds none. Before
  // the first run there is no address for the logs.
  let filesAddress: string | null = null;

  const hold = createCapturesHold(runFolder, log);
  const press = holdTheLineForAPress(timers, () => {
    // The main process asks for a run when a broadcast ends.
    if (!hold.isBroadcasting()) runs.ask('broadcastPressLetGo');
  });
  // True during a broadcast and also while a press is held, before the capture has said anything
  // of a broadcast. The runs and each job ask this same function, so they can't disagree.
  const lineIsTheMeetings = () => hold.isBroadcasting() || press.isOn();
  const recordingsChanged = () => tell({ kind: 'recordingsChanged' });

  const remembered = rememberedSinceTheAppStarted((added) =>
    tell({ kind: 'remembered', remembered: added }),
  );
  const wantingDiskSpace = createJoinsWantingDiskSpace();
  // The callbacks here and in press name runs, which is made further down. They may therefore not
  // be called before that line has been passed.
  const sendingNow = createSendingNow((_recording, isGoing) => runs.sendIs(isGoing));
  // This and the map below are shared by all the jobs. Made inside makeARun, they would be
  // forgotten at the end of every run.
  const metSilence = new Set<string>();
  const seenOverAtClock = new Map<string, number>();
  // The given clock takes the place of the calendar clock, so that imports are dated by the same
  // time as the rest of the host.
  const clocks = { ...realNotesClocks(''), clockMilliseconds: clock };
  const imports = createImports({ runFolder, log, clocks });
  const logs = logsToSupport({
    runFolder,
    clock,
    log,
    sessionToken: () => token,
    filesAddress: () => filesAddress,
    changed: recordingsChanged,
  });
  const joins = createBackgroundJoins({ joinParts, remembered, wantingDiskSpace, clock, tell });
  const runs = createRuns({ makeARun, lineIsTheMeetings, clock, log, tell, timers });

  async function makeARun(): Promise<FinishingRun | null> {
    // Not set up yet, so there is no job to make. The address given to setUp is needed to read the
    // others.
    if (server === null) return null;
    const { address, developmentRun } = server;
    // The addresses are read for each run, as the screens can have handed over others.
    const addresses = await readFinishingAddresses(runFolder, address, developmentRun);
    filesAddress = addresses && filesOf(addresses);
    return createFinishingJob({
      runFolder,
      addresses,
      vorbelsAt,
      newWire,
      token: () => token,
      broadcasting: lineIsTheMeetings,
      // Turned round on purpose: the hold says whether the capture has spoken, and the job asks
      // whether it has not.
      captureHasNotSaid: () => !hold.hasSaid(),
      untouchable: hold.untouchable,
      clock,
      joinParts,
      joinTold: joins.toldOf,
      remembered,
      wantingDiskSpace,
      sendingNow,
      metSilence,
      seenOverAtClock,
      log,
      // Passes on whether nothing but the count of sent bytes has changed, so that the receiver
      // can tell progress from a real change.
      sendingChanged: (onlyTheBytesSent) => tell({ kind: 'recordingsChanged', onlyTheBytesSent }),
      lastBytesWait: runs.lastBytesWait,
      importsInProgress: () => imports.ids,
      sendTheLogOwed: (...asked) => logs.sendWhatIsOwed(...asked),
    });
  }

  function heldChanged(held: HeldByTheCapture): void {
    // Has to be read before hold.take, which can change the answer. Read afterwards, the first
    // word of the capture would go unnoticed and the screens would not be told to read the list.
    const hadSaid = hold.hasSaid();
    if (hold.take(held)) runs.cutTheSend(CUT_AS_THE_COMPUTER_BROADCASTS);
    // Until then the recordings could not be read, and a meeting cut short waits to be carried on.
    if (!hadSaid && hold.hasSaid()) recordingsChanged();
  }

  return {
    calls: createFinishingCalls({
      runFolder,
      clock,
      log,
      recordingsChanged,
      askForARun: runs.ask,
      askForAStop: runs.askForAStop,
      cutTheSend: runs.cutTheSend,
      letGoOfTheLineForAPress() {
        // The line is held before the send is cut, so that whatever the cut sets off already finds
        // the line taken. In the other order a new send could begin.
        press.begin();
        runs.cutTheSend(CUT_AS_BROADCAST_THIS_MEETING_IS_PRESSED);
      },
      hold,
      joins,
      sendingNow,
      imports,
      remembered,
      logs,
    }),
    // Uses the same heldChanged as a lone change of the hold, so a hold that comes with a call can
    // also cut a send, and does so before that call is handled.
    takeIn({ held, joinsFailedSinceTheAppStarted, saidSinceTheAppStarted }) {
      heldChanged(held);
      remembered.takeIn(joinsFailedSinceTheAppStarted, saidSinceTheAppStarted);
    },
    heldChanged,
    tokenChanged: (now) => void (token = now),
    setUp(vorbelsAddress, developmentRun) {
      // A later call changes nothing, not even the address: the server first given stays for as
      // long as the host lives.
      if (server !== null) return;
      server = { address: vorbelsAddress, developmentRun };
      runs.begin();
    },
    run: runs.ask,
    // A quit stops the runs until quitGivenUp. A wake ends just the send in hand, and the runs go
    // on.
    cut(asTheAppQuits) {
      if (asTheAppQuits) runs.quit();
      else runs.cutTheSend(CUT_AS_THE_COMPUTER_WAKES);
    },
    quitGivenUp: runs.quitGivenUp,
    joinsDone: joins.done,
    runsDone: runs.settled,
  };
}
