import { type ReactElement, type ReactNode, useId } from 'react';
import { Button, Facts, ModalDialog } from '../../kit/index.ts';
import './countdown.css';
import { COUNTS_FROM_SECONDS, useCountdown } from './useCountdown.ts';

export type CountdownDialogProps = {
  heading: string;
  facts: readonly (readonly [name: string, fact: ReactNode])[];
  /** The words before the number. Screen readers get `spoken` instead. */
  before: string;
  spoken: (seconds: number) => string;
  now: string;
  cancel: string;
  /**
   * False while a screen reader is on, as nobody could hear the dialog and stop it in five seconds.
   * The dialog then waits for the officer.
   */
  counts: boolean;
  onNow: () => void;
  onCancel: () => void;
};

/** Gives the officer five seconds to change their mind. */
export function CountdownDialog(props: CountdownDialogProps): ReactElement {
  const { heading, facts, counts, onNow, onCancel } = props;
  const summary = useId();
  const sentence = useId();
  const left = useCountdown(counts, onNow);
  return (
    <ModalDialog
      title={heading}
      onClose={onCancel}
      {...(counts ? { describedBy: `${summary} ${sentence}` } : { namedWith: summary })}
    >
      <Facts id={summary} facts={facts} />
      {counts && (
        <>
          <p className="count" aria-hidden="true">
            {props.before} <span className="count__figure">{left}</span>
          </p>
          {/* This text never changes, as a screen reader would read out each change. */}
          <p id={sentence} className="visually-hidden">
            {props.spoken(COUNTS_FROM_SECONDS)}
          </p>
        </>
      )}
      <div className="buttons">
        <Button size="live" onPress={onCancel} autoFocus={counts}>
          {props.cancel}
        </Button>
        <Button variant="primary" size="live" onPress={onNow}>
          {props.now}
        </Button>
      </div>
    </ModalDialog>
  );
}
