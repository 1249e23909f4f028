/*
 * Draws one labelled text field over react-aria's: it takes out what it handles itself, builds an
 * input of one or several lines from that, and passes the remaining props through to the
 * react-aria field, which ties label, description and error to the input.
 */
import type { ReactElement, ReactNode, RefAttributes } from 'react';
import { FieldError } from 'react-aria-components/FieldError';
import { Input } from 'react-aria-components/Input';
import { Label } from 'react-aria-components/Label';
import { Text } from 'react-aria-components/Text';
import { TextArea } from 'react-aria-components/TextArea';
import {
  TextField as PlainTextField,
  type TextFieldProps as PlainTextFieldProps,
} from 'react-aria-components/TextField';
import './fields.css';

/**
 * The class, style and children are left out because the component sets its own; other react-aria
 * props, such as value or onChange, are still open to the caller.
 */
export type TextFieldProps = Omit<PlainTextFieldProps, 'className' | 'style' | 'children'> &
  RefAttributes<HTMLDivElement> & {
    label: ReactNode;
    description?: ReactNode;
    /** No capitals, corrections or spelling: for codes, addresses and names of things. */
    plainText?: boolean;
    monospace?: boolean;
    /** Shown below the field, which it marks as wrong. */
    errorMessage?: string | null;
    /** Makes it a field of several lines. */
    rows?: number;
    /** Stands at the field's end, and fills it in. */
    button?: ReactNode;
  };

export function TextField(props: TextFieldProps): ReactElement {
  const { label, description, plainText, monospace, errorMessage, rows, button, ...field } = props;
  const plain = plainText ? { autoCapitalize: 'none', autoCorrect: 'off', spellCheck: false } : {};
  const inputProps = { ...plain, className: monospace ? 'input input--code' : 'input' };
  const input =
    rows === undefined ? <Input {...inputProps} /> : <TextArea {...inputProps} rows={rows} />;
  // The order of the spreads matters: an error marks the field as wrong, but a caller's own
  // isInvalid comes later and wins. An empty message counts as none, and neither marks the field
  // nor replaces react-aria's own error text.
  return (
    <PlainTextField {...(errorMessage && { isInvalid: true })} {...field} className="field">
      <Label className="field__label">{label}</Label>
      {description && (
        <Text slot="description" elementType="p" className="field__line">
          {description}
        </Text>
      )}
      {button ? (
        <div className="with-button">
          {input}
          {button}
        </div>
      ) : (
        input
      )}
      <FieldError className="field__error">{errorMessage || undefined}</FieldError>
    </PlainTextField>
  );
}
