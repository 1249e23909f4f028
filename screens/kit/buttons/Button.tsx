import type { ReactElement, RefAttributes } from 'react';
import {
  Button as PlainButton,
  type ButtonProps as PlainButtonProps,
} from 'react-aria-components/Button';
import './buttons.css';

export type ButtonProps = Omit<PlainButtonProps, 'className' | 'style'> &
  RefAttributes<HTMLButtonElement> & {
    /** Primary for the one thing to do next, danger for what can't be undone, quiet for a text. */
    variant?: 'primary' | 'danger' | 'quiet';
    /** Larger, for what is pressed during a meeting. */
    size?: 'live';
  };

/** While `isPending` it keeps its colours and the focus; its words then say what is happening. */
export function Button({ variant, size, ...button }: ButtonProps): ReactElement {
  return <PlainButton {...button} className="button" data-variant={variant} data-size={size} />;
}
