/*
 * Shows the hours transcribed and, below them, a table of meetings. Two readings arrive
 * separately: the usage decides whether anything is drawn, and the list of meetings is needed only
 * for the table. The areas are nested for that reason, so the total can be read while the meetings
 * are still loading or have failed. usageRows joins the two into the rows of the table.
 */
import type { ReactElement } from 'react';
import { Figures } from '../../kit/index.ts';
import type { TranscriptMeeting } from '../../transcription/client/records.ts';
import { ReadArea } from '../reading/ReadArea.tsx';
import type { ReadState } from '../reading/readState.ts';
import { countWords, hoursInWords } from './statisticsWords.ts';
import type { TranscriptionUsage } from '../../vorbels/figures/usage.ts';
import { type UsageRow, usageRows } from './usageRows.ts';

export type TranscriptionUsedProps = {
  usage: ReadState<TranscriptionUsage>;
  transcripts: ReadState<readonly TranscriptMeeting[]>;
  /**
   * Given to both areas, so a retry in either one runs the same callback.
   */
  onTryAgain: () => void;
};

/**
 * Without usage rows a sentence replaces the total, but the table is still drawn when there are
 * meetings, and those show "Not recorded" or "Being transcribed".
 */
export function TranscriptionUsed(props: TranscriptionUsedProps): ReactElement {
  const { usage, transcripts, onTryAgain } = props;
  return (
    <ReadArea state={usage} loading="Getting the transcription used…" onTryAgain={onTryAgain}>
      {(used) => (
        <>
          {used.rows.length === 0 ? (
            <p>No transcription has been used yet.</p>
          ) : (
            <Total usage={used} />
          )}
          <ReadArea
            state={transcripts}
            loading="Getting the meetings with a transcript…"
            onTryAgain={onTryAgain}
          >
            {(meetings) => <UsageTable rows={usageRows(used, meetings)} />}
          </ReadArea>
        </>
      )}
    </ReadArea>
  );
}

function Total({ usage }: { usage: TranscriptionUsage }): ReactElement {
  // The count comes from usage.meetings and not from the rows of the table, which can also list
  // meetings without recorded usage.
  const line = `across ${countWords(usage.meetings, 'meeting', 'meetings')}`;
  return (
    <>
      <Figures
        figures={[{ name: 'Hours transcribed', value: hoursInWords(usage.totalSeconds), line }]}
      />
      <p className="small parts__lead">
        Counted from the length of sound sent to be transcribed for each meeting, recorded when its
        transcript is finished. A meeting broadcast more than once counts every broadcast.
      </p>
    </>
  );
}

/**
 * The row keys join the title with the position, since two meetings may have the same title.
 */
function UsageTable({ rows }: { rows: readonly UsageRow[] }): ReactElement | null {
  // With no rows the caption and headings would stand over nothing, so the table is left out.
  if (rows.length === 0) return null;
  return (
    <table className="table usage">
      <caption>Meetings with a transcript, newest first</caption>
      <thead>
        <tr>
          <th scope="col">Meeting</th>
          <th scope="col">Date</th>
          <th scope="col" className="numbers">
            Transcribed
          </th>
        </tr>
      </thead>
      <tbody>
        {rows.map(({ title, date, length }, at) => (
          <tr key={`${title} ${at}`}>
            <td>{title}</td>
            <td>{date}</td>
            <td className="numbers">{length}</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
