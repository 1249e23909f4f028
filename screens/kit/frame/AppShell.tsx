import type { ReactElement, ReactNode } from 'react';
import { settlingClass } from '../state/useSettling.ts';
import logo from './logo.svg';
import './frame.css';

export type AppShellProps = {
  /** Only when someone is signed in. */
  councilTitle?: string | null;
  /** The signed-in pages' PageRail. */
  pages?: ReactNode;
  /** What is said above the screen, whichever it is. */
  notices?: ReactNode;
  /** The screen has just changed. */
  isSettling?: boolean;
  /** Teams has its own pages beside this one: the rail is one line. */
  isATeamsTab?: boolean;
  children: ReactNode;
};

/** The frame around every screen: the rail, and beside it one screen. */
export function AppShell(props: AppShellProps): ReactElement {
  const { councilTitle, pages, notices, isSettling = false, isATeamsTab, children } = props;
  return (
    <div className={isATeamsTab ? 'app app--teams' : 'app'}>
      <header className="rail">
        <img className="rail__logo" src={logo} width="350" height="153" alt="Ondraval" />
        {councilTitle && <p className="rail__council">{councilTitle}</p>}
        {pages}
      </header>
      <main className={settlingClass(isSettling, 'page')}>
        <div className="page__notices">{notices}</div>
        {children}
      </main>
    </div>
  );
}
