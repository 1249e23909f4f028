/*
 * Offers stereo or mono and a choice of bit rates. It keeps no state: each change gives `onChoose`
 * a whole new format, with the other setting copied from `format`, and the controls show the new
 * value when the caller passes it back.
 */
import type { ReactElement } from 'react';
import { CAPTURE_BIT_RATES, type CaptureFormat } from '../../capture/deviceCapture.ts';
import { Choices, Switch } from '../../kit/index.ts';
import { bitRateInWords, SOUND_WORDS } from '../words/sound.ts';

export type SoundFormatChoiceProps = {
  format: CaptureFormat;
  /**
   * Gets the full format. Turning on stereo changes `channels` from 1 to 2 and leaves the bit rate
   * as it was.
   */
  onChoose: (format: CaptureFormat) => void;
  /** True while the broadcast reconnects with another format. */
  isChanging: boolean;
};

const BIT_RATES = CAPTURE_BIT_RATES.map((rate) => ({
  id: String(rate),
  text: bitRateInWords(rate),
}));

/** Lets a tablet send better sound than speech needs. */
export function SoundFormatChoice(props: SoundFormatChoiceProps): ReactElement {
  const { format, onChoose, isChanging } = props;
  return (
    <>
      <Switch
        label={SOUND_WORDS.stereo}
        isSelected={format.channels === 2}
        onChange={(isStereo) => onChoose({ ...format, channels: isStereo ? 2 : 1 })}
        isReadOnly={isChanging}
      />
      <Choices
        label={SOUND_WORDS.quality}
        choices={BIT_RATES}
        selected={String(format.bitRate)}
        onChange={(id) => {
          // The choices work with text ids, so the number is looked up again in the offered rates.
          // An id that matches none changes nothing.
          const bitRate = CAPTURE_BIT_RATES.find((rate) => String(rate) === id);
          if (bitRate) onChoose({ ...format, bitRate });
        }}
        isDisabled={isChanging}
        across
      />
      <p className="small">{SOUND_WORDS.changingReconnects}</p>
    </>
  );
}
