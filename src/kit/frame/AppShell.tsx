import type { ReactElement, ReactNode } from 'react';
import logo from './logo.svg';
import './frame.css';

export type AppShellProps = {
  /** Only when someone is signed in. */
  councilTitle?: string | null;
  /** The signed-in pages' PageRail. */
  pages?: ReactNode;
  children: ReactNode;
};

/** The frame around every screen: the rail, and beside it one screen. */
export function AppShell({ councilTitle, pages, children }: AppShellProps): ReactElement {
  return (
    <div className="app">
      <header className="rail">
        <img className="rail__logo" src={logo} width="350" height="153" alt="Ondraval" />
        {councilTitle && <p className="rail__council">{councilTitle}</p>}
        {pages}
      </header>
      <main className="page">{children}</main>
    </div>
  );
}
