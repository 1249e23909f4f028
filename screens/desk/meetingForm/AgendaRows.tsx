import { type ReactElement, type RefObject, useId, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { Button, TextField } from '../../kit/index.ts';
import type { AgendaRow, Problems } from './meetingDraft.ts';

const NO_BREAK_SPACE = '\u00a0';

export type AgendaRowsProps = {
  rows: readonly AgendaRow[];
  problems: Problems;
  isSaving: boolean;
  onChange: (rows: readonly AgendaRow[]) => void;
};

/** The form's agenda, in which items can be named, moved, added and removed. */
export function AgendaRows(props: AgendaRowsProps): ReactElement {
  const { rows, problems, isSaving, onChange } = props;
  const heading = useId();
  const group = useRef<HTMLFieldSetElement>(null);
  const rowsAdded = useRef(0);
  const [announced, setAnnounced] = useState({ text: '', times: 0 });

  /** Draws the change at once, as only something that is drawn can get the focus. */
  function changeAndFocus(changed: readonly AgendaRow[], first: string, otherwise = first): void {
    flushSync(() => onChange(changed));
    (find(group, first) ?? find(group, otherwise))?.focus();
  }

  function announce(text: string): void {
    setAnnounced(({ times }) => ({ text, times: times + 1 }));
  }

  function move(at: number, way: 'up' | 'down'): void {
    const to = way === 'up' ? at - 1 : at + 1;
    const [row, others] = [rows[at], rows.toSpliced(at, 1)];
    if (row === undefined) return;
    const buttons = `.item:nth-child(${to + 1}) [data-moves`;
    changeAndFocus(others.toSpliced(to, 0, row), `${buttons}=${way}]`, `${buttons}]`);
    announce(`Item ${at + 1} moved ${way}. It is now item ${to + 1}.`);
  }

  function remove(at: number): void {
    const next = Math.min(at, rows.length - 2) + 1;
    changeAndFocus(rows.toSpliced(at, 1), `.item:nth-child(${next}) input`, '.items__add > button');
    announce(`Item ${at + 1} removed.`);
  }

  function add(): void {
    rowsAdded.current += 1;
    const key = `added ${rowsAdded.current}`;
    const row = { key, keptId: null, title: '', storedTitle: '', startSeconds: null };
    changeAndFocus([...rows, row], '.item:last-child input');
  }

  return (
    <fieldset ref={group} aria-labelledby={heading}>
      <h2 id={heading}>Agenda items</h2>
      <p className="visually-hidden" role="status">
        {/*
         * A screen reader doesn't read the same words again, so every second time they end with a
         * space.
         */}
        {announced.text + (announced.times % 2 === 0 ? NO_BREAK_SPACE : '')}
      </p>
      {rows.length === 0 && <p>No items.</p>}
      <ol className="items">
        {rows.map((row, at) => (
          <li key={row.key} className="item">
            <TextField
              label={`Item ${at + 1}`}
              {...(row.keptId !== null &&
                row.storedTitle.trim() === '' && {
                  description: 'It has no title. Left empty, it keeps none.',
                })}
              value={row.title}
              onChange={(title) => onChange(rows.with(at, { ...row, title }))}
              errorMessage={problems[row.key] ?? null}
              isReadOnly={isSaving}
              validationBehavior="aria"
            />
            <div className="item__buttons">
              <Button
                variant="quiet"
                data-moves="up"
                aria-label={`Move item ${at + 1} up`}
                isDisabled={isSaving || at === 0}
                onPress={() => move(at, 'up')}
              >
                Up
              </Button>
              <Button
                variant="quiet"
                data-moves="down"
                aria-label={`Move item ${at + 1} down`}
                isDisabled={isSaving || at === rows.length - 1}
                onPress={() => move(at, 'down')}
              >
                Down
              </Button>
              <Button
                variant="quiet"
                aria-label={`Remove item ${at + 1}`}
                isDisabled={isSaving}
                onPress={() => remove(at)}
              >
                Remove
              </Button>
            </div>
          </li>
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

function find(group: RefObject<HTMLElement | null>, selector: string): HTMLElement | null {
  return group.current?.querySelector<HTMLElement>(`${selector}:not(:disabled)`) ?? null;
}
