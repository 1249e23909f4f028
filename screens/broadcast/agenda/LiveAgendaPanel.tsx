import { type ReactElement, type ReactNode, useEffect, useEffectEvent } from 'react';
import { Status } from '../../kit/index.ts';
import { ConsolePart } from '../console/ConsolePart.tsx';
import { AGENDA_WORDS } from '../words/agenda.ts';
import { AgendaLine } from './AgendaLine.tsx';
import type { LiveAgenda } from './useLiveAgenda.ts';
import './agenda.css';

export type LiveAgendaPanelProps = {
  agenda: LiveAgenda;
  isPaused?: boolean;
  /** True while no item can be started. */
  tagsOff?: boolean;
};

/** The agenda of the meeting on air, where the officer marks each item as it begins. */
export function LiveAgendaPanel(props: LiveAgendaPanelProps): ReactElement {
  const { agenda, isPaused = false, tagsOff = false } = props;
  const closeTheQuestion = useEffectEvent(() => agenda.ask(null));
  useEffect(() => {
    if (tagsOff) closeTheQuestion();
  }, [tagsOff]);

  return (
    <ConsolePart
      heading={AGENDA_WORDS.heading}
      isWide
      foot={isPaused && <Status>{AGENDA_WORDS.paused}</Status>}
    >
      <AgendaItems agenda={agenda} tagsOff={tagsOff} />
    </ConsolePart>
  );
}

function AgendaItems({ agenda, tagsOff }: { agenda: LiveAgenda; tagsOff: boolean }): ReactNode {
  const { read } = agenda;
  if (read.is === 'reading') return null;
  if (read.is === 'notRead') return <Status>{AGENDA_WORDS.notRead}</Status>;
  if (read.items.length === 0) return <p>{AGENDA_WORDS.noItems}</p>;
  return (
    <ol className="agenda" data-off={tagsOff || undefined}>
      {read.items.map((item) => (
        <AgendaLine key={item.id} item={item} agenda={agenda} tagsOff={tagsOff} />
      ))}
    </ol>
  );
}
