import type { ReactElement, ReactNode } from 'react';

/** Opened outside the application, which the page there learns nothing of. */
export function OutsideLink({
  address,
  children,
  label,
  asButton,
}: {
  address: string;
  children: ReactNode;
  /** Its spoken name, where that is longer. */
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
