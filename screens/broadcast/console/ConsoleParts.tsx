import { Fragment, type ReactElement, type ReactNode, useState } from 'react';
import { Mark, Tabs, useNarrowScreen } from '../../kit/index.ts';
import { Panel } from './Panel.tsx';

/** Screen readers say this after the tab's name. */
const NEEDS_A_LOOK = ' needs a look';

export type ConsolePartsProps = {
  /** Names the row of tabs on a phone. Without it, a phone shows the parts in a column. */
  tabsOf?: string;
  /** The part with the buttons. */
  first: {
    heading?: string;
    isWide?: boolean;
    content: ReactNode;
    needsALook?: boolean;
    /** True while a question is open in this part. A phone then opens its tab. */
    isAsking?: boolean;
  };
  /** Each part's content is a `ConsolePart`. */
  others?: readonly OtherPart[];
  foot?: ReactNode;
  /** Says on a phone what the closed tabs have to report. */
  aboveTheTabs?: ReactNode;
};

export type OtherPart = {
  heading: string;
  /** Stands after the heading in the tab. */
  inItsTab?: ReactNode;
  needsALook?: boolean;
  content: ReactNode;
};

/** The parts of a broadcast screen: panels side by side, or tabs on a phone. */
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
