import type { ReactElement } from 'react';
import { Button, Notice } from '../../kit/index.ts';

export type ListNotReadAgainProps = {
  problem: string;
  /** True after a change, which the list shows even though it could not be read again. */
  afterAChange: boolean;
  onReadAgain: () => void;
};

export function ListNotReadAgain(props: ListNotReadAgainProps): ReactElement {
  const { problem, afterAChange, onReadAgain } = props;
  const notRead = afterAChange
    ? 'The change was made, but the list of meetings could not be read again.'
    : 'The list of meetings could not be read again.';
  return (
    <Notice gravity="warning" role="alert">
      <p>{`${notRead} ${problem}`}</p>
      <div>
        <Button onPress={onReadAgain}>Read the list again</Button>
      </div>
    </Notice>
  );
}
