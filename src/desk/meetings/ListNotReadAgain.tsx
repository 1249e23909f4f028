import type { ReactElement } from 'react';
import { Button, Notice } from '../../kit/index.ts';

export type ListNotReadAgainProps = { problem: string; onReadAgain: () => void };

/** The list shows the change all the same. */
export function ListNotReadAgain({ problem, onReadAgain }: ListNotReadAgainProps): ReactElement {
  return (
    <Notice gravity="warning" role="alert">
      <p>{`The change was made, but the list of meetings could not be read again. ${problem}`}</p>
      <div>
        <Button onPress={onReadAgain}>Read the list again</Button>
      </div>
    </Notice>
  );
}
