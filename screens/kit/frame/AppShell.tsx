import type { ReactElement, ReactNode } from 'react';
import logo from './logo.svg';
import './frame.css';

export type AppShellProps = {
  /** The council's name, when somebody is signed in. */
  councilTitle?: string | null;
  /** The PageRail with the signed-in person's pages. */
  pages?: ReactNode;
  /** Messages above the screen, whichever one is open. */
  notices?: ReactNode;
  /**
   * True in Teams, which shows pages of its own beside this one. The rail is then only one line.
   */
  isATeamsTab?: boolean;
  children: ReactNode;
};

/** The frame around every screen: the rail with the pages, and one screen beside it. */
export function AppShell(props: AppShellProps): ReactElement {
  const { councilTitle, pages, notices, isATeamsTab, children } = props;
  return (
    <div className={isATeamsTab ? 'app app--teams' : 'app'}>
      <header className="rail">
        <img className="rail__logo" src={logo} width="350" height="153" alt="Ondraval" />
        {councilTitle && <p className="rail__council">{councilTitle}</p>}
        {pages}
      </header>
      <main className="page">
        <div className="page__notices">{notices}</div>
        {children}
      </main>
    </div>
  );
}
