import type { ReactElement, ReactNode } from 'react';
import { Form as PlainForm } from 'react-aria-components/Form';

/** A form that can be sent only once all its fields are filled in correctly. */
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
