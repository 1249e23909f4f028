/** A transcript while it is being corrected: the service's text, and what was typed over it. */
import type {
  SpeakerName,
  TranscriptLine,
  TranscriptRecord,
  TranscriptionRosterMember,
} from '../client/records.ts';

export type EditedTranscript = {
  transcript: TranscriptRecord;
  /** Lines that were typed in, by their `seq`. */
  typedLines: ReadonlyMap<number, string>;
  /** Names that were typed, by the speaker's number. */
  typedNames: ReadonlyMap<number, string>;
};

/** The speakers' numbers, the lowest first. */
export function speakersOf({ lines }: TranscriptRecord): number[] {
  const speakers = new Set(lines.map(({ speaker }) => speaker));
  return [...speakers].toSorted((one, other) => one - other);
}

/** The speaker's name as typed so far, or else as stored. Empty when there is none. */
export function nameOf(
  speaker: number,
  stored: ReadonlyMap<number, string>,
  typed?: ReadonlyMap<number, string>,
): string {
  return typed?.get(speaker) ?? stored.get(speaker) ?? '';
}

export function speakerInWords(speaker: number, name: string): string {
  return name.trim() || `Speaker ${speaker + 1}, not named`;
}

export function isLineChanged({ seq, text }: TranscriptLine, edited: EditedTranscript): boolean {
  return (edited.typedLines.get(seq) ?? text) !== text;
}

export function areNamesChanged({ transcript, typedNames }: EditedTranscript): boolean {
  if (typedNames.size === 0) return false;
  const { speakerNames } = transcript;
  return speakersOf(transcript).some(
    (speaker) =>
      nameOf(speaker, speakerNames, typedNames).trim() !== nameOf(speaker, speakerNames).trim(),
  );
}

export function isUnsaved(edited: EditedTranscript): boolean {
  const { transcript, typedLines } = edited;
  // This goes through what was typed and not through all lines, as it runs at each key and a long
  // meeting has thousands of lines.
  const areLinesChanged = [...typedLines].some(([typedSeq, text]) => {
    const line = transcript.lines.find(({ seq }) => seq === typedSeq);
    return line !== undefined && line.text !== text;
  });
  return areLinesChanged || areNamesChanged(edited);
}

/** Leaves out names that are blank. */
export function namesGiven(
  names: Iterable<readonly [speaker: number, name: string]>,
): Map<number, string> {
  return new Map(
    [...names].flatMap(([speaker, name]) => {
      const given = name.trim();
      return given === '' ? [] : [[speaker, given]];
    }),
  );
}

/** A typed name that is exactly a councillor's is saved as that councillor. */
export function speakerNamesToSave(
  names: ReadonlyMap<number, string>,
  roster: readonly TranscriptionRosterMember[],
): SpeakerName[] {
  return [...names]
    .map(([speaker, name]) => ({
      speaker,
      name,
      rosterId: councillorNamed(name, roster)?.id ?? null,
    }))
    .toSorted((one, other) => one.speaker - other.speaker);
}

export function councillorNamed(
  name: string,
  roster: readonly TranscriptionRosterMember[],
): TranscriptionRosterMember | null {
  return roster.find((member) => member.name === name.trim()) ?? null;
}

/** The line with this number, or, once it is gone, the next one. Null gives the first line. */
export function lineInThePlaceOf(
  seq: number | null,
  { lines }: TranscriptRecord,
): TranscriptLine | null {
  if (seq === null) return lines[0] ?? null;
  return lines.find((line) => line.seq >= seq) ?? lines.at(-1) ?? null;
}

/** Lines that have not changed stay the same objects, so that they aren't drawn again. */
export function keepingWhatIsTheSame(
  before: TranscriptRecord,
  now: TranscriptRecord,
): TranscriptRecord {
  const known = new Map(before.lines.map((line) => [line.seq, line]));
  const areNamesTheSame =
    before.speakerNames.size === now.speakerNames.size &&
    [...now.speakerNames].every(([speaker, name]) => before.speakerNames.get(speaker) === name);
  return {
    ...now,
    speakerNames: areNamesTheSame ? before.speakerNames : now.speakerNames,
    lines: now.lines.map((line) => {
      const old = known.get(line.seq);
      return old && isTheSameLine(old, line) ? old : line;
    }),
  };
}

function isTheSameLine(one: TranscriptLine, other: TranscriptLine): boolean {
  return (
    one.text === other.text &&
    one.speaker === other.speaker &&
    one.start === other.start &&
    one.corrected === other.corrected
  );
}
