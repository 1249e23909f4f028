import { type ReactElement, useId, useState } from 'react';
import { SETTINGS } from '../../../protocol/settings.ts';
import { type Reported, reportToSupport } from '../../vorbels/meetings/supportReport.ts';
import { messageOf } from '../../vorbels/client/vorbelsError.ts';
import { Button } from '../buttons/Button.tsx';
import { TextField } from '../fields/TextField.tsx';
import { useAction } from '../state/useAction.ts';
import { useFocusBack } from '../state/useAsking.ts';
import { FormMessage } from '../telling/FormMessage.tsx';
import { Status } from '../telling/Status.tsx';
import { useUnsavedWork } from '../updates/holdTheUpdate.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';

export type ReportThisProps = {
  /** The text of the button that opens the form. */
  ask: string;
  /** A sentence that says what is reported. Null for a person, whose name is then asked for. */
  shown: string | null;
  report: (name: string) => Reported;
  /** Called with every failure, as the session may be over. */
  onSessionProblem: (failure: unknown) => void;
};

const LONGEST_NAME = 128;
const LONGEST_NOTE = 2000;
const ROWS = 4;

const MESSAGE_SENT =
  'Sent to Ondraval support, who will look into it. They may reply to you by email.';
const MESSAGE_KEPT = `Your report is kept, but its email to Ondraval support did not go. Please email ${SETTINGS.supportEmail} as well.`;

/** Reports something to the maker's support. */
export function ReportThis(props: ReportThisProps): ReactElement {
  const session = useVorbelsSession();
  const { ask, shown } = props;
  const [isOpen, setOpen] = useState(false);
  const [name, setName] = useState('');
  const [note, setNote] = useState('');
  const [notice, setNotice] = useState<string | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  const { running, run } = useAction();
  const askButton = useFocusBack(isOpen);
  const label = useId();
  const isSending = running !== null;
  useUnsavedWork(isOpen && name + note !== '');

  async function send(): Promise<void> {
    const [who, wrong] = [name.trim(), note.trim()];
    const missing = whatIsMissing(shown === null ? who : null, wrong);
    setFailure(missing);
    if (missing !== null) return;
    try {
      const { emailed } = await reportToSupport(session, props.report(who), wrong);
      setNotice(emailed ? MESSAGE_SENT : MESSAGE_KEPT);
      setName('');
      setNote('');
      setOpen(false);
    } catch (error) {
      props.onSessionProblem(error);
      setFailure(messageOf(error));
    }
  }

  return (
    <div className="form form--near">
      {isOpen ? (
        <div className="ask" role="group" aria-labelledby={label}>
          <p id={label} className="ask__question">
            {ask}
          </p>
          {shown && <p>{shown}</p>}
          <p className="small">
            Say what is wrong with it: for example abuse, harassment, something discriminatory or
            misleading, or something unlawful. Ondraval support reads every report and may reply to
            you by email.
          </p>
          {shown === null && (
            <TextField
              label="Their name"
              autoFocus
              maxLength={LONGEST_NAME}
              value={name}
              onChange={setName}
              isDisabled={isSending}
            />
          )}
          <TextField
            label="What is wrong"
            autoFocus={shown !== null}
            rows={ROWS}
            maxLength={LONGEST_NOTE}
            value={note}
            onChange={setNote}
            isDisabled={isSending}
          />
          <FormMessage message={failure} />
          <div className="buttons">
            <Button variant="primary" isPending={isSending} onPress={() => run(send)}>
              {isSending ? 'Sending…' : 'Send the report'}
            </Button>
            <Button
              isDisabled={isSending}
              onPress={() => {
                setOpen(false);
                setFailure(null);
              }}
            >
              Cancel
            </Button>
          </div>
        </div>
      ) : (
        <div>
          <Button
            ref={askButton}
            onPress={() => {
              setNotice(null);
              setFailure(null);
              setOpen(true);
            }}
          >
            {ask}
          </Button>
        </div>
      )}
      <Status>{notice}</Status>
    </div>
  );
}

/** Says what is missing, or null. `name` is null when no name is asked for. */
function whatIsMissing(name: string | null, note: string): string | null {
  if (note === '') return 'Say what is wrong, then send the report.';
  return name === '' ? 'Say who you are reporting, then send the report.' : null;
}
