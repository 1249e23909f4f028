/** What the notes are given as the recorder begins a part, and as Wowza first gets some of it. */
import { addPart, noteThatThePartWentToWowza } from '../../../recordings/noteOperations.ts';
import type { HostBroadcast } from '../broadcast/hostBroadcast.ts';
import { doubtThePart, partsInDoubt } from '../broadcast/lastSleep.ts';
import { writeTheNotes } from '../broadcast/recordingUnderWay.ts';
import type { Host } from '../host.ts';

/** The screens hear of a new part at the next tick: until then, On air may be out of date. */
export function partBegun(host: Host, fileName: string): void {
  const broadcast = host.broadcast;
  if (broadcast === null || broadcast.recording === null) return;
  const confirmed = newPartsAreTheMeetings(broadcast);
  if (addPart(broadcast.recording.notes, fileName, host.parts.notesClocks, confirmed) === null) {
    host.parts.log(
      `the recorder began ${fileName}, which is not the part the notes name next: the notes are left as they were`,
    );
    return;
  }
  doubtThePart(broadcast.sleep, fileName);
  host.parts.log(`noted ${fileName}${confirmed ? '' : ", not yet known to be the meeting's"}`);
  void writeTheNotes(broadcast);
}

/** Where a loss is not known to be lived through, the meeting may have ended meanwhile. */
function newPartsAreTheMeetings(broadcast: HostBroadcast): boolean {
  if (broadcast.phase === 'recordingOnly') return true;
  if (broadcast.ending.stopPressed !== null) return broadcast.ending.stopPressed.confirmsEveryPart;
  return partsInDoubt(broadcast.sleep) === null;
}

export function partSentToWowza(host: Host, fileName: string): void {
  const broadcast = host.broadcast;
  if (broadcast === null || broadcast.recording === null) return;
  if (!noteThatThePartWentToWowza(broadcast.recording.notes, fileName)) return;
  host.parts.log(`${fileName} went to Wowza live: noted`);
  void writeTheNotes(broadcast);
}
