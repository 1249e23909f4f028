import type { ReactElement, ReactNode } from 'react';

/** Opened outside the application, which the page there learns nothing of. */
export function OutsideLink({
  address,
  children,
  className,
}: {
  address: string;
  children: ReactNode;
  className?: string;
}): ReactElement {
  return (
    <a href={address} target="_blank" rel="noopener noreferrer" className={className}>
      {children}
    </a>
  );
}
