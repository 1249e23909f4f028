import type { ReactElement, ReactNode } from 'react';
import './telling.css';

export type NoticeProps = {
  children: ReactNode;
  /** News without one. */
  gravity?: 'warning' | 'failure';
  /** Said at once, said when there is time, or only there to be read. */
  role?: 'alert' | 'status';
  /** For what it describes. */
  id?: string;
};

/** Stands beside what it is about. */
export function Notice({ children, gravity, role, id }: NoticeProps): ReactElement {
  return (
    <div className="notice" data-gravity={gravity} role={role} id={id}>
      {children}
    </div>
  );
}
