/**
 * What the screens ask of the recordings, and change about them. Each call answers as soon as its
 * own work is done: a join is queued and a run asked for, and neither is waited for.
 */
import { basename } from 'node:path';
import { MADE_BY_A_BROADCAST } from '../../recordings/recordingNotes.ts';
import {
  everyRecordingIn,
  isAnId,
  recordingFolder,
  recordingsFolder,
} from '../../recordings/recordingsFolder.ts';
import { messageOf } from '../../shared/errors.ts';
import { isACouncilName } from '../../../protocol/captureProtocol.ts';
import type { RecordingCallName } from '../../../protocol/calls.ts';
import type { FinishingAnswer } from '../../../protocol/finishMessages.ts';
import type { Recording, RunAskedBecause, WhoDecided } from '../../../protocol/finishProtocol.ts';
import { decideItIsOver } from '../notes/whyItIsOver.ts';
import {
  itIsReleased,
  itIsSetAside,
  itsCouncilIs,
  itsMeetingIs,
  MESSAGE_COUNCIL_NOT_CHANGED,
  MESSAGE_MEETING_NOT_CHANGED,
  MESSAGE_NOT_HELD,
  MESSAGE_SENT_ALREADY,
  vorbelsHasTheStop,
} from '../notes/sendingSteps.ts';
import type { RecordingImporter } from '../recordings/imports.ts';
import {
  asItStands,
  findRecording,
  type RecordingInHand,
} from '../recordings/recordingAsItStands.ts';
import type {
  RecordingsBeingSent,
  RememberedSinceTheAppStarted,
} from '../rules/sinceTheAppStarted.ts';
import type { SupportLogKeeper } from '../sending/logToSupport.ts';
import type { BackgroundJoins } from './backgroundJoins.ts';
import { lastPressedAtClock, noteThePress } from './broadcastPressed.ts';
import { aClockIn, meetingIn, personIn } from './callReaders.ts';
import type { CapturesHold } from './capturesHold.ts';
import { recordingForScreens } from './recordingForScreens.ts';

/**
 * The record asks for a handler for each call name, so a name added to the protocol does not
 * compile until it is answered here.
 */
export type FinishingCalls = Readonly<Record<RecordingCallName, (asked: Asked) => Answer>>;

/** A call's fields, unread. */
export type Asked = Readonly<Record<string, unknown>>;
type Answer = Promise<FinishingAnswer>;

export type FinishingCallsParts = {
  readonly runFolder: string;
  /** The calendar clock. */
  readonly clock: () => number;
  readonly log: (line: string) => void;
  readonly recordingsChanged: () => void;
  readonly askForARun: (because: RunAskedBecause) => void;
  /**
   * Asks for a run that first sends a stop, and ends the one at work: a meeting that is over must
   * not stay on air while older recordings are sent.
   */
  readonly askForAStop: (because: RunAskedBecause) => void;
  /**
   * Called before anything is waited for, as the screens ask vorbels nothing until the press is
   * answered.
   */
  readonly letGoOfTheLineForAPress: () => void;
  /** `why` is for the log. */
  readonly cutTheSend: (why: string) => void;
  /**
   * Asked again at each use and not kept in a variable, since the capture can begin or end a
   * recording while a call waits for something.
   */
  readonly hold: CapturesHold;
  readonly joins: BackgroundJoins;
  readonly remembered: RememberedSinceTheAppStarted;
  readonly sendingNow: RecordingsBeingSent;
  readonly imports: RecordingImporter;
  readonly logs: SupportLogKeeper;
};

export const MESSAGE_CAPTURE_NOT_HEARD =
  "This device's broadcast has not yet said what it is recording. Try again in a moment.";
export const MESSAGE_NO_SUCH_RECORDING = 'That recording is not on this device.';
export const MESSAGE_STILL_BEING_BROADCAST =
  'That meeting is still being broadcast from this device.';
export const MESSAGE_HELD_BY_A_CAPTURE_LEFT_RUNNING =
  'Ondraval started earlier is still recording that meeting on this device, so it cannot be finished from here. Restart the device, then try again.';
const MESSAGE_RECORDINGS_NOT_READ = "This device's recordings could not be read. Call support.";
export const MESSAGE_NOT_WHO_DECIDED = 'The app did not say who decided.';
export const MESSAGE_NOT_WHICH_MEETING = 'The app did not say which meeting.';
export const MESSAGE_NOT_WHICH_COUNCIL = 'The app did not say which council.';
const MESSAGE_BEING_SENT_NOW = 'That recording is being sent just now.';

