/**
 * The lines of a transcript. A long meeting has thousands, so they are grouped into parts: the
 * browser lays out only the parts in sight, and a part is drawn again only when something in it has
 * changed.
 */
import {
  memo,
  type ReactElement,
  type ReactNode,
  useDeferredValue,
  useId,
  useMemo,
  useRef,
} from 'react';
import { AskFirstButton, Button, OutcomeSaid, isolated } from '../../kit/index.ts';
import type { KeptPieces } from '../../recording/keptPieces.ts';
import type { TranscriptLine } from '../client/records.ts';
import { isLineChanged, lineInThePlaceOf, nameOf, speakerInWords } from './editedTranscript.ts';
import { isCutOut, lineTime } from './playing/lineTimes.ts';
import type { TranscriptProps } from './openTranscript.ts';
import { selectInPlace } from './selectInPlace.ts';
import type { TranscriptEditor } from './transcriptEditor.ts';

const LINES_IN_A_PART = 40;
/** The first parts are drawn at once, so that people can read them while the others follow. */
const PARTS_DRAWN_FIRST = 2;
/**
 * The height of a line with two lines of text, as most have. The browser reckons with it for parts
 * out of sight.
 */
const LINE_HEIGHT_REM = 4.7;

export function TranscriptLines(props: TranscriptProps): ReactElement {
  const { editor, state, loaded, playing } = props;
  const { transcript, typedLines } = loaded;
  const { outcome } = state;
  const selected = lineInThePlaceOf(state.selected, transcript);
  const about = outcome?.change?.seq ?? null;
  const spokenOf = about === null ? null : lineInThePlaceOf(about, transcript);
  // A name can stand beside thousands of lines. So it is drawn when the browser has time, and typing
  // is never held up.
  const typedNames = useDeferredValue(loaded.typedNames);
  const parts = useDeferredValue(Infinity, PARTS_DRAWN_FIRST);
  const { lines: allLines } = transcript;
  const allParts = useMemo(() => inParts(allLines), [allLines]);
  const seqsAtWork = [...typedLines.keys(), selected?.seq, spokenOf?.seq];
  const partsAtWork = new Set(seqsAtWork.map((seq) => seq !== undefined && partOf(seq)));
  return (
    // The key has the lines of another broadcast drawn anew: they have the same numbers, but
    // nothing else in common.
    <div key={transcript.startedAt} className="lines" role="list" aria-label="The transcript">
      {allParts.slice(0, parts).map(({ part, lines }) => (
        <Part
          key={part}
          editor={editor}
          lines={lines}
          kept={playing.kept}
          speakerNames={transcript.speakerNames}
          typedNames={typedNames}
          atWork={partsAtWork.has(part) ? { ...props, selected, spokenOf } : null}
        />
      ))}
    </div>
  );
}

/**
 * Lines are grouped by their numbers, so that taking one out doesn't move others to another part.
 */
function inParts(lines: readonly TranscriptLine[]): LinesOfAPart[] {
  const parts: LinesOfAPart[] = [];
  for (const line of lines) {
    const part = partOf(line.seq);
    const last = parts.at(-1);
    if (last?.part === part) last.lines.push(line);
    else parts.push({ part, lines: [line] });
  }
  return parts;
}

type LinesOfAPart = { part: number; lines: TranscriptLine[] };

function partOf(seq: number): number {
  return Math.floor(seq / LINES_IN_A_PART);
}

type PartProps = {
  editor: TranscriptEditor;
  lines: readonly TranscriptLine[];
  kept: KeptPieces;
  speakerNames: ReadonlyMap<number, string>;
  typedNames: ReadonlyMap<number, string>;
  /** Null for a part in which no line is selected, being changed or mentioned in a message. */
  atWork: AtWork | null;
};

type AtWork = TranscriptProps & {
  selected: TranscriptLine | null;
  spokenOf: TranscriptLine | null;
};

const Part = memo(function Part(props: PartProps): ReactElement {
  const { editor, lines, kept, speakerNames, typedNames, atWork } = props;
  const height = `auto ${lines.length * LINE_HEIGHT_REM}rem`;
  return (
    <div className="lines__part" style={{ containIntrinsicBlockSize: height }}>
      {lines.map((line) => (
        <Line
          key={line.seq}
          editor={editor}
          line={line}
          kept={kept}
          who={speakerInWords(line.speaker, nameOf(line.speaker, speakerNames, typedNames))}
          text={atWork?.loaded.typedLines.get(line.seq) ?? line.text}
          isSelected={line === atWork?.selected}
          // The other lines stay open, as people type on while one is saved.
          isDisabled={atWork?.state.working?.seq === line.seq}
          more={atWork && belowTheLine(line, atWork)}
        />
      ))}
    </div>
  );
}, isTheSamePart);

