/*
 * Turns the readings made for the home page into six short figures, each with a value and often a
 * line that explains it. Each reading passes through figureState, which deals with loading and
 * failure in one place, so the functions behind it see loaded values only. One failed reading
 * therefore spoils its own figures and leaves the rest. The year in the wording comes with the
 * readings, so that it matches the year that was asked for.
 */
import type { ReactElement } from 'react';
import { bytesInWords } from '../../kit/sizes.ts';
import type { ViewerYear } from '../../vorbels/figures/liveViewers.ts';
import { shortDateInWords } from '../../words/days.ts';
import { countWords, hoursInWords, inFigures } from '../../desk/statistics/statisticsWords.ts';
import { totalSize } from '../../vorbels/figures/usage.ts';
import { Figures, type Reading } from '../../kit/index.ts';
import type { BroadcastFigures } from './broadcastFigures.ts';
import type { HomeFigures } from './useHomeFigures.ts';

/**
 * The line is missing while a reading is loading or has failed, as there is nothing yet to
 * explain.
 */
type Figure = { value: string; line?: string };

export function CouncilFigures({ figures }: { figures: HomeFigures }): ReactElement {
  const { year } = figures;
  // Names are kept apart from the figures because figureState knows nothing of names; the two are
  // joined when drawn. Two of the figures share the viewers reading, so they load and fail
  // together.
  const shown: [name: string, figure: Figure][] = [
    [
      'Meetings with a recording',
      figureState(figures.meetings, (meetings) => ({
        value: inFigures(meetings.filter(({ hasRecording }) => hasRecording).length),
        line: 'broadcast or uploaded',
      })),
    ],
    ['Broadcast days', figureState(figures.viewers, (viewers) => broadcastDays(viewers, year))],
    ['Total views', figureState(figures.viewers, (viewers) => totalViews(viewers, year))],
    [
      'Hours transcribed',
      figureState(figures.transcription, ({ totalSeconds, meetings }) => ({
        value: hoursInWords(totalSeconds),
        line: `across ${countWords(meetings, 'meeting', 'meetings')}`,
      })),
    ],
    [
      'Storage used',
      figureState(figures.files, (files) => ({
        value: bytesInWords(totalSize(files)),
        line: `in ${countWords(files.length, 'file', 'files')}`,
      })),
    ],
    ['Minutes broadcast', figureState(figures.broadcasts, minutesBroadcast)],
  ];
  return (
    <section aria-labelledby="figures">
      <h2 id="figures">This council's figures</h2>
      <Figures figures={shown.map(([name, figure]) => ({ name, ...figure }))} />
    </section>
  );
}

/**
 * The figure function is called for a loaded reading alone. Loading gives an ellipsis and failure
 * gives 'Not known', so that a failure can't be mistaken for a count of nought.
 */
function figureState<Value>(reading: Reading<Value>, figure: (value: Value) => Figure): Figure {
  if (reading.read === 'loading') return { value: '…' };
  return reading.read === 'loaded' ? figure(reading.value) : { value: 'Not known' };
}

/**
 * For a reading that succeeded and found no viewer figures, which is why it reads differently from
 * 'Not known'.
 */
function noViewers(year: number): Figure {
  return { value: '—', line: `No viewer figures for ${year} yet` };
}

function broadcastDays(viewers: ViewerYear | null, year: number): Figure {
  if (viewers === null) return noViewers(year);
  return { value: inFigures(viewers.activeDays), line: `in ${year}` };
}

function totalViews(viewers: ViewerYear | null, year: number): Figure {
  if (viewers === null) return noViewers(year);
  const days = countWords(viewers.activeDays, 'day', 'days');
  return { value: inFigures(viewers.total), line: `over ${days} in ${year}` };
}

function minutesBroadcast({
  since,
  meetingsBroadcast,
  broadcasts,
  secondsBroadcast,
  broadcastsWithoutLength,
}: BroadcastFigures): Figure {
  const sinceThen = `since ${shortDateInWords(since)}`;
  // Two cases have no minutes to show. With 0 broadcasts the line says there were none; with 3
  // broadcasts and 0 seconds it counts the 3 and says that none has a length yet.
  if (secondsBroadcast <= 0) {
    if (broadcasts === 0) return { value: '—', line: `No broadcasts ${sinceThen}` };
    const counted = countWords(broadcasts, 'broadcast', 'broadcasts');
    return { value: '—', line: `${counted} ${sinceThen}, none with a length yet` };
  }
  const meetings = countWords(meetingsBroadcast, 'meeting', 'meetings');
  const left = countWords(broadcastsWithoutLength, 'broadcast has', 'broadcasts have');
  // Minutes are rounded to the nearest whole: 5,430 seconds are 90.5 minutes and give 91, while 20
  // seconds give 0. The sentence about missing lengths is added only when some broadcasts have
  // none, as their time is not in the total.
  return {
    value: inFigures(Math.round(secondsBroadcast / 60)),
    line: `in ${meetings} ${sinceThen}${broadcastsWithoutLength > 0 ? `. ${left} no length.` : ''}`,
  };
}
