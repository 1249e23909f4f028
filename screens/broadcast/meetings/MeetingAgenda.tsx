/*
 * Reads the agenda of one meeting and shows its items as a list inside a fold. Until there are
 * items to show, a small line says why. Each meeting in the list of today has its own reading, so
 * an agenda that fails leaves the other meetings as they are.
 */
import type { ReactElement } from 'react';
import { Fold, isolated, useReading } from '../../kit/index.ts';
import { readAgendaItems } from '../../vorbels/meetings/agenda.ts';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import { agendaItemsLine, TODAYS_MEETINGS_WORDS } from '../words/todaysMeetings.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';

export function MeetingAgenda({ meeting }: { meeting: WindowMeeting }): ReactElement {
  const session = useVorbelsSession();
  const { reading } = useReading(() => readAgendaItems(session, meeting.id), String(meeting.id));
  if (reading.read === 'loading') {
    return <p className="small today__line">{TODAYS_MEETINGS_WORDS.readingAgenda}</p>;
  }
  if (reading.read === 'failed') {
    return <p className="small today__line">{TODAYS_MEETINGS_WORDS.agendaNotSent}</p>;
  }
  const items = reading.value;
  // A meeting without items gets a sentence, as a fold would open on an empty list.
  if (items.length === 0) {
    return <p className="small today__line">{TODAYS_MEETINGS_WORDS.noAgenda}</p>;
  }
  // Two meetings with equally many items have the same line, so the fold's label puts the title
  // before it.
  const line = agendaItemsLine(items.length);
  return (
    <Fold line={line} label={`${isolated(meeting.title)}: ${line}`}>
      <ol className="numbered" aria-label={`Agenda: ${isolated(meeting.title)}`}>
        {items.map(({ id, number, title }) => (
          <li key={id}>
            <span>{number}</span> {isolated(title)}
          </li>
        ))}
      </ol>
    </Fold>
  );
}
