import type { ReactElement, ReactNode } from 'react';

/**
 * A link that opens outside the application. That page can't tell where its visitor came from, or
 * reach back into this one.
 */
export function OutsideLink({
  address,
  children,
  label,
  asButton,
}: {
  address: string;
  children: ReactNode;
  /** What a screen reader says for the link, if that is more than its text. */
  label?: string;
  asButton?: 'primary' | 'secondary';
}): ReactElement {
  return (
    <a
      href={address}
      target="_blank"
      rel="noopener noreferrer"
      aria-label={label}
      {...(asButton && { className: 'button', 'data-variant': asButton })}
    >
      {children}
    </a>
  );
}
