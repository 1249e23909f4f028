import type { ReactElement, ReactNode } from 'react';
import { SwitchButton, SwitchField } from 'react-aria-components/Switch';
import { Text } from 'react-aria-components/Text';
import './switches.css';

export type SwitchProps = {
  label: string;
  description?: ReactNode;
  isSelected: boolean;
  onChange: (isSelected: boolean) => void;
  isDisabled?: boolean;
  isReadOnly?: boolean;
  /**
   * How the last change went. The line for it is always there, so that nothing moves when it gets
   * words.
   */
  status?: ReactNode;
  hasFailed?: boolean;
};

export function Switch(props: SwitchProps): ReactElement {
  const { isSelected, onChange, isDisabled = false, isReadOnly = false } = props;
  return (
    <SwitchField className="switch-field" {...{ isSelected, onChange, isDisabled, isReadOnly }}>
      <SwitchButton className="switch">
        <span className="switch__track" />
        {props.label}
      </SwitchButton>
      {props.description && (
        <Text slot="description" elementType="p" className="switch-field__line">
          {props.description}
        </Text>
      )}
      <p className="switch-field__status" role={props.hasFailed ? 'alert' : 'status'}>
        {props.status}
      </p>
    </SwitchField>
  );
}
