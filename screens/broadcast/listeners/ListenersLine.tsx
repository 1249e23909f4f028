import { type ReactElement, useState } from 'react';
import { Button as PlainButton } from 'react-aria-components/Button';
import { Button, ModalDialog } from '../../kit/index.ts';
import type { AgendaMark } from '../agenda/startedItems.ts';
import { LISTENERS_WORDS, listenersTrend, minutesAgo } from '../words/listeners.ts';
import { timed } from './listenerHistory.ts';
import type { ListenersState } from './listeners.ts';
import { asPoints, listenersChart, trendPoints } from './listenersChart.ts';
import { ListenersChartPicture } from './ListenersChartPicture.tsx';
import './listeners.css';

export type ListenersLineProps = {
  listeners: ListenersState;
  broadcastStart: number | null;
  agendaStarts: readonly AgendaMark[];
};

/** Shows the number of listeners and the last half hour. A press shows them since the start. */
export function ListenersLine(props: ListenersLineProps): ReactElement {
  const { listeners, broadcastStart, agendaStarts } = props;
  const { count, trend, history } = listeners;
  const [isOpen, setOpen] = useState(false);
  if (trend.length === 0) return <span className="listeners__count">{count}</span>;

  const samples = history.length > 0 ? history : timed(trend);
  const chart = isOpen ? listenersChart(samples, agendaStarts, broadcastStart) : null;
  const close = () => setOpen(false);
  return (
    <>
      <PlainButton className="listeners" onPress={() => setOpen(true)}>
        <span className="listeners__count">
          {count}
          <span className="visually-hidden"> {LISTENERS_WORDS.showThem}</span>
        </span>
        <Trend trend={trend} />
      </PlainButton>
      <p className="band__line small">{listenersTrend(trend)}</p>
      {isOpen && (
        <ModalDialog title={LISTENERS_WORDS.sinceTheStart} onClose={close} closesOutside>
          {chart ? <ListenersChartPicture chart={chart} /> : <p>{listenersTrend(trend)}</p>}
          <div className="buttons">
            <Button onPress={close}>{LISTENERS_WORDS.close}</Button>
          </div>
        </ModalDialog>
      )}
    </>
  );
}

function Trend({ trend }: { trend: readonly { viewers: number }[] }): ReactElement {
  const points = trendPoints(trend);
  const last = points.at(-1);
  return (
    <span aria-hidden="true">
      <svg className="listeners__trend" viewBox="0 0 120 32">
        <path d="M0 3h120" strokeDasharray="3 3" strokeWidth="1" opacity=".6" />
        <polyline fill="none" points={asPoints(points)} />
        {last && <circle cx={last.x} cy={last.y} r="3" />}
      </svg>
      <span className="listeners__ends">
        <span>{minutesAgo(Math.max(1, trend.length - 1))}</span>
        <span>{LISTENERS_WORDS.now}</span>
      </span>
    </span>
  );
}
