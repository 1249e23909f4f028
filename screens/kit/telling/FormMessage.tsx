import { type ReactElement, useEffect, useRef } from 'react';
import { intoView } from './intoView.ts';
import './telling.css';

/** Why what was asked was not done. Nothing while there is nothing to say. */
export function FormMessage({ message }: { message: string | null }): ReactElement | null {
  const said = useRef<HTMLParagraphElement>(null);
  useEffect(() => intoView(said.current), [message]);
  if (!message) return null;
  return (
    <p ref={said} className="notice" data-gravity="failure" role="alert">
      {message}
    </p>
  );
}
