import type { ReactElement, ReactNode } from 'react';
import './choices.css';

export type TickBoxProps = {
  children: ReactNode;
  /** What a screen reader says for the box, if that is more than its text. */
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
        // Enter in the box would otherwise send the form.
        onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
      />
      {children}
    </label>
  );
}
