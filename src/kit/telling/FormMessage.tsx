import { type ReactElement, useEffect, useRef } from 'react';
import './telling.css';

export type FormMessageProps = {
  message: string | null;
  /** Of a long form, on a phone: it stands below the button that was pressed. */
  isScrolledTo?: boolean;
};

/** Why what was asked was not done. Nothing while there is nothing to say. */
export function FormMessage({ message, isScrolledTo }: FormMessageProps): ReactElement | null {
  const said = useRef<HTMLParagraphElement>(null);
  useEffect(() => {
    if (isScrolledTo) said.current?.scrollIntoView({ block: 'nearest' });
  }, [isScrolledTo, message]);
  if (!message) return null;
  return (
    <p ref={said} className="notice" data-gravity="failure" role="alert">
      {message}
    </p>
  );
}
