import type { ReactElement, RefAttributes } from 'react';
import {
  Button as PlainButton,
  type ButtonProps as PlainButtonProps,
} from 'react-aria-components/Button';
import './buttons.css';

export type ButtonProps = Omit<PlainButtonProps, 'className' | 'style'> &
  RefAttributes<HTMLButtonElement> & {
    /**
     * "primary" is for what people do next, "danger" for what can't be undone, and "quiet" looks
     * like text.
     */
    variant?: 'primary' | 'danger' | 'quiet';
    /** "live" is larger, for buttons that are pressed during a meeting. */
    size?: 'live';
  };

/** A pending button keeps its colours and the focus. Its text should then say what is happening. */
export function Button({ variant, size, ...button }: ButtonProps): ReactElement {
  return <PlainButton {...button} className="button" data-variant={variant} data-size={size} />;
}
