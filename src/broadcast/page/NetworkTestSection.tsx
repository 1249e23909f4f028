import type { ReactElement } from 'react';
import { Button, FormMessage, Mark, Status } from '../../kit/index.ts';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { BroadcastControllerState, NetworkTest } from '../controller/controllerState.ts';
import { LABEL_TEST_THE_NETWORK, networkTestLines, testedAtLine } from '../words/networkTest.ts';
import { LABEL_WHAT_THE_TEST_FOUND, MESSAGE_TESTING_THE_NETWORK } from '../words/page.ts';

export type NetworkTestSectionProps = {
  state: BroadcastControllerState;
  actions: BroadcastControllerActions;
};

export function NetworkTestSection({ state, actions }: NetworkTestSectionProps): ReactElement {
  const { testingTheNetwork, networkTest, networkTestProblem, busy } = state;
  return (
    <div className="network-test">
      <Button
        isPending={testingTheNetwork}
        isDisabled={busy !== null}
        onPress={actions.testTheNetwork}
      >
        {LABEL_TEST_THE_NETWORK}
      </Button>
      {testingTheNetwork && <Status>{MESSAGE_TESTING_THE_NETWORK}</Status>}
      <FormMessage message={networkTestProblem} />
      {networkTest && <Found test={networkTest} />}
    </div>
  );
}

function Found({ test }: { test: NetworkTest }): ReactElement {
  const { results, noAddressBecause, testedAt } = test;
  const lines = networkTestLines(results, noAddressBecause);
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
