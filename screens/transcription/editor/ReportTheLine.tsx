import { type ReactElement, useId } from 'react';
import { ReportThis, isolated } from '../../kit/index.ts';
import { lineInThePlaceOf, nameOf, speakerInWords } from './editedTranscript.ts';
import { lineTime } from './playing/lineTimes.ts';
import type { TranscriptProps } from './openTranscript.ts';

/** Reports the selected line to support, as the public reads it. */
export function ReportTheLine(props: TranscriptProps): ReactElement {
  const { meetingId, sessionProblem, state, loaded, playing } = props;
  const heading = useId();
  const { transcript } = loaded;
  const line = lineInThePlaceOf(state.selected, transcript);
  const speaker =
    line && speakerInWords(line.speaker, nameOf(line.speaker, transcript.speakerNames));
  return (
    <section className="form form--near" aria-labelledby={heading}>
      <h2 id={heading}>Report to Ondraval</h2>
      {line && speaker && (
        <ReportThis
          ask="Report the selected line"
          shown={`The line at ${lineTime(line, playing.kept)}, ${isolated(speaker)}: “${isolated(line.text)}”`}
          report={() => ({
            what: 'line',
            meeting: meetingId,
            line: { at: line.start, speaker, text: line.text },
          })}
          onSessionProblem={sessionProblem}
        />
      )}
    </section>
  );
}
