import { type ReactElement, type ReactNode, useEffect, useRef } from 'react';
import { Tab, TabList, TabPanel, Tabs as PlainTabs } from 'react-aria-components/Tabs';
import '../fields/choices.css';
import './tabs.css';

export type TabsProps = {
  /** What the tabs belong to, for screen readers. */
  label: string;
  tabs: readonly { id: string; title: ReactNode; content: ReactNode }[];
  selected: string;
  onChange: (id: string) => void;
  /** True for tabs inside other tabs, which look different. */
  asStrip?: boolean;
  /** True to keep the content of tabs that aren't selected. It is hidden, and goes on running. */
  keepsAll?: boolean;
};

export function Tabs({
  label,
  tabs,
  selected,
  onChange,
  asStrip = false,
  keepsAll = false,
}: TabsProps): ReactElement {
  const list = useRef<HTMLDivElement>(null);
  const place = tabs.findIndex(({ id }) => id === selected);
  useEffect(() => {
    // This waits for the next frame, as the press that selected the tab first puts every scrolled
    // area back.
    const frame = requestAnimationFrame(() => bringIntoView(list.current, place));
    return () => cancelAnimationFrame(frame);
  }, [place]);
  return (
    <PlainTabs
      className="tabs"
      selectedKey={selected}
      onSelectionChange={(id) => onChange(String(id))}
    >
      <TabList
        ref={list}
        className={asStrip ? 'choices choices--across' : 'tab-list'}
        aria-label={label}
      >
        {tabs.map(({ id, title }) => (
          <Tab key={id} id={id} className={asStrip ? 'choice' : 'tab'}>
            {title}
          </Tab>
        ))}
      </TabList>
      {tabs.map(({ id, content }) => (
        <TabPanel key={id} id={id} className="tab-panel" shouldForceMount={keepsAll}>
          {content}
        </TabPanel>
      ))}
    </PlainTabs>
  );
}

/** Scrolls only the tabs, which are a strip on a phone. The page itself must stay where it is. */
function bringIntoView(list: HTMLElement | null, place: number): void {
  const chosen = list?.querySelectorAll('[role="tab"]')[place];
  if (!list || !chosen) return;
  const [tab, strip] = [chosen.getBoundingClientRect(), list.getBoundingClientRect()];
  list.scrollLeft += tab.left + tab.width / 2 - (strip.left + strip.width / 2);
}
