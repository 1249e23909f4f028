import type { ReactElement } from 'react';
import { Button, FormMessage, Mark, Status } from '../../kit/index.ts';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { BroadcastControllerState, NetworkCheck } from '../controller/controllerState.ts';
import { LABEL_TEST_THE_NETWORK, networkCheckLines, testedAtLine } from '../words/networkCheck.ts';
import { LABEL_WHAT_THE_TEST_FOUND, MESSAGE_TESTING_THE_NETWORK } from '../words/page.ts';

export type NetworkCheckSectionProps = {
  state: BroadcastControllerState;
  actions: BroadcastControllerActions;
};

export function NetworkCheckSection({ state, actions }: NetworkCheckSectionProps): ReactElement {
  const { testingTheNetwork, networkCheck, networkCheckProblem, busy } = state;
  return (
    <div className="network-check">
      <Button
        isPending={testingTheNetwork}
        isDisabled={busy !== null}
        onPress={actions.checkTheNetwork}
      >
        {LABEL_TEST_THE_NETWORK}
      </Button>
      {testingTheNetwork && <Status>{MESSAGE_TESTING_THE_NETWORK}</Status>}
      <FormMessage message={networkCheckProblem} />
      {networkCheck && <Found test={networkCheck} />}
    </div>
  );
}

function Found({ test }: { test: NetworkCheck }): ReactElement {
  const { results, noAddressBecause, testedAt } = test;
  const lines = networkCheckLines(results, noAddressBecause);
  return (
    <>
      <ul aria-label={LABEL_WHAT_THE_TEST_FOUND}>
        {results.map(
          ({ what, outcome }, place) =>
            lines[place] && (
              <li key={what}>
                <Mark mark={outcome === 'passed' ? 'tick' : 'warning'} />
                {lines[place]}
              </li>
            ),
        )}
      </ul>
      <p className="small">{testedAtLine(testedAt, Date.now())}</p>
    </>
  );
}
