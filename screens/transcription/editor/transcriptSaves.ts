/**
 * How corrections reach a transcript that others are correcting too. `seen` is what stood where somebody
 * typed, by the line or the speaker: what they have been shown since is written into it.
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
  /** The broadcast that the transcript is of: the service refuses what was changed of an earlier one. */
  run: string;
};

/** Gives what it says then. */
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
      // One that is gone is sent all the same: the service says why it is refused.
      return line ? new Map([[seq, line.text]]) : seen;
    },
    send: () => to.transcripts.correctALine(to.meetingId, { seq, text, run: to.run }),
  });
  const there = now.get(seq) ?? text;
  if (changedByBoth.length === 0) return there;
  seen.set(seq, there);
  throw new ChangedByBoth(changedByBothText(`The line is now ${quotedLast(there)}`));
}

/** It can't be put back: one that somebody has put right since is looked at first. */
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

/** Gives those that the speakers have then. */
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
      // A colleague may have chosen a councillor who was listed only now.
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

/** Null once the meeting was broadcast again. */
async function readItsRun({
  transcripts,
  meetingId,
  run,
}: TranscriptToSave): Promise<TranscriptRecord | null> {
  const transcript = await transcripts.readTheTranscript(meetingId);
  return transcript.startedAt === run ? transcript : null;
}
