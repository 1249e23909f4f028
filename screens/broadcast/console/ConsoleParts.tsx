import { Fragment, type ReactElement, type ReactNode, useState } from 'react';
import { Mark, Tabs, useNarrowScreen } from '../../kit/index.ts';
import { Panel } from './Panel.tsx';

/** Spoken after a tab's name. */
const NEEDS_A_LOOK = ' needs a look';

export type ConsolePartsProps = {
  /** What a phone's tabs are tabs of. Without it, a phone has the parts below each other. */
  tabsOf?: string;
  /** Where the officer presses. */
  first: {
    heading?: string;
    isWide?: boolean;
    /** Always in sight above the rest, but for a phone. */
    top?: ReactNode;
    content: ReactNode;
    needsALook?: boolean;
    /** Something is asked there: its tab is opened. */
    isAsking?: boolean;
  };
  /** Each a `ConsolePart`. */
  others?: readonly OtherPart[];
  foot?: ReactNode;
  /** On a phone: what the tabs that are not open have to say. */
  aboveTheTabs?: ReactNode;
};

export type OtherPart = {
  heading: string;
  /** After the heading, in its tab. */
  inItsTab?: ReactNode;
  needsALook?: boolean;
  content: ReactNode;
};

/** A broadcast's parts: side by side, and on a phone in tabs. */
export function ConsoleParts(props: ConsolePartsProps): ReactElement {
  const { tabsOf, first, others = [], foot } = props;
  const isNarrow = useNarrowScreen();
  if (isNarrow && tabsOf !== undefined) return <InTabs {...props} tabsOf={tabsOf} />;
  return (
    <div className="panels">
      <Panel {...first} foot={foot}>
        {first.content}
      </Panel>
      {others.map(({ heading, content }) => (
        <Fragment key={heading}>{content}</Fragment>
      ))}
    </div>
  );
}

function InTabs(props: ConsolePartsProps & { tabsOf: string }): ReactElement {
  const { tabsOf, first, others = [], aboveTheTabs } = props;
  const { heading = '', isAsking = false } = first;
  const [tab, setTab] = useState(heading);
  const [wasAsking, setWasAsking] = useState(isAsking);
  if (wasAsking !== isAsking) {
    setWasAsking(isAsking);
    if (isAsking) setTab(heading);
  }
  const firstOfAll = {
    ...first,
    heading,
    content: (
      <>
        <h3 className="visually-hidden">{heading}</h3>
        {first.top}
        {first.content}
      </>
    ),
  };
  return (
    <>
      {aboveTheTabs}
      <Tabs
        label={tabsOf}
        selected={tab}
        onChange={setTab}
        keepsAll
        tabs={[firstOfAll, ...others].map((part) => ({
          id: part.heading,
          title: <TabTitle {...part} />,
          content: part.content,
        }))}
      />
    </>
  );
}

function TabTitle({ heading, inItsTab, needsALook }: Omit<OtherPart, 'content'>): ReactElement {
  return (
    <>
      {heading}
      {inItsTab && <> {inItsTab}</>}
      {needsALook && (
        <>
          <Mark mark="warning" />
          <span className="visually-hidden">{NEEDS_A_LOOK}</span>
        </>
      )}
    </>
  );
}
