import { createStore, useController, useStore } from '../../kit/index.ts';
import { tokenOrNotAccepted } from '../../vorbels/client/currentSessionToken.ts';
import { type ChangeRunner, type ChangesRun, createChangeRunner } from './changeRunner.ts';

export type RunsChanges = ChangesRun & Pick<ChangeRunner, 'run' | 'forget'>;

/** While the screen is first drawn, its runner is still to be made. */
const NOT_YET = {
  ...createStore<ChangesRun>({ working: null, refusal: null, done: 0 }),
  run() {},
  forget() {},
};

/** A change runner that lives as long as the screen. */
export function useChangeRunner(onCheckSession: (note: string | null) => void): RunsChanges {
  const made = useController(() =>
    createChangeRunner({ tokenOrNotAccepted, checkSession: () => onCheckSession(null) }),
  );
  const { run, forget, ...changes } = made ?? NOT_YET;
  return { ...useStore(changes), run, forget };
}
