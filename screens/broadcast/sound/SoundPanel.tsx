/*
 * Puts together the sound part of the console: the microphone chooser, the microphone in use, the
 * warnings, the format and the level meter. What it shows comes from the capture's `status`, and
 * choices go back through `onChooseInput` and `format`, so the panel itself holds no state. The
 * chosen input and the one in use are separate values and can differ, which is why both are shown.
 */
import type { ReactElement, ReactNode } from 'react';
import type { CaptureWarning } from '../../../protocol/captureProtocol.ts';
import { type DeviceCaptureStatus, formatChoiceFor } from '../../capture/deviceCapture.ts';
import { deviceKind } from '../../capture/nativeCapture.ts';
import { CaptureWarnings } from '../checks/CaptureWarnings.tsx';
import { ConsolePart } from '../console/ConsolePart.tsx';
import { isSendingATest } from '../testBroadcast/testBroadcast.ts';
import { comingFromLine, SOUND_WORDS } from '../words/sound.ts';
import { microphoneNames } from '../words/warnings.ts';
import { LevelMeter } from './LevelMeter.tsx';
import { MicrophoneChooser } from './MicrophoneChooser.tsx';
import { SoundFormatChoice, type SoundFormatChoiceProps } from './SoundFormatChoice.tsx';

export type SoundPanelProps = {
  status: DeviceCaptureStatus;
  onChooseInput: (input: number) => void;
  heading?: string;
  /** The warnings to show here. Without this, all of the capture's are shown. */
  warnings?: readonly CaptureWarning[];
  /**
   * Without this no format is offered, whatever the device could do.
   */
  format?: SoundFormatChoiceProps;
  meterFirst?: boolean;
  after?: ReactNode;
};

/** Shows which microphone is used, and how well it hears the room. */
export function SoundPanel(props: SoundPanelProps): ReactElement {
  const { heading = SOUND_WORDS.heading } = props;
  return (
    <ConsolePart heading={heading}>
      <Sound {...props} />
    </ConsolePart>
  );
}

function Sound(props: SoundPanelProps): ReactElement {
  // `warnings` only settles what is shown. The chooser looks at `status.warnings`, so an unplugged
  // input counts as no choice even if the caller leaves that warning out.
  const { status, onChooseInput, warnings = status.warnings, format, meterFirst = false } = props;
  const { inputs, inputInUse } = status;
  const kind = deviceKind();
  const names = microphoneNames(inputs, kind);
  // Names are matched to inputs by their place, so `microphoneNames` must keep the order of
  // `inputs`.
  const microphones = inputs.map((input, place) => ({ id: input.id, name: names[place] ?? '' }));
  // Undefined if the input in use isn't listed, and the line about where the sound comes from is
  // then left out.
  const inUse = microphones.find((microphone) => microphone.id === inputInUse);
  // The format can be changed only on a tablet, with the capture prepared, and if
  // `formatChoiceFor` leaves the choice open.
  const offersAFormat =
    kind === 'tablet' && status.phase === 'prepared' && formatChoiceFor(status) === 'any';
  // Made once and placed either first or after the other controls, depending on `meterFirst`.
  const meter = <MeterOf status={status} />;
  return (
    <>
      {meterFirst && meter}
      {inputs.length > 0 && (
        <MicrophoneChooser
          microphones={microphones}
          chosen={status.warnings.includes('inputUnplugged') ? null : status.inputChosen}
          onChoose={onChooseInput}
          deviceKind={kind}
        />
      )}
      {inUse && <p className="small">{comingFromLine(inUse.name)}</p>}
      <CaptureWarnings warnings={warnings} />
      {format && offersAFormat && <SoundFormatChoice {...format} />}
      {!meterFirst && meter}
      {props.after}
    </>
  );
}

/**
 * While the capture is prepared, a line explains that the meter shows the room. It adds that
 * nothing is sent, except during a test, when that would be untrue.
 */
function MeterOf({ status }: { status: DeviceCaptureStatus }): ReactElement {
  return (
    <div>
      <LevelMeter />
      {status.phase === 'prepared' && (
        <p className="small">
          {SOUND_WORDS.meterShowsTheRoom}
          {!isSendingATest(status) && ` ${SOUND_WORDS.nothingIsSent}`}
        </p>
      )}
    </div>
  );
}
