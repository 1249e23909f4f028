import type { ReactElement, ReactNode } from 'react';
import { ConsoleHeadings } from '../broadcast/console/Panel.tsx';
import { AppShell, Button, Notice, Screen, Status } from '../kit/index.ts';
import { UpdateReadyNotice } from '../session/updates/UpdateNotices.tsx';
import './teams.css';

export type TeamsFrameProps = {
  title: string;
  /** The council's name, once it is known. */
  council?: string;
  /** True for a screen with one short thing to do. */
  alone?: boolean;
  children: ReactNode;
};

const HEADINGS = { part: 'h2', within: 'h2' } as const;

/** One screen of the tab, below a line with the council's name. */
export function TeamsFrame({ title, council, alone, children }: TeamsFrameProps): ReactElement {
  return (
    <AppShell isATeamsTab councilTitle={council ?? null} notices={<UpdateReadyNotice />}>
      <Screen title={title} alone={alone === true}>
        <ConsoleHeadings value={HEADINGS}>{children}</ConsoleHeadings>
      </Screen>
    </AppShell>
  );
}

export type TeamsMessageProps = {
  children: ReactNode;
  hasFailed?: boolean;
  action?: { name: string; press: () => void };
};

/** A screen with only a message, and at most one thing to do about it. */
export function TeamsMessage(props: TeamsMessageProps): ReactElement {
  return (
    <TeamsFrame alone title="Ondraval">
      <TeamsMessageText {...props} />
    </TeamsFrame>
  );
}

export function TeamsMessageText({
  children,
  hasFailed = false,
  action,
}: TeamsMessageProps): ReactElement {
  return (
    <div className="form">
      {hasFailed ? (
        <Notice gravity="failure" role="alert">
          {children}
        </Notice>
      ) : (
        <Status>{children}</Status>
      )}
      {action && <Button onPress={action.press}>{action.name}</Button>}
    </div>
  );
}
