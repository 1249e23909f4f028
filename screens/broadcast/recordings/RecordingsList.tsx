import { type ReactElement, useId, useState } from 'react';
import type { Recording } from '../../../protocol/finishProtocol.ts';
import { settlingClass, useSettling } from '../../kit/index.ts';
import { groupHeading, LABEL_WHAT_BECAME_OF_THE_RECORDINGS } from '../words/recordingsList.ts';
import { recordingGroups } from './recordingGroups.ts';
import { RecordingRow, type RecordingRowProps } from './RecordingRow.tsx';
import './recordings.css';

export type RecordingsListProps = Omit<RecordingRowProps, 'recording' | 'meeting' | 'onMoved'> & {
  recordings: readonly Recording[];
  shownFirst: string | null;
};

/** Lists this device's recordings, with the officer's decisions about each. */
export function RecordingsList(props: RecordingsListProps): ReactElement {
  const { recordings, shownFirst, choosingFor } = props;
  const heading = useId();
  /** The last change of height in each row. */
  const [moved, setMoved] = useState<Readonly<Record<string, string>>>({});
  const rows = recordings.map(({ id, sending }) => `${id} ${sending} ${moved[id] ?? ''}`);
  const isSettling = useSettling([...rows, choosingFor].join('|'));
  return (
    <section className={settlingClass(isSettling)} aria-labelledby={heading}>
      <h2 id={heading}>{LABEL_WHAT_BECAME_OF_THE_RECORDINGS}</h2>
      <ul className="recordings">
        {recordingGroups(recordings, shownFirst).map((group) => (
          <li key={group.key}>
            <h3>{groupHeading(group.name, group.recordings.length)}</h3>
            <ul className="rows">
              {group.recordings.map((recording) => (
                <RecordingRow
                  {...props}
                  key={recording.id}
                  recording={recording}
                  meeting={group.name}
                  onMoved={(what) => setMoved((before) => ({ ...before, [recording.id]: what }))}
                />
              ))}
            </ul>
          </li>
        ))}
      </ul>
    </section>
  );
}
