import { type ReactElement, useEffect, useRef, useState } from 'react';
import { CouldNotRead, FormMessage, Status, type useReading } from '../../../kit/index.ts';
import { ChangedByBoth } from '../../../kit/state/changedByMany.ts';
import type { AgendaItem } from '../../../vorbels/meetings/agenda.ts';
import { AGENDA_ITEM_GONE_TEXT } from '../../../vorbels/meetings/meetingChanges.ts';
import { messageOf, VorbelsError } from '../../../vorbels/client/vorbelsError.ts';
import { AgendaRow } from './AgendaRow.tsx';
import { meetingPermissions } from '../meetingPermissions.ts';
import { saveTheStart } from '../meetingSaves.ts';
import type { OpenMeetingProps, Playing } from '../openMeeting.ts';
import { useVorbelsSession } from '../../../vorbels/useVorbelsSession.ts';

export type AgendaTabProps = OpenMeetingProps & {
  agenda: ReturnType<typeof useReading<readonly AgendaItem[]>>;
  playing: Playing;
};

/** The agenda, with where each item starts in the recording. */
export function AgendaTab(props: AgendaTabProps): ReactElement {
  const { agenda, changes, meeting, isOnAir, playing } = props;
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
            onPlay={playing.from}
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

const MESSAGE_ANOTHER_VERSION =
  'Another version of the recording is in use now. Check the start, then save it again.';

/**
 * One item's start can be edited at a time. Afterwards, the focus goes back to the button that
 * opened its editor.
 */
function useStartEditor({ meeting, changes, agenda, playing }: AgendaTabProps) {
  const session = useVorbelsSession();
  const { readAgain, reading, change } = agenda;
  const { run, forget } = changes;
  const [editing, setEditing] = useState<number | null>(null);
  /** The version of the recording in whose time the start is typed. */
  const typedFor = useRef<number | null>(null);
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

  /** It is refused once: whoever saves it again has been told that the recording is another. */
  async function refuseTheTimeOfAnotherVersion(): Promise<void> {
    const before = typedFor.current;
    if (before === null || playing.version === null) return;
    typedFor.current = (await playing.version.readAgain()) ?? before;
    if (typedFor.current !== before) throw new VorbelsError(200, MESSAGE_ANOTHER_VERSION);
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
          if (startSeconds !== null) await refuseTheTimeOfAnotherVersion();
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
      typedFor.current = playing.version?.shown() ?? null;
      setEditing(itemId);
    },
    close(itemId: number) {
      forget();
      leave(itemId);
    },
  };
}
