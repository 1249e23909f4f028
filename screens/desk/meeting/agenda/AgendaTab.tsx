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
  const { heading, list, editing, edit, save, close } = useStartEditors(props);
  const items = reading.read === 'loaded' ? reading.value : [];
  const { outcome } = changes;
  const refusalOf = (itemKey: string) =>
    outcome?.change === START + itemKey ? outcome.text : null;
  const isSaidInAnEditor = [...editing].some((itemKey) => refusalOf(itemKey) !== null);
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
      {outcome?.change?.startsWith(START) && !isSaidInAnEditor && (
        <FormMessage message={outcome.text} />
      )}
      <ol ref={list} className="rows">
        {items.map((item, at) => (
          <AgendaRow
            key={item.key}
            item={item}
            number={at + 1}
            mayChangeItsStart={isOnAir === null ? null : !isOnAir}
            isChanging={changes.working !== null}
            onEdit={() => edit(item.key)}
            onPlay={playing.from}
            editor={
              editing.has(item.key)
                ? {
                    isSaving: changes.working === START + item.key,
                    isDisabled: changes.working !== null,
                    refusal: refusalOf(item.key),
                    onSave: (seconds) => save(item, seconds),
                    onCancel: () => close(item.key),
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
 * Several starts can be edited side by side, so that opening one never drops what is typed in
 * another. Afterwards, the focus goes back to the button that opened the editor.
 */
function useStartEditors({ meeting, changes, agenda, playing }: AgendaTabProps) {
  const session = useVorbelsSession();
  const { readAgain, reading, change } = agenda;
  const { run, forget } = changes;
  const [editing, setEditing] = useState<ReadonlySet<string>>(new Set());
  /** The version of the recording in whose time each item's start is typed. */
  const typedFor = useRef(new Map<string, number | null>());
  const heading = useRef<HTMLHeadingElement>(null);
  const list = useRef<HTMLOListElement>(null);
  const closed = useRef<string | null>(null);
  useEffect(() => {
    if (closed.current === null || reading.isReading) return;
    const button = list.current?.querySelector<HTMLElement>(
      `[data-start-of="${CSS.escape(closed.current)}"]`,
    );
    closed.current = null;
    // The focus is moved only if the officer has not gone on to something else.
    if (document.activeElement === document.body) (button ?? heading.current)?.focus();
  });

  function leave(itemKey: string): void {
    closed.current = itemKey;
    setEditing((before) => new Set([...before].filter((other) => other !== itemKey)));
  }

  /** It is refused once: whoever saves it again has been told that the recording is another. */
  async function refuseTheTimeOfAnotherVersion(itemKey: string): Promise<void> {
    const before = typedFor.current.get(itemKey) ?? null;
    if (before === null || playing.version === null) return;
    const now = (await playing.version.readAgain()) ?? before;
    typedFor.current.set(itemKey, now);
    if (now !== before) throw new VorbelsError(200, MESSAGE_ANOTHER_VERSION);
  }

  function save(item: AgendaItem, startSeconds: number | null): void {
    const done = () => {
      leave(item.key);
      readAgain();
    };
    run(
      START + item.key,
      async () => {
        try {
          if (startSeconds !== null) await refuseTheTimeOfAnotherVersion(item.key);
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
            one.key === item.key ? { ...one, storedStartSeconds: startSeconds } : one,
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
    edit(itemKey: string) {
      forget();
      typedFor.current.set(itemKey, playing.version?.shown() ?? null);
      setEditing((before) => new Set([...before, itemKey]));
    },
    close(itemKey: string) {
      forget();
      leave(itemKey);
    },
  };
}
