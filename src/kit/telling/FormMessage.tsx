import type { ReactElement } from 'react';
import './telling.css';

/** Why what was asked was not done. Nothing while there is nothing to say. */
export function FormMessage({ message }: { message: string | null }): ReactElement | null {
  if (!message) return null;
  return (
    <p className="notice" data-gravity="failure" role="alert">
      {message}
    </p>
  );
}