function isTheSamePart(before: PartProps, now: PartProps): boolean {
  return (
    Object.keys(now).every((name) => {
      const key = name as keyof PartProps;
      return key === 'lines' || before[key] === now[key];
    }) &&
    (before.lines === now.lines ||
      (before.lines.length === now.lines.length &&
        now.lines.every((line, at) => line === before.lines[at])))
  );
}

function belowTheLine(line: TranscriptLine, atWork: AtWork): ReactNode {
  const { selected, spokenOf, state, loaded } = atWork;
  const [isSelected, isChanged] = [line === selected, isLineChanged(line, loaded)];
  const outcome = line === spokenOf ? state.outcome : null;
  const isSaved = outcome?.isRefusal === false && outcome.change?.seq === line.seq;
  if (!isSelected && !isChanged && outcome === null) return null;
  return (
    <>
      {(isSelected || isChanged) && <LineTools {...atWork} {...{ line, isSelected, isChanged }} />}
      {(isSelected || isSaved) && (
        <div className="line__saved">{isSaved && <OutcomeSaid outcome={outcome} asALine />}</div>
      )}
      {outcome && !isSaved && <OutcomeSaid outcome={outcome} />}
    </>
  );
}

type LineProps = {
  editor: TranscriptEditor;
  line: TranscriptLine;
  kept: KeptPieces;
  who: string;
  text: string;
  isSelected: boolean;
  isDisabled: boolean;
  /** What stands below the line's text. */
  more: ReactNode;
};

const Line = memo(function Line(props: LineProps): ReactElement {
  const { editor, line, kept, who, text, isSelected, isDisabled, more } = props;
  const cut = useId();
  const isCut = isCutOut(line, kept);
  const at = lineTime(line, kept);
  const entry = useRef<HTMLDivElement>(null);
  const select = () => {
    if (entry.current && !isSelected) {
      selectInPlace(entry.current, () => editor.select(line.seq));
    }
  };
  return (
    <div
      ref={entry}
      className="line"
      role="listitem"
      data-selected={isSelected || undefined}
      onClick={select}
    >
      <p className="line__who">
        <span className="small numbers">{at}</span>
        <b>{who}</b>
        {isCut && (
          <span id={cut} className="small">
            cut from this version
          </span>
        )}
      </p>
      <textarea
        className="input line__text"
        rows={2}
        // With autocompletion, the browser would look through all of the page's fields at each key.
        autoComplete="off"
        aria-label={`What ${isolated(who)} said at ${at}`}
        aria-describedby={isCut ? cut : undefined}
        disabled={isDisabled}
        value={text}
        onFocus={select}
        onChange={(event) => editor.typeInALine(line.seq, event.currentTarget.value)}
      />
      {more}
    </div>
  );
});

type LineToolsProps = TranscriptProps & {
  line: TranscriptLine;
  isSelected: boolean;
  isChanged: boolean;
};

function LineTools(props: LineToolsProps): ReactElement {
  const { editor, state, loaded, playing, line, isSelected, isChanged } = props;
  const { kept, playFrom } = playing;
  const { working } = state;
  const at = lineTime(line, kept);
  const who = speakerInWords(line.speaker, nameOf(line.speaker, loaded.transcript.speakerNames));
  const isOfThis = working?.seq === line.seq;
  const isSaving = isOfThis && working.what === 'save';
  const isTakingOut = isOfThis && working.what === 'takeOut';
  const canBePlayed = !loaded.transcript.live && !isCutOut(line, kept);
  return (
    <div>
      <div className="buttons">
        <Button
          variant="primary"
          aria-label={`Save the line at ${at}`}
          isPending={isSaving}
          isDisabled={!isSaving && (!isChanged || working !== null)}
          onPress={() => editor.saveTheLine(line.seq, at)}
        >
          Save
        </Button>
        {isSelected && (
          <AskFirstButton
            ask="Take out"
            aria-label={`Take out the line at ${at}`}
            isDisabled={working !== null && !isTakingOut}
            isPending={isTakingOut}
            question={`Take out the line at ${at}, ${isolated(who)}: “${isolated(line.text)}”? ${TAKEN_OUT_FOR_GOOD}`}
            yes="Take it out"
            no="Keep it"
            onYes={() => editor.takeOutTheLine(line.seq, at)}
          />
        )}
        {isSelected && canBePlayed && playFrom && (
          <Button
            variant="quiet"
            aria-label={`Play from this line, ${at}`}
            onPress={() => playFrom(line)}
          >
            Play from this line
          </Button>
        )}
      </div>
      {isSelected && !loaded.transcript.live && playing.player}
    </div>
  );
}

const TAKEN_OUT_FOR_GOOD =
  "It goes from the transcript and the council's players at once, and cannot be put back from here. The meeting's summary is then held back from the public until you publish it here, as it is or changed.";
