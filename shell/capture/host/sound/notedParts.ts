/** What the notes are given as the recorder begins a part, and as Wowza first gets some of it. */
import { addPart, noteThatThePartWentToWowza } from '../../../recordings/noteOperations.ts';
import { writeTheNotes } from '../broadcastSteps.ts';
import type { BroadcastUnderWay } from '../broadcastUnderWay.ts';
import type { Host } from '../host.ts';

/** The screens hear of it at the next tick: after a held process, On air may be from before. */
export function partBegun(host: Host, fileName: string): void {
  const under = host.broadcast;
  if (under === null || under.recording === null) return;
  const confirmed = newPartsAreTheMeetings(under);
  if (addPart(under.recording.notes, fileName, host.parts.notesClocks, confirmed) === null) {
    host.parts.log(
      `the recorder began ${fileName}, which is not the part the notes name next: the notes are left as they were`,
    );
    return;
  }
  under.loss?.partsBegun.push(fileName);
  host.parts.log(`noted ${fileName}${confirmed ? '' : ", not yet known to be the meeting's"}`);
  void writeTheNotes(under);
}

/** Where a loss is not known to be lived through, the meeting may have ended meanwhile. */
function newPartsAreTheMeetings(under: BroadcastUnderWay): boolean {
  if (under.phase === 'recordingOnly') return true;
  if (under.stopPressed !== null) return under.stopPressed.confirmsEveryPart;
  return under.phase === 'live' && under.loss === null;
}

export function partSentToWowza(host: Host, fileName: string): void {
  const under = host.broadcast;
  if (under === null || under.recording === null) return;
  if (!noteThatThePartWentToWowza(under.recording.notes, fileName)) return;
  host.parts.log(`${fileName} went to Wowza live: noted`);
  void writeTheNotes(under);
}
