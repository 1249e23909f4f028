import { type FormEvent, type ReactElement, useCallback, useId, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import {
  BackAskingFirst,
  Button,
  FormMessage,
  Notice,
  Screen,
  TextField,
  useUnsavedWork,
} from '../../kit/index.ts';
import type { MeetingDetails } from '../../vorbels/meetings/meetingChanges.ts';
import { useChangeRunner } from '../changes/useChangeRunner.ts';
import { refuseChangesWhileOnAir } from '../meeting/meetingPermissions.ts';
import { AgendaRows, type AgendaRowsProps } from './AgendaRows.tsx';
import { type MadeMeeting, makeMeeting, MESSAGE_MAY_HAVE_BEEN_MADE } from './makeMeeting.ts';
import {
  agendaIn,
  detailsIn,
  draftFor,
  type EditFor,
  type FormFor,
  isAgendaChanged,
  isUnsaved,
  type MeetingDraft,
  type Problems,
  whatIsWrong,
  withoutAnEmptyLastItem,
} from './meetingDraft.ts';
import { saveTheMeeting } from './saveMeeting.ts';
import './meetingForm.css';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';

export type MeetingFormProps = {
  formFor: FormFor;
  /** `details` is null when vorbels's answer was lost and the new meeting was found later. */
  onDone: (meetingId: number, details: MeetingDetails | null) => void;
  onCancel: () => void;
  onBackToTheList: () => void;
  onCheckSession: (note: string | null) => void;
};

/**
 * The form that makes a meeting by hand, or changes the details and agenda of one that was made so.
 */
export function MeetingForm(given: MeetingFormProps): ReactElement {
  const [formFor, setFormFor] = useState(given.formFor);
  const props = { ...given, formFor };
  const [typed, setDraft] = useState(() => draftFor(formFor));
  const draft = withoutAnEmptyLastItem(typed);
  const [problemsFound, setProblemsFound] = useState<Problems>({});
  const form = useRef<HTMLFormElement>(null);
  const formId = useId();
  const saving = useSaving(props, draft, (now, goingOn) => {
    setFormFor(now);
    setDraft(goingOn);
  });
  const { isSaving, mayHaveBeenMade } = saving;
  useUnsavedWork(isUnsaved(draft, formFor));

  function submit(event: FormEvent): void {
    event.preventDefault();
    if (isSaving || mayHaveBeenMade) return;
    const wrong = whatIsWrong(draft, formFor);
    // The fields must be marked before the first wrong one can be found.
    flushSync(() => setProblemsFound(wrong));
    if (Object.keys(wrong).length === 0) saving.save();
    else form.current?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus();
  }

  const changeRows = useCallback<AgendaRowsProps['onChange']>(
    (change) => setDraft((before) => ({ ...before, rows: change(before.rows) })),
    [],
  );
  const problems = stillThere(problemsFound, whatIsWrong(draft, formFor));
  const field = (name: keyof MeetingDetails) => ({
    value: draft[name],
    onChange: (value: string) => setDraft({ ...typed, [name]: value }),
    errorMessage: problems[name] ?? null,
    isReadOnly: isSaving,
    validationBehavior: 'aria' as const,
  });
  return (
    <Screen
      title={formFor.is === 'edit' ? 'Edit details' : 'New meeting'}
      footer={<Foot {...props} draft={draft} formId={formId} saving={saving} />}
    >
      <form ref={form} id={formId} className="details" onSubmit={submit} noValidate>
        {formFor.is === 'edit' && <p className="details__lead">{formFor.meeting.title}</p>}
        <div className="form">
          <TextField label="Title" isRequired {...field('title')} />
          <div className="two">
            <TextField label="Day" isRequired plainText {...field('day')} />
            <TextField label="Time" isRequired plainText {...field('time')} />
          </div>
          <TextField
            label="Venue"
            description="Leave it empty if there is none."
            {...field('venue')}
          />
        </div>
        <AgendaRows
          rows={typed.rows}
          problems={problems}
          isSaving={isSaving}
          onChange={changeRows}
        />
      </form>
    </Screen>
  );
}

type Saving = ReturnType<typeof useSaving>;

function useSaving(
  props: MeetingFormProps,
  draft: MeetingDraft,
  goOnFrom: (now: EditFor, draft: MeetingDraft) => void,
) {
  const { formFor, onDone } = props;
  const session = useVorbelsSession();
  const { working, outcome, run } = useChangeRunner(props.onCheckSession);

  function save(): void {
    if (formFor.is === 'edit') {
      const { id } = formFor.meeting;
      let saved: MeetingDetails | null = null;
      run(
        'save',
        async () => {
          await refuseChangesWhileOnAir(session, id);
          const outcome = await saveTheMeeting(session, formFor, draft);
          if (outcome.refusal !== null) {
            goOnFrom(outcome.formFor, outcome.draft);
            throw outcome.refusal;
          }
          saved = outcome.details;
        },
        () => onDone(id, saved),
      );
      return;
    }
    const [details, agenda] = [detailsIn(draft), agendaIn(draft)];
    const { knownIds } = formFor;
    let made: MadeMeeting | null = null;
    run(
      'save',
      async () => {
        made = await makeMeeting(session, { details, agenda }, knownIds);
      },
      () => made && onDone(made.id, made.wasFound ? null : details),
    );
  }

  const message = outcome?.text ?? null;
  return {
    save,
    message,
    isSaving: working !== null,
    /** True when the meeting may exist already, so that the form must not make it again. */
    mayHaveBeenMade: message === MESSAGE_MAY_HAVE_BEEN_MADE,
  };
}

type FootProps = MeetingFormProps & { draft: MeetingDraft; formId: string; saving: Saving };

function Foot({ formFor, draft, formId, saving, ...props }: FootProps): ReactElement {
  const { isSaving, mayHaveBeenMade } = saving;
  const warning = useId();
  const makesTheItemsAgain = isAgendaChanged(draft, formFor);
  return (
    <>
      <div className="notices">
        <FormMessage message={saving.message} />
        {makesTheItemsAgain && (
          <Notice gravity="warning" id={warning}>
            Saving a changed agenda makes its items again: each item kept keeps its start, and any
            documents attached to the items are removed.
          </Notice>
        )}
      </div>
      <Button
        type="submit"
        form={formId}
        variant="primary"
        isPending={isSaving}
        isDisabled={mayHaveBeenMade}
        {...(makesTheItemsAgain && { 'aria-describedby': warning })}
      >
        {formFor.is === 'edit' ? 'Save' : 'Make the meeting'}
      </Button>
      {mayHaveBeenMade ? (
        <Button onPress={props.onBackToTheList}>Back to the list</Button>
      ) : (
        <BackAskingFirst ask="Cancel" isDisabled={isSaving} onBack={props.onCancel} />
      )}
    </>
  );
}

/**
 * Takes away problems that are solved. New ones are shown only at the next save, and not while
 * somebody types.
 */
function stillThere(found: Problems, now: Problems): Problems {
  return Object.fromEntries(Object.entries(now).filter(([name]) => name in found));
}
