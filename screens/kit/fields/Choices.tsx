import type { ReactElement } from 'react';
import { Label } from 'react-aria-components/Label';
import { RadioButton, RadioField, RadioGroup } from 'react-aria-components/RadioGroup';
import type { Choice } from './SelectField.tsx';
import './fields.css';
import './choices.css';

export type ChoicesProps = {
  /** A label, or the id of an element before the choices that names them. */
  label: string | { id: string };
  choices: readonly Choice[];
  selected: string | null;
  onChange: (id: string) => void;
  isDisabled?: boolean;
  /** True for short words, which then stand in one row and not in a column. */
  across?: boolean;
};

/** Several choices of which one is selected, all of them in sight. */
export function Choices(props: ChoicesProps): ReactElement {
  const { label, choices, selected, onChange, isDisabled = false, across = false } = props;
  return (
    <RadioGroup
      className="field"
      value={selected}
      onChange={onChange}
      isDisabled={isDisabled}
      {...(typeof label !== 'string' && { 'aria-labelledby': label.id })}
    >
      {typeof label === 'string' && <Label className="field__label">{label}</Label>}
      <div
        className={across ? 'choices choices--across' : 'choices'}
        data-disabled={isDisabled || undefined}
      >
        {choices.map(({ id, text }) => (
          <RadioField key={id} value={id}>
            <RadioButton className="choice">{text}</RadioButton>
          </RadioField>
        ))}
      </div>
    </RadioGroup>
  );
}
