import { type ReactElement, useEffect, useRef } from 'react';
import { Button } from 'react-aria-components/Button';
import { PAGE_ICONS } from './pageIcons.tsx';

export type RailPage = { name: string; label: string; atTheFoot?: boolean };

export type PageRailProps = {
  pages: readonly RailPage[];
  open: string;
  onOpen: (page: string) => void;
  /** Called when the open page's own entry was pressed. The page then begins afresh. */
  onOpenAgain: (page: string) => void;
};

export function PageRail(props: PageRailProps): ReactElement {
  const rail = useRef<HTMLElement>(null);
  // On a phone the rail is a strip that scrolls sideways, and the open page's entry must be in
  // sight.
  useEffect(() => {
    const current = rail.current?.querySelector('[aria-current]');
    current?.scrollIntoView({ block: 'nearest', inline: 'center' });
  }, [props.open]);
  return (
    <nav ref={rail} className="page-rail" aria-label="Pages">
      <Entries {...props} pages={props.pages.filter(({ atTheFoot }) => !atTheFoot)} />
      <Entries {...props} pages={props.pages.filter(({ atTheFoot }) => atTheFoot)} />
    </nav>
  );
}

const NEAREST = { block: 'nearest', inline: 'nearest' } as const;

function Entries({ pages, open, onOpen, onOpenAgain }: PageRailProps): ReactElement {
  return (
    <ul className="page-rail__pages">
      {pages.map(({ name, label }) => (
        <li key={name}>
          <Button
            className="page-rail__entry"
            {...(name === open && { 'aria-current': 'page' as const })}
            onPress={() => (name === open ? onOpenAgain(name) : onOpen(name))}
            // Scrolls only for the keyboard, as nothing may move under a finger.
            onKeyUp={({ currentTarget }) => currentTarget.scrollIntoView(NEAREST)}
          >
            {PAGE_ICONS[name] && (
              <svg className="page-rail__icon" viewBox="0 0 24 24" aria-hidden="true">
                {PAGE_ICONS[name]}
              </svg>
            )}
            {label}
          </Button>
        </li>
      ))}
    </ul>
  );
}
