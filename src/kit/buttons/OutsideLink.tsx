import type { ReactElement, ReactNode } from 'react';

/** Opened outside the application, which the page there learns nothing of. */
export function OutsideLink({
  address,
  children,
  asButton,
}: {
  address: string;
  children: ReactNode;
  asButton?: 'primary' | 'secondary';
}): ReactElement {
  return (
    <a
      href={address}
      target="_blank"
      rel="noopener noreferrer"
      {...(asButton && { className: 'button', 'data-variant': asButton })}
    >
      {children}
    </a>
  );
}
