import { type ReactElement, useEffect, useRef, useState } from 'react';
import { CouldNotRead, FormMessage, Status, type useReading } from '../../../kit/index.ts';
import { ChangedByBoth } from '../../../kit/state/changedByMany.ts';
import type { AgendaItem } from '../../../vorbels/meetings/agenda.ts';
import { AGENDA_ITEM_GONE_TEXT } from '../../../vorbels/meetings/meetingChanges.ts';
import { messageOf } from '../../../vorbels/client/vorbelsError.ts';
import type { PlayFrom } from '../../editing/screen/RecordingEditor.tsx';
import { AgendaRow } from './AgendaRow.tsx';
import { meetingPermissions } from '../meetingPermissions.ts';
import { saveTheStart } from '../meetingSaves.ts';
import type { OpenMeetingProps } from '../openMeeting.ts';
import { useVorbelsSession } from '../../../vorbels/useVorbelsSession.ts';

export type AgendaTabProps = OpenMeetingProps & {
  agenda: ReturnType<typeof useReading<readonly AgendaItem[]>>;
  /** Plays from a second of the version in use. */
  playFrom: PlayFrom | null;
};

/** The agenda, with where each item starts in the recording. */
export function AgendaTab(props: AgendaTabProps): ReactElement {
  const { agenda, changes, meeting, isOnAir, playFrom } = props;
  const { reading, readAgain } = agenda;
  const { lockedBy } = meetingPermissions(meeting);
  const { heading, list, editing, edit, save, close } = useStartEditor(props);
  const items = reading.read === 'loaded' ? reading.value : [];
  const refusal = changes.outcome?.change?.startsWith(START) ? changes.outcome.text : null;
  return (
    <>
      <h2 ref={heading} tabIndex={-1}>
        Agenda
      </h2>
      {lockedBy && <p className="small">Agenda items: From {lockedBy}: change it there</p>}
      {reading.read !== 'loaded' && reading.isReading && <Status>Getting the agenda…</Status>}
      {reading.read !== 'loading' && reading.failure !== null && !reading.isReading && (
        <CouldNotRead message={messageOf(reading.failure)} onTryAgain={readAgain} />
      )}
      {reading.read === 'loaded' && items.length === 0 && <p>This meeting has no agenda.</p>}
      {editing === null && <FormMessage message={refusal} />}
      <ol ref={list} className="rows">
        {items.map((item, at) => (
          <AgendaRow
            key={item.id}
            item={item}
            number={at + 1}
            mayChangeItsStart={isOnAir === null ? null : !isOnAir}
            isChanging={changes.working !== null}
            onEdit={() => edit(item.id)}
            onPlay={playFrom}
            editor={
              editing === item.id
                ? {
                    isSaving: changes.working === START + item.id,
                    refusal,
                    onSave: (seconds) => save(item, seconds),
                    onCancel: () => close(item.id),
                  }
                : null
            }
          />
        ))}
      </ol>
    </>
  );
}

const START = 'start ';

/**
 * One item's start can be edited at a time. Afterwards, the focus goes back to the button that
 * opened its editor.
 */
function useStartEditor({ meeting, changes, agenda }: AgendaTabProps) {
  const session = useVorbelsSession();
  const { readAgain, reading, change } = agenda;
  const { run, forget } = changes;
  const [editing, setEditing] = useState<number | null>(null);
  const heading = useRef<HTMLHeadingElement>(null);
  const list = useRef<HTMLOListElement>(null);
  const closed = useRef<number | null>(null);
  useEffect(() => {
    if (closed.current === null || reading.isReading) return;
    const button = list.current?.querySelector<HTMLElement>(`[data-start-of="${closed.current}"]`);
    closed.current = null;
    // The focus is moved only if the officer has not gone on to something else.
    if (document.activeElement === document.body) (button ?? heading.current)?.focus();
  });

  function leave(itemId: number): void {
    closed.current = itemId;
    setEditing(null);
  }

  function save(item: AgendaItem, startSeconds: number | null): void {
    const done = () => {
      leave(item.id);
      readAgain();
    };
    run(
      START + item.id,
      async () => {
        try {
          await saveTheStart(session, meeting.id, item, startSeconds);
        } catch (failure) {
          if (failure instanceof ChangedByBoth) readAgain();
          if (messageOf(failure) === AGENDA_ITEM_GONE_TEXT) done();
          throw failure;
        }
      },
      () => {
        // The new start is shown at once, as the read that follows it may fail.
        change((items) =>
          items.map((one) =>
            one.id === item.id ? { ...one, storedStartSeconds: startSeconds } : one,
          ),
        );
        done();
      },
    );
  }

  return {
    heading,
    list,
    editing,
    save,
    edit(itemId: number) {
      forget();
      setEditing(itemId);
    },
    close(itemId: number) {
      forget();
      leave(itemId);
    },
  };
}
