import {
  type ReactElement,
  type ReactNode,
  type Ref,
  type RefAttributes,
  useEffect,
  useRef,
} from 'react';
import { FieldError } from 'react-aria-components/FieldError';
import { Input } from 'react-aria-components/Input';
import { Label } from 'react-aria-components/Label';
import { Text } from 'react-aria-components/Text';
import { TextArea } from 'react-aria-components/TextArea';
import {
  TextField as PlainTextField,
  type TextFieldProps as PlainTextFieldProps,
} from 'react-aria-components/TextField';
import { intoView } from '../telling/intoView.ts';
import './fields.css';

export type TextFieldProps = Omit<PlainTextFieldProps, 'className' | 'style' | 'children'> &
  RefAttributes<HTMLDivElement> & {
    label: ReactNode;
    description?: ReactNode;
    /** Turns off capitals, corrections and spelling, for codes, addresses and names of things. */
    plainText?: boolean;
    monospace?: boolean;
    /** A message below the field, which also marks the field as wrong. */
    errorMessage?: string | null;
    /** Gives the field several lines. */
    rows?: number;
    /** A button at the end of the field, which fills it in. */
    button?: ReactNode;
  };

export function TextField(props: TextFieldProps): ReactElement {
  const { label, description, plainText, monospace, errorMessage, rows, button, ...field } = props;
  const entry = useErrorsOnceSent();
  const plain = plainText ? { autoCapitalize: 'none', autoCorrect: 'off', spellCheck: false } : {};
  const inputProps = { ...plain, className: monospace ? 'input input--code' : 'input' };
  const input =
    rows === undefined ? (
      <Input {...inputProps} ref={entry} />
    ) : (
      <TextArea {...inputProps} ref={entry} rows={rows} />
    );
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
      <FieldError ref={intoView} className="field__error">
        {errorMessage || undefined}
      </FieldError>
    </PlainTextField>
  );
}

/**
 * Shows a field's error only when the form is sent, and removes it as soon as the text is right.
 * Normally this happens when people leave the field by pressing a button: the message then moves
 * the button, and the press misses it.
 */
function useErrorsOnceSent(): Ref<HTMLInputElement & HTMLTextAreaElement> {
  const entry = useRef<HTMLInputElement & HTMLTextAreaElement>(null);
  useEffect(() => {
    const field = entry.current;
    // This listener runs before the field's own, which would mark the field.
    const whenLeft = (event: Event) => {
      if (event.isTrusted && !isMarked(field)) event.stopImmediatePropagation();
    };
    field?.addEventListener('change', whenLeft, { capture: true });
    return () => field?.removeEventListener('change', whenLeft, { capture: true });
  }, []);
  useEffect(() => {
    const field = entry.current;
    if (isMarked(field) && field?.validity.valid) field.dispatchEvent(new Event('change'));
  });
  return entry;
}

function isMarked(field: Element | null): boolean {
  return field?.getAttribute('aria-invalid') === 'true';
}
