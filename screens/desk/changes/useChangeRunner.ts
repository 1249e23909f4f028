import { createStore, useController, useStore } from '../../kit/index.ts';
import {
  type ChangeRunner,
  type ChangesRun,
  createChangeRunner,
  NO_CHANGES_RUN,
} from '../../kit/state/changeRunner.ts';
import { failureText } from './failureText.ts';

export type RunsChanges = ChangesRun & Pick<ChangeRunner, 'run' | 'forget'>;

/** While the screen is first drawn, its runner is still to be made. */
const NOT_YET = { ...createStore<ChangesRun>(NO_CHANGES_RUN), run() {}, forget() {} };

/** A change runner that lives as long as the screen. */
export function useChangeRunner(onCheckSession: (note: string | null) => void): RunsChanges {
  const made = useController(() =>
    createChangeRunner({
      inWords: (failure) => failureText(failure, () => onCheckSession(null)),
    }),
  );
  const { run, forget, ...changes } = made ?? NOT_YET;
  return { ...useStore(changes), run, forget };
}
