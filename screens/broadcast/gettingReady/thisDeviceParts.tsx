import { CaptureWarnings } from '../checks/CaptureWarnings.tsx';
import { ChecksList } from '../checks/ChecksList.tsx';
import { TestBroadcastRow } from '../checks/TestBroadcastRow.tsx';
import { ConsolePart } from '../console/ConsolePart.tsx';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { SoundPanel } from '../sound/SoundPanel.tsx';
import type { TestBroadcastShown } from '../testBroadcast/testBroadcast.ts';
import { testBroadcastRowDisplay } from '../testBroadcast/testBroadcastDisplay.ts';
import { GETTING_READY_WORDS } from '../words/gettingReady.ts';
import { checksOfThisDevice } from './gettingReady.ts';
import type { SourceParts, SourcePartsNeeds } from './sourceParts.ts';

export type ThisDevicePartsNeeds = SourcePartsNeeds & {
  testNow: TestBroadcastShown;
  isASwitchChanging: boolean;
};

/** Shows the sound that this device hears in the room, and its checks. */
export function thisDeviceParts(
  needs: ThisDevicePartsNeeds,
  state: BroadcastControllerState,
): SourceParts {
  const { broadcast, isNarrow, isGoingLive, isASwitchChanging, testNow } = needs;
  const { capture, captureNotAnswering, busy } = state;
  const { test } = broadcast;
  const { actions } = broadcast.thisDevice;
  const { checks, ofTheMicrophone, atTheEnd } = checksOfThisDevice(state);
  return {
    checks,
    warnings: capture.warnings,
    sound: (
      <SoundPanel
        status={capture}
        onChooseInput={actions.chooseInput}
        format={{
          format: state.format,
          onChoose: actions.chooseFormat,
          isChanging: busy === 'preparing',
        }}
        warnings={isNarrow ? [] : ofTheMicrophone}
        after={needs.soundFrom}
      />
    ),
    checksPart: (
      <ConsolePart heading={GETTING_READY_WORDS.checks}>
        <ChecksList checks={checks} saysWarnings={!isNarrow}>
          {test.isOffered && (
            <TestBroadcastRow
              row={testBroadcastRowDisplay(testNow, captureNotAnswering)}
              isDisabled={busy !== null || isGoingLive || isASwitchChanging || captureNotAnswering}
              onSend={test.send}
            />
          )}
        </ChecksList>
        {!isNarrow && <CaptureWarnings warnings={atTheEnd} />}
      </ConsolePart>
    ),
  };
}
