import { createStore, useController, useStore } from '../../kit/index.ts';
import {
  type ChangeRunner,
  type ChangesRun,
  createChangeRunner,
  NO_CHANGES_RUN,
} from '../../kit/state/changeRunner.ts';
import { failureText } from './failureText.ts';

export type RunsChanges = ChangesRun & Pick<ChangeRunner, 'run' | 'forget'>;

/** Stands in for the runner while the screen is drawn for the first time. */
const NOT_YET = { ...createStore<ChangesRun>(NO_CHANGES_RUN), run() {}, forget() {} };

/** A change runner for one screen, which ends with it. */
export function useChangeRunner(onCheckSession: (note: string | null) => void): RunsChanges {
  const made = useController(() =>
    createChangeRunner({
      inWords: (failure) => failureText(failure, () => onCheckSession(null)),
    }),
  );
  const { run, forget, ...changes } = made ?? NOT_YET;
  return { ...useStore(changes), run, forget };
}
