/** A transcript as it is being put right: what was typed lies over what the service holds. */
import type {
  SpeakerName,
  TranscriptLine,
  TranscriptRecord,
  TranscriptionRosterMember,
} from '../client/records.ts';

export type EditedTranscript = {
  transcript: TranscriptRecord;
  /** By the line's seq. */
  typedLines: ReadonlyMap<number, string>;
  /** By the speaker's number. */
  typedNames: ReadonlyMap<number, string>;
};

/** Their numbers, rising. */
export function speakersOf({ lines }: TranscriptRecord): number[] {
  const speakers = new Set(lines.map(({ speaker }) => speaker));
  return [...speakers].toSorted((one, other) => one - other);
}

/** As it is typed, where names are being typed; empty for none. */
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
  // By what was typed, as a long meeting has thousands of lines, and this is asked at each key.
  const areLinesChanged = [...typedLines].some(([typedSeq, text]) => {
    const line = transcript.lines.find(({ seq }) => seq === typedSeq);
    return line !== undefined && line.text !== text;
  });
  return areLinesChanged || areNamesChanged(edited);
}

/** Without those that are blank. */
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

/** A name that is exactly a councillor's is that councillor. */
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

/** The line itself; once it is gone, the one that has taken its place. Null for the first. */
export function lineInThePlaceOf(
  seq: number | null,
  { lines }: TranscriptRecord,
): TranscriptLine | null {
  if (seq === null) return lines[0] ?? null;
  return lines.find((line) => line.seq >= seq) ?? lines.at(-1) ?? null;
}

/** What has not changed since stays the very same, so that it isn't drawn again. */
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
