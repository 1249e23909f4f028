/*
 * Draws the live figures from a ReadState that its parent holds, one tab for each year. ReadArea
 * is given the state and the retry callback, and its child function turns the loaded years into
 * tabs, or into a sentence when the list is empty. Only the chosen tab is kept here. Each tab's
 * content reduces its year to the days with viewers, and the chart and the table both draw that
 * same list.
 */
import { type ReactElement, useState } from 'react';
import { Figures, Tabs } from '../../kit/index.ts';
import { ReadArea } from '../reading/ReadArea.tsx';
import type { ReadState } from '../reading/readState.ts';
import type { ViewerYear } from '../../vorbels/figures/liveViewers.ts';
import { shortDateInWords } from '../../words/days.ts';
import { countWords, inFigures } from './statisticsWords.ts';
import { ViewersChart } from './ViewersChart.tsx';

export type LiveViewersProps = {
  state: ReadState<readonly ViewerYear[]>;
  onTryAgain: () => void;
};

/** The number of people who listened live, year by year. */
export function LiveViewers({ state, onTryAgain }: LiveViewersProps): ReactElement {
  // Stays null until somebody picks a tab. Until then the first year in the list is selected, so
  // the default follows the list and needs no effect to set it once the years have loaded.
  const [chosen, setChosen] = useState<string | null>(null);
  return (
    <ReadArea state={state} loading="Getting the viewer statistics…" onTryAgain={onTryAgain}>
      {(years) =>
        years.length === 0 ? (
          <p>
            No viewer statistics yet. They appear here once the council has broadcast a meeting.
          </p>
        ) : (
          <Tabs
            label="Which year"
            asStrip
            selected={chosen ?? String(years[0]?.year)}
            onChange={setChosen}
            tabs={years.map((year) => ({
              id: String(year.year),
              title: year.year,
              content: <OneYear year={year} />,
            }))}
          />
        )
      }
    </ReadArea>
  );
}

/**
 * The four figures are shown even for a year without viewers. Only the chart and the table give
 * way to a sentence then.
 */
function OneYear({ year }: { year: ViewerYear }): ReactElement {
  const { peak, total, activeDays, averageOnActiveDays } = year;
  // Days with 0 viewers are left out of both the chart and the table. The order is kept, oldest
  // first, which the chart needs; the table reverses a copy to put the newest first.
  const days = year.days.filter(({ viewers }) => viewers > 0);
  // A peak of 0 has no day worth naming, so its date is not shown.
  const busiest = peak.viewers > 0 ? `on ${shortDateInWords(peak.date)}` : 'no viewers yet';
  return (
    <>
      <Figures
        acrossFour
        figures={[
          { name: 'Peak viewers', value: inFigures(peak.viewers), line: busiest },
          { name: 'Average', value: inFigures(averageOnActiveDays), line: 'per broadcast day' },
          {
            name: 'Total views',
            value: inFigures(total),
            line: `over ${countWords(activeDays, 'day', 'days')}`,
          },
          { name: 'Broadcast days', value: inFigures(activeDays), line: `in ${year.year}` },
        ]}
      />
      {days.length === 0 ? (
        <p>No viewers were recorded in {year.year}.</p>
      ) : (
        <div className="beside">
          <ViewersChart year={year} days={days} />
          <table className="table">
            <caption>Days with viewers in {year.year}, newest first</caption>
            <thead>
              <tr>
                <th scope="col">Day</th>
                <th scope="col" className="numbers">
                  Viewers
                </th>
              </tr>
            </thead>
            <tbody>
              {days.toReversed().map(({ date, viewers }, at) => (
                <tr key={`${date} ${at}`}>
                  <td>{shortDateInWords(date)}</td>
                  <td className="numbers">{inFigures(viewers)}</td>
                </tr>
              ))}
            </tbody>
          </table>
        </div>
      )}
    </>
  );
}
