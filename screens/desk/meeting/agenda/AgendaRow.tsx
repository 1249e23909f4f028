import type { ReactElement } from 'react';
import { Button, Reserved, isolated } from '../../../kit/index.ts';
import type { AgendaItem } from '../../../vorbels/meetings/agenda.ts';
import { hoursMinutesSeconds } from '../../../recording/editingTimes.ts';
import type { PlayFrom } from '../../editing/screen/RecordingEditor.tsx';
import { ItemStartEditor, type ItemStartEditorProps } from './ItemStartEditor.tsx';

export type AgendaRowProps = {
  item: AgendaItem;
  /** The item's place in the agenda, counted from 1. */
  number: number;
  /** Null until it is known whether the meeting is on air. */
  mayChangeItsStart: boolean | null;
  isChanging: boolean;
  onEdit: () => void;
  onPlay: PlayFrom | null;
  /** Set while the item's start is being edited. */
  editor: Omit<ItemStartEditorProps, 'number' | 'storedStartSeconds'> | null;
};

export function AgendaRow(props: AgendaRowProps): ReactElement {
  const { item, number, mayChangeItsStart, onPlay, editor } = props;
  const { title, storedStartSeconds: start } = item;
  const verb = start === null ? 'Set' : 'Change';
  const startButton = (
    <Button
      variant="quiet"
      data-start-of={item.key}
      isDisabled={props.isChanging}
      onPress={props.onEdit}
    >
      <span>
        {verb} <span className="visually-hidden">the </span>start
        <span className="visually-hidden">{` of item ${number}, ${isolated(title)}`}</span>
      </span>
    </Button>
  );
  return (
    <li className="agenda-row">
      <span>{item.number}</span>
      <p>{title}</p>
      <span className="agenda-row__start">
        {start === null ? 'No start set' : `Starts at ${hoursMinutesSeconds(start)}`}
      </span>
      <div className="agenda-row__buttons">
        {start !== null && onPlay !== null && (
          <Button
            variant="quiet"
            aria-label={`Play from here, ${isolated(title)}`}
            onPress={() => onPlay(start)}
          >
            Play from here
          </Button>
        )}
        {mayChangeItsStart === null && <Reserved>{startButton}</Reserved>}
        {mayChangeItsStart === true && editor === null && startButton}
      </div>
      {editor && <ItemStartEditor {...editor} number={number} storedStartSeconds={start} />}
    </li>
  );
}
