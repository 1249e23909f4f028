import { type ReactElement, useEffect, useRef } from 'react';
import { intoView } from './intoView.ts';
import './telling.css';

/** Says why something that was asked for was not done. Shows nothing while the message is null. */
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
