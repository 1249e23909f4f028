import type { ReactElement } from 'react';
import { Button as PlainButton } from 'react-aria-components/Button';
import { Button, FormMessage, isolated, Question, useFocusBack } from '../../kit/index.ts';
import type { AgendaItem } from '../../vorbels/meetings/agenda.ts';
import {
  AGENDA_WORDS,
  type ItemStarted,
  startAgainQuestion,
  startedAtLine,
  startedInLine,
  startThisItemLabel,
} from '../words/agenda.ts';
import { startedInThisBroadcast } from './startedItems.ts';
import type { LiveAgenda } from './useLiveAgenda.ts';

export type AgendaLineProps = { item: AgendaItem; agenda: LiveAgenda; tagsOff: boolean };

export function AgendaLine({ item, agenda, tagsOff }: AgendaLineProps): ReactElement {
  const { broadcastStart, tagging, problem } = agenda;
  const isNow = agenda.itemUnderWay?.id === item.id;
  const isAsking = agenda.asking === item.id;
  const isTagging = tagging === item.id;
  const isDisabled = tagsOff || (tagging !== null && !isTagging);
  const wasStarted = startedInThisBroadcast(item, broadcastStart);
  const started = whenStarted(item, broadcastStart);
  const askButton = useFocusBack(isAsking);
  const named = { number: item.number ?? '', title: item.title };

  return (
    <li className="agenda__item" data-now={isNow || undefined}>
      {isAsking ? (
        <span className="agenda__start">{START}</span>
      ) : (
        <PlainButton
          ref={askButton}
          className="agenda__start"
          aria-label={startThisItemLabel(named.number, named.title)}
          isPending={isTagging}
          isDisabled={isDisabled}
          onPress={() => (isNow || wasStarted ? agenda.ask(item.id) : agenda.tag(item.id))}
        >
          {START}
        </PlainButton>
      )}
      <div>
        <p className="agenda__title">
          {item.number && <span className="agenda__number">{item.number}</span>}{' '}
          {isolated(item.title)}
        </p>
        {isNow && <p className="word word--now">{AGENDA_WORDS.now}</p>}
        {wasStarted && !isNow && (
          <p className="small">
            {'atClock' in started
              ? startedAtLine(started.atClock)
              : startedInLine(started.secondsIn)}
          </p>
        )}
      </div>
      {isAsking && (
        <Question asks={startAgainQuestion(named, started)}>
          <Button
            variant="primary"
            isDisabled={isDisabled}
            onPress={() => {
              agenda.ask(null);
              agenda.tag(item.id);
            }}
          >
            {AGENDA_WORDS.startAgain}
          </Button>
          <Button onPress={() => agenda.ask(null)}>{AGENDA_WORDS.leaveIt}</Button>
        </Question>
      )}
      {problem?.item === item.id && <FormMessage message={problem.message} />}
    </li>
  );
}

const START = (
  <svg viewBox="0 0 16 16" aria-hidden="true">
    <path d="M4 2.5v11l9.5-5.5z" />
  </svg>
);

function whenStarted({ startedAtSeconds }: AgendaItem, broadcastStart: number | null): ItemStarted {
  return broadcastStart === null || startedAtSeconds === null
    ? { secondsIn: startedAtSeconds ?? 0 }
    : { atClock: broadcastStart + startedAtSeconds * 1000 };
}
