import type { ReactElement } from 'react';
import { Button } from 'react-aria-components/Button';
import { Label } from 'react-aria-components/Label';
import { ListBox, ListBoxItem } from 'react-aria-components/ListBox';
import { Popover } from 'react-aria-components/Popover';
import { Select, SelectValue } from 'react-aria-components/Select';
import './fields.css';
import './options.css';

export type Choice = { id: string; text: string };

export type SelectFieldProps = {
  label: string;
  choices: readonly Choice[];
  /** The selected choice's id, or null. */
  selected: string | null;
  onChange: (id: string) => void;
  onOpenChange?: (isOpen: boolean) => void;
  isDisabled?: boolean;
};

export function SelectField(props: SelectFieldProps): ReactElement {
  const { label, choices, selected, onChange, onOpenChange, isDisabled = false } = props;
  return (
    <Select
      className="field"
      value={selected}
      onChange={(id) => id !== null && onChange(String(id))}
      isDisabled={isDisabled}
      {...(onOpenChange && { onOpenChange })}
    >
      <Label className="field__label">{label}</Label>
      <Button className="input select">
        <SelectValue />
      </Button>
      <Popover className="options" offset={4}>
        <ListBox items={choices}>
          {({ id, text }) => (
            <ListBoxItem id={id} className="option" textValue={text}>
              {text}
            </ListBoxItem>
          )}
        </ListBox>
      </Popover>
    </Select>
  );
}
