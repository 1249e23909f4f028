import type { ReactElement, ReactNode } from 'react';
import './choices.css';

export type TickBoxProps = {
  children: ReactNode;
  /** Its spoken name, where it is longer than the text. */
  label?: string;
  isSelected: boolean;
  onChange: (isSelected: boolean) => void;
  isDisabled?: boolean;
};

export function TickBox({
  children,
  label,
  isSelected,
  onChange,
  isDisabled = false,
}: TickBoxProps): ReactElement {
  return (
    <label className="tick-box">
      <input
        type="checkbox"
        aria-label={label}
        checked={isSelected}
        disabled={isDisabled}
        onChange={(event) => onChange(event.currentTarget.checked)}
        // It would send the form that the box stands in.
        onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
      />
      {children}
    </label>
  );
}
