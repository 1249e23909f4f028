import type { ReactElement, ReactNode } from 'react';
import { Form as PlainForm } from 'react-aria-components/Form';

/** Sends its fields once they are all as they must be. */
export function Form({
  onSend,
  children,
}: {
  onSend: () => void;
  children: ReactNode;
}): ReactElement {
  return (
    <PlainForm
      className="form"
      onSubmit={(event) => {
        event.preventDefault();
        onSend();
      }}
    >
      {children}
    </PlainForm>
  );
}
