/*
 * Draws the recordings under one heading for each meeting. `recordingGroups` settles the groups,
 * their names and their order, and each recording becomes a `RecordingRow` that gets its group's
 * name as the meeting. The list keeps no state, so the decisions go straight from the rows to the
 * caller's callbacks.
 */
import { type ReactElement, useId } from 'react';
import type { Recording } from '../../../protocol/finishProtocol.ts';
import { groupHeading, LABEL_WHAT_BECAME_OF_THE_RECORDINGS } from '../words/recordingsList.ts';
import { recordingGroups } from './recordingGroups.ts';
import { RecordingRow, type RecordingRowProps } from './RecordingRow.tsx';
import './recordings.css';

/**
 * The two props left out differ from row to row, so the list fills them in itself. The rest are
 * the same for all the rows.
 */
export type RecordingsListProps = Omit<RecordingRowProps, 'recording' | 'meeting'> & {
  recordings: readonly Recording[];
  /**
   * The id of the recording to lead the list together with its group, or null for the usual order.
   */
  shownFirst: string | null;
};

/** Lists this device's recordings, with the officer's decisions about each. */
export function RecordingsList(props: RecordingsListProps): ReactElement {
  const { recordings, shownFirst } = props;
  const heading = useId();
  return (
    <section aria-labelledby={heading}>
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
                />
              ))}
            </ul>
          </li>
        ))}
      </ul>
    </section>
  );
}
