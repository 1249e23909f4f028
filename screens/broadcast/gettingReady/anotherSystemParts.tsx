import type { AnotherSystemBroadcastState } from '../anotherSystem/anotherSystemBroadcast.ts';
import { ChecksList } from '../checks/ChecksList.tsx';
import { ConsolePart } from '../console/ConsolePart.tsx';
import { Button } from '../../kit/index.ts';
import { LABEL_PREPARE_AGAIN } from '../words/anotherSystem.ts';
import { GETTING_READY_WORDS } from '../words/gettingReady.ts';
import { LABEL_VIDEO } from '../words/switches.ts';
import { checksOfAnotherSystem } from './gettingReady.ts';
import { MeetingSwitch } from './MeetingSwitch.tsx';
import { PublishDetails } from './PublishDetails.tsx';
import type { SourceParts, SourcePartsNeeds } from './sourceParts.ts';

/** Shows what to type into the other system, and whether any sound arrives from it. */
export function anotherSystemParts(
  { broadcast, isNarrow, isGoingLive, soundFrom }: SourcePartsNeeds,
  elsewhere: AnotherSystemBroadcastState,
): SourceParts {
  const { actions } = broadcast.anotherSystem;
  const { busy, video, publishDetails } = elsewhere;
  const checks = checksOfAnotherSystem(elsewhere);
  return {
    checks,
    warnings: [],
    sound: (
      <ConsolePart heading={GETTING_READY_WORDS.sound}>
        {soundFrom}
        <MeetingSwitch
          name={LABEL_VIDEO}
          line={GETTING_READY_WORDS.video}
          notKnown={GETTING_READY_WORDS.video}
          switched={{ on: video, changing: false, asking: false, problem: null, answerLost: false }}
          isLocked={busy !== null || isGoingLive}
          onChange={actions.setVideo}
        />
        {publishDetails && <PublishDetails details={publishDetails} />}
      </ConsolePart>
    ),
    checksPart: (
      <ConsolePart heading={GETTING_READY_WORDS.checks}>
        <ChecksList checks={checks} saysWarnings={!isNarrow} />
        {elsewhere.noLongerPrepared && (
          <div className="buttons">
            <Button
              isPending={busy === 'preparing'}
              isDisabled={busy !== null && busy !== 'preparing'}
              onPress={actions.prepareAgain}
            >
              {LABEL_PREPARE_AGAIN}
            </Button>
          </div>
        )}
      </ConsolePart>
    ),
  };
}