/** Each is followed by the reason. */
const MESSAGE_NOT_FINISHED = 'The recording could not be finished: ';
const MESSAGE_STOP_NOT_NOTED = 'That vorbels has the stop could not be noted: ';
const MESSAGE_PRESS_NOT_NOTED = 'That Broadcast this meeting was pressed could not be noted: ';
const MESSAGE_LOG_NOT_NOTED = 'The log to send could not be noted: ';

const CUT_AS_ANOTHER_COUNCIL_IS_CHOSEN =
  'another council was chosen for the recording: it is sent to that one from the first byte';

/**
 * Given as the reason when a call's time can't be used: it is missing, zero, negative or not a
 * whole number.
 */
const NO_TIME = 'no time was given';

/**
 * The calls keep no state of their own. What lasts is in the recordings' folders or in the parts,
 * which other code shares, so a call looks things up afresh and can't rely on what an earlier one
 * saw.
 */
export function createFinishingCalls(parts: FinishingCallsParts): FinishingCalls {
  const { runFolder, clock, log, recordingsChanged, askForARun } = parts;
  const { hold, joins, remembered, sendingNow, imports, logs } = parts;

  // The id comes from the screens and goes into a folder's path, so a caller has to check it with
  // `isAnId` first.
  const find = (id: string) => findRecording(recordingFolder(runFolder, id));

  /**
   * Makes the call for a change that a person makes to a recording. `make` gives a refusal, or null
   * once the change is made.
   */
  function aChange(
    make: (
      recording: RecordingInHand,
      by: WhoDecided,
      atClock: number,
      asked: Asked,
    ) => Promise<string | null>,
    thenRun: RunAskedBecause | null,
  ) {
    // Checks the recording, the hold and the person before `make` runs, so `make` can count on a
    // recording that was found and a person who is named. What else the call carries is still
    // unread, and `make` has to check it through `asked`.
    return async (asked: Asked): Answer => {
      const { recording, by, atClock } = asked;
      if (!isAnId(recording)) return refused(MESSAGE_NO_SUCH_RECORDING);
      // Takes in the capture's own recording and those of captures left running. Both get the same
      // message here, while `finish` tells them apart.
      if ((await hold.untouchable()).includes(recording)) {
        return refused(MESSAGE_STILL_BEING_BROADCAST);
      }
      const found = await find(recording);
      if (found === null) return refused(MESSAGE_NO_SUCH_RECORDING);
      const person = personIn(by);
      if (person === null) return refused(MESSAGE_NOT_WHO_DECIDED);
      // A time that can't be read does not refuse the change: the clock of this moment stands in
      // for it. The calls that note a press or a stop refuse instead.
      const refusal = await make(found, person, aClockIn(atClock) ?? clock(), asked);
      if (refusal !== null) return refused(refusal);
      // The screens are told, and a run asked for, only once the change is made, so that both find
      // it.
      recordingsChanged();
      if (thenRun !== null) askForARun(thenRun);
      return { ok: true };
    };
  }

  // Gives null for a recording that can't be shown, which leaves out that one and lets the rest of
  // the list through.
  async function listed(folder: string, lastPressedAtClock: number): Promise<Recording | null> {
    const id = basename(folder);
    const found = await findRecording(folder);
    if (found === null) {
      // Only this line tells support of such a recording.
      if (!imports.ids.has(id) && remembered.noteSaid(`notes not read: ${id}`)) {
        log(`${id} is neither listed nor sent, as its notes are missing or cannot be read`);
      }
      return null;
    }
    try {
      return await recordingForScreens(found, {
        joining: joins.isBeingJoined(id),
        joinFailed: joins.isNotToBeTriedNow(id),
        goingAs: sendingNow.goingAs(id),
        broadcasting: hold.isBroadcasting(),
        bytesWritten: sendingNow.bytesWrittenOf(id),
        nowClock: clock(),
        lastPressedAtClock,
      });
    } catch (error) {
      log(`${id} is not listed, as its folder could not be read: ${messageOf(error)}`);
      return null;
    }
  }

  return {
    async recordings() {
      // Until the capture has spoken, `hold.recording()` is null, and the loop below could not
      // leave out a recording that is still being made.
      if (!hold.hasSaid()) return refused(MESSAGE_CAPTURE_NOT_HEARD);
      let folders: string[];
      try {
        folders = await everyRecordingIn(recordingsFolder(runFolder));
      } catch (error) {
        log(`the recordings could not be listed: ${messageOf(error)}`);
        return refused(MESSAGE_RECORDINGS_NOT_READ);
      }
      // Read once, before the loop, so that one answer judges all its recordings by the same
      // press.
      const pressedAtClock = await lastPressedAtClock(runFolder);
      const recordings: Recording[] = [];
      for (const folder of folders) {
        // The hold is asked again for each folder, as the capture may begin a recording while
        // earlier folders are read.
        if (basename(folder) === hold.recording()) continue;
        const recording = await listed(folder, pressedAtClock);
        if (recording !== null) recordings.push(recording);
      }
      return { ok: true, recordings };
    },

    // Notes that the broadcast is over unless that is settled already, queues the join, and asks
    // for a run. For a recording that is over already, the first reason and time stay as they are,
    // and only the join and the run are asked for.
    async finish({ recording, because }) {
      if (!isAnId(recording)) return refused(MESSAGE_NO_SUCH_RECORDING);
      // This comes first, as the capture may take the recording up meanwhile.
      const heldByOthers = await hold.heldByOthers();
      // Nothing is waited for between this check and the next, so both judge the same word from
      // the capture.
      if (!hold.hasSaid()) return refused(MESSAGE_CAPTURE_NOT_HEARD);
      if (recording === hold.recording()) return refused(MESSAGE_STILL_BEING_BROADCAST);
      // A join made now would miss what that process records later.
      if (heldByOthers.includes(recording)) {
        log(
          `finishing ${recording} is refused: ${recording} is held by a capture process left ` +
            'running (running.json)',
        );
        return refused(MESSAGE_HELD_BY_A_CAPTURE_LEFT_RUNNING);
      }
      // The notes are read only now: a capture that was ending has written its last ones.
      const found = await find(recording);
      if (found === null) return refused(MESSAGE_NO_SUCH_RECORDING);
      const { id, folder, notes } = found;
      // An ordinary run will do unless this call is what ends a broadcast. Then `ask` becomes the
      // run that sends a stop first. A recording that no broadcast made is ended here too, but
      // keeps the ordinary run.
      let ask = askForARun;
      try {
        if (!(await asItStands(found)).isOver) {
          if (notes.made === MADE_BY_A_BROADCAST) ask = parts.askForAStop;
          const why = typeof because === 'string' ? because : null;
          await decideItIsOver(folder, why, clock());
          log(`finishing ${id}: the broadcast is over (${why})`);
          recordingsChanged();
        }
        // Waits only until the join is queued. A recording that is joined already, or whose join
        // is not to be tried now, gets none, and the run below is asked for all the same.
        await joins.join(found);
      } catch (error) {
        return refused(MESSAGE_NOT_FINISHED + messageOf(error));
      }
      // Comes last, so that the run finds the end noted and any join queued.
      ask('finish');
      return { ok: true };
    },

    async vorbelsHasTheStop({ recording, atClock }) {
      if (!isAnId(recording)) return refused(MESSAGE_NO_SUCH_RECORDING);
      const hadItAtClock = aClockIn(atClock);
      // The clock can't stand in here: what is noted is when vorbels had the stop, and not when
      // this call came.
      if (hadItAtClock === null) return refused(MESSAGE_STOP_NOT_NOTED + NO_TIME);
      const found = await find(recording);
      if (found === null) return refused(MESSAGE_NO_SUCH_RECORDING);
      try {
        // This is the imported step and not the method around it, as a method's name is not in
        // scope within its own body.
        await vorbelsHasTheStop(found.folder, hadItAtClock);
      } catch (error) {
        return refused(MESSAGE_STOP_NOT_NOTED + messageOf(error));
      }
      // A run that was asked for sooner could find no stop noted, send another and note its own
      // later time.
      askForARun('vorbelsHasTheStop');
      return { ok: true };
    },

    async broadcastPressed({ atClock }) {
      const pressedAtClock = aClockIn(atClock);
      if (pressedAtClock === null) return refused(MESSAGE_PRESS_NOT_NOTED + NO_TIME);
      parts.letGoOfTheLineForAPress();
      log(
        'Broadcast this meeting was pressed: nothing is sent for two minutes, or until the ' +
          'broadcast is over',
      );
      try {
        // `recordings` reads this time back for each list, so it has to be on disk before the
        // press is answered.
        await noteThePress(runFolder, pressedAtClock);
        return { ok: true };
      } catch (error) {
        return refused(MESSAGE_PRESS_NOT_NOTED + messageOf(error));
      } finally {
        // Told even when the press could not be noted, as the line has been let go by then.
        recordingsChanged();
      }
    },

    release: aChange(async ({ id, folder }, by, atClock) => {
      if (!(await itIsReleased(folder, by, atClock))) {
        log(`releasing ${id} is refused: it is not held`);
        return MESSAGE_NOT_HELD;
      }
      log(
        `finishing ${id}: Send it anyway was pressed by person ${by.person}: it is sent at the ` +
          'next run, past the hold it was held for',
      );
      return null;
    }, 'released'),

    chooseMeeting: aChange(async ({ id, folder, notes }, by, atClock, asked) => {
      // The title has to be given even when there is none: an id with a null title is read, and an
      // id alone is refused.
      const meeting = meetingIn(asked['meeting']);
      if (meeting === null) return MESSAGE_NOT_WHICH_MEETING;
      // A meeting can't change under a send, so the person is refused. A new council cuts the send
      // instead.
      if (sendingNow.isGoing(id)) return MESSAGE_BEING_SENT_NOW;
      // Only a plain `true` counts, so a missing or odd value never passes for the person's
      // consent.
      const release = asked['release'] === true;
      if (!(await itsMeetingIs(folder, notes.made, meeting, by, release, atClock))) {
        log(
          `choosing a meeting for ${id} is refused: it was made by a broadcast, or is sent, ` +
            'refused, or begun at ve-zevoda',
        );
        return MESSAGE_MEETING_NOT_CHANGED;
      }
      const knowing = release ? ', knowing the meeting has a recording' : '';
      log(
        `finishing ${id}: person ${by.person} chose meeting ${meeting.meetingId} for it` +
          `${knowing}: what becomes of it is decided afresh`,
      );
      return null;
    }, 'meetingChosen'),

    chooseCouncil: aChange(async ({ id, folder, notes }, by, atClock, { council }) => {
      if (!isACouncilName(council)) return MESSAGE_NOT_WHICH_COUNCIL;
      if (!(await itsCouncilIs(folder, notes, council, by, atClock))) {
        log(
          `choosing a council for ${id} is refused: it was made by a broadcast, is sent, or was ` +
            'given one before',
        );
        return MESSAGE_COUNCIL_NOT_CHANGED;
      }
      log(`finishing ${id}: person ${by.person} made it a recording of ${council}`);
      // Compares with the notes found before the change. Choosing the same council again gives
      // false, and a send under way goes on.
      const isAnother = council !== notes.council;
      // The cut comes after the new council is noted, so that the next send finds that one and not
      // the old.
      if (isAnother && sendingNow.isGoing(id)) parts.cutTheSend(CUT_AS_ANOTHER_COUNCIL_IS_CHOSEN);
      return null;
    }, 'councilChosen'),

    setAside: aChange(async ({ id, folder }, by, atClock) => {
      // Passed on as a function, so that the step can ask at the moment it needs to know, and
      // asked again below to tell which refusal to give.
      const isGoing = () => sendingNow.isGoing(id);
      if (!(await itIsSetAside(folder, by, atClock, isGoing))) {
        if (isGoing()) return MESSAGE_BEING_SENT_NOW;
        log(`taking ${id} off the list is refused: it is sent`);
        return MESSAGE_SENT_ALREADY;
      }
      log(
        `finishing ${id}: person ${by.person} took it off the list: it is not sent, and is ` +
          'removed thirty days after it was recorded',
      );
      // No run follows this change, as it leaves nothing new to send.
      return null;
    }, null),

    async importRecording({ council, file, atClock }) {
      if (!isACouncilName(council)) return refused(MESSAGE_NOT_WHICH_COUNCIL);
      if (typeof file !== 'string' || file === '') {
        // A call without a file is no failure: it is answered with neither a recording nor a
        // refusal, and nothing is imported.
        return { ok: true, imported: { recording: null, refused: null } };
      }
      const imported = await imports.importRecording(council, file, aClockIn(atClock) ?? clock());
      // An import that gave no recording still has an `ok` answer, with the outcome in `imported`.
      // The screens and the run are left alone, as nothing was added.
      if (imported.recording !== null) {
        recordingsChanged();
        askForARun('recordingImported');
      }
      return { ok: true, imported };
    },

    async sendTheLog({ atClock }) {
      try {
        // Noted before the run is asked for, so that the run finds the log owed. If the noting
        // fails, no run is asked for.
        await logs.owed(aClockIn(atClock) ?? clock());
      } catch (error) {
        return refused(MESSAGE_LOG_NOT_NOTED + messageOf(error));
      }
      log("Send this device's log to support was pressed: it is sent at the next run");
      askForARun('logOwed');
      return { ok: true };
    },

    logToSupport: async () => ({ ok: true, log: await logs.asked() }),
  };
}

/**
 * Only builds the answer, so a caller has to return it: calling this alone stops nothing.
 */
function refused(message: string): FinishingAnswer {
  return { ok: false, message };
}
