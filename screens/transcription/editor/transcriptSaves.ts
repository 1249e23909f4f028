/**
 * Saves corrections to a transcript that others may be correcting too. `seen` has the text that was
 * there when somebody began to type, by the line or the speaker. Once a person is shown a newer
 * text, `seen` has that.
 */
import { quotedLast } from '../../words/names.ts';
import {
  ChangedByBoth,
  changedByBothText,
  doOnce,
  saveAmongMany,
} from '../../kit/state/changedByMany.ts';
import type { TranscriptLine, TranscriptRecord } from '../client/records.ts';
import type { TranscriptCalls } from '../client/transcripts.ts';
import { namesGiven, speakerNamesToSave } from './editedTranscript.ts';

export type TranscriptToSave = {
  transcripts: Pick<
    TranscriptCalls,
    | 'readTheTranscript'
    | 'readTranscriptionRoster'
    | 'correctALine'
    | 'takeOutALine'
    | 'nameTheSpeakers'
  >;
  meetingId: number;
  /** The broadcast that the transcript is from. The service refuses changes to an earlier one. */
  run: string;
};

/** Gives the line's text as it is after that. */
export async function saveTheLine(
  to: TranscriptToSave,
  seen: Map<number, string>,
  { seq, text }: { seq: number; text: string },
): Promise<string> {
  const { now, changedByBoth } = await saveAmongMany({
    seen,
    wanted: new Map(seen).set(seq, text),
    async read() {
      const line = (await readItsRun(to))?.lines.find((one) => one.seq === seq);
      // A line that is gone is sent all the same, as the service's refusal says why.
      return line ? new Map([[seq, line.text]]) : seen;
    },
    send: () => to.transcripts.correctALine(to.meetingId, { seq, text, run: to.run }),
  });
  const there = now.get(seq) ?? text;
  if (changedByBoth.length === 0) return there;
  seen.set(seq, there);
  throw new ChangedByBoth(changedByBothText(`The line is now ${quotedLast(there)}`));
}

/**
 * Takes out a line, which can't be put back. So this looks first whether somebody has corrected it
 * meanwhile.
 */
export async function takeOutTheLine(
  to: TranscriptToSave,
  { seq, text }: TranscriptLine,
): Promise<void> {
  const { transcripts, meetingId, run } = to;
  const isGone = async () => {
    const transcript = await readItsRun(to);
    const there = transcript?.lines.find((line) => line.seq === seq);
    if (there && there.text !== text) {
      throw new ChangedByBoth(
        `Someone else has changed this line. It is now ${quotedLast(there.text)}`,
      );
    }
    return transcript !== null && there === undefined;
  };
  await doOnce(() => transcripts.takeOutALine(meetingId, { seq, run }), isGone);
}

/** Gives all speakers' names as they are after that. */
export async function saveTheNames(
  to: TranscriptToSave,
  seen: Map<number, string>,
  typed: ReadonlyMap<number, string>,
): Promise<ReadonlyMap<number, string>> {
  const { transcripts, meetingId, run } = to;
  const before = namesGiven([...typed.keys()].map((speaker) => [speaker, seen.get(speaker) ?? '']));
  const { now, changedByBoth } = await saveAmongMany({
    seen: before,
    wanted: namesGiven(typed),
    read: async () => namesGiven((await readItsRun(to))?.speakerNames ?? before),
    async send(names) {
      // The roster is read again, as a colleague may have chosen a councillor who is new on it.
      const roster = await transcripts.readTranscriptionRoster();
      const named = { names: speakerNamesToSave(names, roster), run };
      await transcripts.nameTheSpeakers(meetingId, named);
    },
  });
  if (changedByBoth.length === 0) return now;
  const howItIsNow = changedByBoth.map((speaker) => {
    const name = now.get(speaker) ?? '';
    seen.set(speaker, name);
    const who = `Speaker ${speaker + 1}`;
    return name === '' ? `${who} is not named now.` : `${who} is now ${quotedLast(name)}`;
  });
  throw new ChangedByBoth(changedByBothText(...howItIsNow));
}

/** Reads the transcript. Null if the meeting was broadcast again. */
async function readItsRun({
  transcripts,
  meetingId,
  run,
}: TranscriptToSave): Promise<TranscriptRecord | null> {
  const transcript = await transcripts.readTheTranscript(meetingId);
  return transcript.startedAt === run ? transcript : null;
}
