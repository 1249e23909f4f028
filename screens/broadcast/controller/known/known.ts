/**
 * Everything that the broadcast controller knows. All modules may read all of it, but each part is
 * written by one module only, the one that declares its writable type.
 */
import type { GivenByTheShell } from '../controllerParts.ts';
import { nothingAfterYet, type ShownAfter } from './afterThePanel.ts';
import { nothingAskedYet, type AskedOfTheCapture } from './askedOfTheCapture.ts';
import { nothingDecidedYet, type Decisions } from './decisions.ts';
import { nothingHeardYet, type HeardOfTheCapture } from './heardOfTheCapture.ts';
import { nothingToTryAgain, type TriedAgainAfterALoss } from './loss.ts';
import { noMeetingsYet, type MeetingsListed } from './meetings.ts';
import { noNetworkCheckYet, type NetworkChecked } from './networkChecked.ts';
import { noPauseYet, type PauseTold } from './pause.ts';
import { nothingPreparedYet, type Preparing } from './preparing.ts';
import { noRecordingsYet, type RecordingsRead } from './recordings.ts';
import { noRowYet, type RowRead } from './row.ts';
import { noStepYet, type StepsRun } from './steps.ts';
import { noSwitchesYet, type SwitchesRead } from './switches.ts';
import { toldAtFirst, type ToldFromOutside } from './toldFromOutside.ts';

/** The capture's status and the shell's values aren't grouped, as nearly every rule needs them. */
export type Known = HeardOfTheCapture &
  ToldFromOutside & {
    readonly steps: StepsRun;
    readonly asked: AskedOfTheCapture;
    readonly preparing: Preparing;
    readonly pause: PauseTold;
    readonly lost: TriedAgainAfterALoss;
    readonly row: RowRead;
    readonly meetings: MeetingsListed;
    readonly switches: SwitchesRead;
    readonly silenceAlert: Readonly<SilenceAlert>;
    readonly recordings: RecordingsRead;
    readonly decisions: Decisions;
    readonly network: NetworkChecked;
    readonly after: ShownAfter;
  };

/** The last alert sent to support, by the monotonic clock. Only `silenceAlert.ts` writes it. */
export type SilenceAlert = { meetingId: number | null; sentAt: number };

export function nothingKnownYet(given: GivenByTheShell): Known {
  return {
    ...nothingHeardYet(),
    ...toldAtFirst(given),
    steps: noStepYet(),
    asked: nothingAskedYet(),
    preparing: nothingPreparedYet(),
    pause: noPauseYet(),
    lost: nothingToTryAgain(),
    row: noRowYet(),
    meetings: noMeetingsYet(),
    switches: noSwitchesYet(),
    silenceAlert: { meetingId: null, sentAt: 0 },
    recordings: noRecordingsYet(),
    decisions: nothingDecidedYet(),
    network: noNetworkCheckYet(),
    after: nothingAfterYet(),
  };
}
