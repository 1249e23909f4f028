/** The fields that the sign-in screens share. */
import type { ReactElement } from 'react';
import { TextField } from '../../kit/index.ts';

/**
 * The screen owns the text and gets it back just as typed, so each screen trims it when it sends.
 */
type FieldProps = { value: string; onChange: (value: string) => void };

export function CouncilField(props: FieldProps): ReactElement {
  return (
    <TextField
      {...props}
      label="Council"
      description="The name your council signs in with, such as ferncombe."
      autoComplete="organization"
      plainText
      isRequired
    />
  );
}

/**
 * The autocomplete name is username, as the email is what a password manager stores beside the
 * password.
 */
export function EmailField(props: FieldProps): ReactElement {
  return (
    <TextField {...props} label="Email" type="email" autoComplete="username" plainText isRequired />
  );
}
