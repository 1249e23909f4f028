import { type ReactElement, type ReactNode, useRef } from 'react';
import { CouldNotRead, Status } from '../../kit/index.ts';
import type { ReadState } from './readState.ts';

export type ReadAreaProps<Value> = {
  state: ReadState<Value>;
  /** Shown while it is being read. */
  loading: string;
  onTryAgain: () => void;
  children: (value: Value) => ReactNode;
};

/**
 * Shows what was read, or why there is nothing. When the button to try again goes, the focus stays
 * in this area.
 */
export function ReadArea<Value>(props: ReadAreaProps<Value>): ReactElement {
  const { state, loading, onTryAgain, children } = props;
  const area = useRef<HTMLDivElement>(null);
  return (
    <div ref={area} className="stack read-area" tabIndex={-1}>
      {state.read === 'loading' && <Status>{loading}</Status>}
      {state.read === 'failed' && (
        <CouldNotRead
          message={state.message}
          onTryAgain={() => {
            onTryAgain();
            area.current?.focus();
          }}
        />
      )}
      {state.read === 'loaded' && children(state.value)}
    </div>
  );
}
