/*
 * Looks up which yearly reports a council has and lists a pair of links for each. The lookup runs
 * through useReading, and the list, the waiting line and the sentence for no reports are all
 * derived from its two results, reading and isReading.
 */
import type { ReactElement } from 'react';
import { OutsideLink, Status, useReading } from '../../kit/index.ts';
import { onDemandReportsThere } from './onDemandReports.ts';

/** The yearly reports on who listened to past recordings. */
export function OnDemandReports({ council }: { council: string }): ReactElement {
  // Date.now() is read inside the callback, so each lookup works out its years from the current
  // time.
  const { reading } = useReading(() => onDemandReportsThere(council, Date.now()), council);
  // Whatever is not loaded counts as an empty list. The sentence for no reports therefore also has
  // to wait until isReading is false.
  const reports = reading.read === 'loaded' ? reading.value : [];
  return (
    <div className="stack">
      <p>
        How many people listened to past recordings, a report for each year. Each opens in your
        browser.
      </p>
      {reading.isReading && <Status>Finding which years have a report…</Status>}
      {!reading.isReading && reports.length === 0 && (
        <p>There are no on-demand reports for this council yet.</p>
      )}
      {reports.length > 0 && (
        <ul className="rows" aria-label="On-demand reports by year">
          {reports.map(({ year, interactiveUrl, pdfUrl }) => (
            <li key={year} className="report">
              <b>{year}</b>
              <OutsideLink
                address={interactiveUrl}
                label={`Interactive on-demand report for ${year}`}
              >
                Interactive
              </OutsideLink>
              <OutsideLink address={pdfUrl} label={`${year} on-demand report, PDF`}>
                PDF
              </OutsideLink>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
