import { type ReactElement, type ReactNode, useEffect, useRef } from 'react';
import { Tab, TabList, TabPanel, Tabs as PlainTabs } from 'react-aria-components/Tabs';
import '../fields/choices.css';
import './tabs.css';

export type TabsProps = {
  /** What they are tabs of. */
  label: string;
  tabs: readonly { id: string; title: ReactNode; content: ReactNode }[];
  selected: string;
  onChange: (id: string) => void;
  /** For tabs within tabs. */
  asStrip?: boolean;
  /** What isn't chosen is only hidden, and goes on. */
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
    // The press that chose it first puts every scrolled area back as it was.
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

/** On a phone the tabs are a strip that scrolls sideways; the page itself must stay where it is. */
function bringIntoView(list: HTMLElement | null, place: number): void {
  const chosen = list?.querySelectorAll('[role="tab"]')[place];
  if (!list || !chosen) return;
  const [tab, strip] = [chosen.getBoundingClientRect(), list.getBoundingClientRect()];
  list.scrollLeft += tab.left + tab.width / 2 - (strip.left + strip.width / 2);
}
