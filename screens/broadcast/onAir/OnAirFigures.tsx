import type { ReactElement } from 'react';
import { agendaStartMarks } from '../agenda/startedItems.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { ListenersLine } from '../listeners/ListenersLine.tsx';
import { LABEL_LISTENERS, listenersHearingLine } from '../words/capture.ts';
import { ON_AIR_WORDS } from '../words/onAir.ts';
import { YouTubeOnAirLine } from '../youTube/YouTubeOnAirLine.tsx';
import { heardOnAir, type Standing } from './lamps.ts';
import { thisDeviceLine } from './onAirLines.ts';
import type { MeetingOnAir } from './useMeetingOnAir.ts';
import './figures.css';

export type OnAirFiguresProps = {
  state: BroadcastControllerState;
  standing: Standing;
  meeting: MeetingOnAir;
};

/** Shows who is listening, and how this device is doing. */
export function OnAirFigures({ state, standing, meeting }: OnAirFiguresProps): ReactElement {
  const { capture, captureNotAnswering, fromABrowser, publicBroadcast } = state;
  const { listeners, agenda, broadcastStart, youTube } = meeting;
  const isHeard = isReachingListeners(state, standing);
  // Listeners of a muted room hear only silence, as in a pause.
  const judgement =
    isHeard && capture.muted ? 'paused' : heardOnAir(capture.onAir, publicBroadcast);
  const hearing = standing === 'lost' ? 'notReaching' : judgement;
  return (
    <dl className="figures">
      <dt>{LABEL_LISTENERS}</dt>
      <dd>
        {isHeard && listeners.count !== null ? (
          <ListenersLine
            listeners={listeners}
            broadcastStart={broadcastStart}
            agendaStarts={agendaStartMarks(agenda, broadcastStart)}
          />
        ) : (
          listenersHearingLine(captureNotAnswering ? null : hearing, listeners.count)
        )}
      </dd>
      {!fromABrowser && (
        <>
          <dt>{ON_AIR_WORDS.thisDevice}</dt>
          <dd>{thisDeviceLine(state, standing)}</dd>
        </>
      )}
      <YouTubeOnAirLine live={youTube} broadcastStart={broadcastStart} />
    </dl>
  );
}

/** Gives whether the figures begin with the number of listeners, and not with a sentence. */
export function showsACount(
  state: BroadcastControllerState,
  standing: Standing,
  { listeners }: MeetingOnAir,
): boolean {
  const { count, trend } = listeners;
  return isReachingListeners(state, standing) && count !== null && trend.length > 0;
}

function isReachingListeners(
  { capture, captureNotAnswering, publicBroadcast }: BroadcastControllerState,
  standing: Standing,
): boolean {
  const heard = heardOnAir(capture.onAir, publicBroadcast);
  return standing === 'live' && heard === 'onAir' && !captureNotAnswering;
}
