import { type ReactElement, type ReactNode, useId } from 'react';
import { Button, Facts, ModalDialog, settlingClass, useSettlingAtFirst } from '../../kit/index.ts';
import './countdown.css';
import { COUNTS_FROM_SECONDS, useCountdown } from './useCountdown.ts';

export type CountdownDialogProps = {
  heading: string;
  facts: readonly (readonly [name: string, fact: ReactNode])[];
  /** Before the figure, and the same as a sentence for screen readers. */
  before: string;
  spoken: (seconds: number) => string;
  now: string;
  cancel: string;
  /** It waits for the officer otherwise: nobody can hear out a dialog and stop it in five seconds. */
  counts: boolean;
  onNow: () => void;
  onCancel: () => void;
};

/** Five seconds in which to think again. */
export function CountdownDialog(props: CountdownDialogProps): ReactElement {
  const { heading, facts, counts, onNow, onCancel } = props;
  const summary = useId();
  const sentence = useId();
  const left = useCountdown(counts, onNow);
  const isSettling = useSettlingAtFirst();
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
          {/* It stays as it is: each change would be read, over the last. */}
          <p id={sentence} className="visually-hidden">
            {props.spoken(COUNTS_FROM_SECONDS)}
          </p>
        </>
      )}
      <div className={settlingClass(isSettling, 'buttons')}>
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
