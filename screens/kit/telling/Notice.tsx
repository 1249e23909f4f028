import type { ReactElement, ReactNode } from 'react';
import './telling.css';

export type NoticeProps = {
  children: ReactNode;
  /** A notice without this is plain news. */
  gravity?: 'warning' | 'failure';
  /**
   * An "alert" is read out at once and a "status" when there is time. Without a role, the notice
   * isn't read out by itself.
   */
  role?: 'alert' | 'status';
  /** An id for elements that this notice describes. */
  id?: string;
};

/** A message that stands beside what it is about. */
export function Notice({ children, gravity, role, id }: NoticeProps): ReactElement {
  return (
    <div className="notice" data-gravity={gravity} role={role} id={id}>
      {children}
    </div>
  );
}
