import {
  type KeyboardEvent,
  memo,
  type ReactElement,
  useCallback,
  useId,
  useRef,
  useState,
} from 'react';
import { flushSync } from 'react-dom';
import { Button, TextField } from '../../kit/index.ts';
import type { AgendaRow, Problems } from './meetingDraft.ts';

const NO_BREAK_SPACE = '\u00a0';

type Rows = readonly AgendaRow[];

export type AgendaRowsProps = {
  rows: Rows;
  problems: Problems;
  isSaving: boolean;
  /** Always the same function, or each key would draw every item. */
  onChange: (change: (rows: Rows) => Rows) => void;
};

/** The form's agenda, in which items can be named, moved, added and removed. */
export function AgendaRows({ rows, problems, isSaving, onChange }: AgendaRowsProps): ReactElement {
  const heading = useId();
  const list = useRef<HTMLOListElement>(null);
  const rowsAdded = useRef(0);
  const [announced, setAnnounced] = useState({ text: '', times: 0 });
  const announce = useCallback(
    (text: string) => setAnnounced(({ times }) => ({ text, times: times + 1 })),
    [],
  );

  function add(): void {
    rowsAdded.current += 1;
    const key = `added ${rowsAdded.current}`;
    const row = { key, keptId: null, title: '', storedTitle: '', startSeconds: null };
    flushSync(() => onChange((before) => [...before, row]));
    find(list.current, '.item:last-child input')?.focus();
  }

  /**
   * Enter leads to the next item, and from the last to a new one. If it sent the form, a meeting
   * would be made with its first item alone.
   */
  function goOn(event: KeyboardEvent): void {
    const { key, target } = event;
    if (key !== 'Enter' || !(target instanceof HTMLInputElement)) return;
    event.preventDefault();
    const next = target.closest('li')?.nextElementSibling;
    if (next) find(next, 'input')?.focus();
    // A key that is held down adds one item, and not one after another.
    else if (target.value.trim() !== '' && !isSaving) add();
  }

  return (
    <fieldset aria-labelledby={heading}>
      <h2 id={heading}>Agenda items</h2>
      <p className="visually-hidden" role="status">
        {/*
         * A screen reader doesn't read the same words again, so every second time they end with a
         * space.
         */}
        {announced.text + (announced.times % 2 === 0 ? NO_BREAK_SPACE : '')}
      </p>
      {rows.length === 0 && <p>No items.</p>}
      <ol ref={list} className="items" onKeyDown={goOn}>
        {rows.map((row, at) => (
          <Item
            key={row.key}
            row={row}
            at={at}
            isLast={at === rows.length - 1}
            problem={problems[row.key] ?? null}
            isSaving={isSaving}
            onChange={onChange}
            announce={announce}
          />
        ))}
      </ol>
      <div className="items__add">
        <Button isDisabled={isSaving} onPress={add}>
          Add an item
        </Button>
      </div>
    </fieldset>
  );
}

type ItemProps = Pick<AgendaRowsProps, 'isSaving' | 'onChange'> & {
  row: AgendaRow;
  at: number;
  isLast: boolean;
  problem: string | null;
  announce: (text: string) => void;
};

/** Drawn again only when something of its own changes, as a long agenda has sixty. */
const Item = memo(function Item(props: ItemProps): ReactElement {
  const { row, at, isLast, problem, isSaving, onChange, announce } = props;
  const item = useRef<HTMLLIElement>(null);
  const number = at + 1;

  // A change is drawn at once, as only something that is drawn can get the focus.
  function move(way: 'up' | 'down'): void {
    const to = way === 'up' ? at - 1 : at + 1;
    flushSync(() => onChange((rows) => rows.toSpliced(at, 1).toSpliced(to, 0, row)));
    const button = find(item.current, `[data-moves=${way}]`) ?? find(item.current, '[data-moves]');
    button?.focus();
    announce(`Item ${number} moved ${way}. It is now item ${to + 1}.`);
  }

  function remove(): void {
    const next = item.current?.nextElementSibling ?? item.current?.previousElementSibling;
    const below = item.current?.parentElement?.nextElementSibling;
    flushSync(() => onChange((rows) => rows.toSpliced(at, 1)));
    (find(next, 'input') ?? find(below, 'button'))?.focus();
    announce(`Item ${number} removed.`);
  }

  return (
    <li ref={item} className="item">
      <TextField
        label={`Item ${number}`}
        {...(row.keptId !== null &&
          row.storedTitle.trim() === '' && {
            description: 'It has no title. Left empty, it keeps none.',
          })}
        value={row.title}
        onChange={(title) => onChange((rows) => rows.with(at, { ...row, title }))}
        errorMessage={problem}
        isReadOnly={isSaving}
        validationBehavior="aria"
      />
      <div className="item__buttons">
        <Button
          variant="quiet"
          data-moves="up"
          aria-label={`Move item ${number} up`}
          isDisabled={isSaving || at === 0}
          onPress={() => move('up')}
        >
          Up
        </Button>
        <Button
          variant="quiet"
          data-moves="down"
          aria-label={`Move item ${number} down`}
          isDisabled={isSaving || isLast}
          onPress={() => move('down')}
        >
          Down
        </Button>
        <Button
          variant="quiet"
          aria-label={`Remove item ${number}`}
          isDisabled={isSaving}
          onPress={remove}
        >
          Remove
        </Button>
      </div>
    </li>
  );
});

function find(within: Element | null | undefined, selector: string): HTMLElement | null {
  return within?.querySelector<HTMLElement>(`${selector}:not(:disabled)`) ?? null;
}
