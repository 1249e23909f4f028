/*
 * Shows the capture's sound level as coloured scales and as a word, with the same word given to
 * screen readers.
 */
import type { ReactElement } from 'react';
import { SOUND_WORDS } from '../words/sound.ts';
import {
  LEVEL_WORD_POINTS,
  METER_FLOOR_DECIBELS,
  METER_TOP_DECIBELS,
  soundLevelWord,
} from './meterReading.ts';
import { Scale } from './Scale.tsx';
import { useCaptureLevel } from './useCaptureLevel.ts';

export function LevelMeter(): ReactElement {
  const level = useCaptureLevel();
  // Stays null if there is no level. The meter then reports its floor as the value, and the text
  // says that there is no reading.
  const word = level && soundLevelWord(level);
  const says = word ?? SOUND_WORDS.noReading;
  // One scale is drawn for each channel if the capture reports them apart, and otherwise one for
  // the joint peak. Without a level, a single empty scale keeps the meter's place.
  const peaks = level === null ? [null] : (level.peaks ?? [level.peak]);
  return (
    <div className="level">
      <span aria-hidden="true">{SOUND_WORDS.level}</span>
      <div
        className="level__scales"
        role="meter"
        aria-label={SOUND_WORDS.level}
        aria-valuemin={METER_FLOOR_DECIBELS}
        aria-valuemax={METER_TOP_DECIBELS}
        aria-valuenow={word === null ? METER_FLOOR_DECIBELS : LEVEL_WORD_POINTS[word]}
        aria-valuetext={says}
      >
        {peaks.map((peak, channel) => (
          // oxlint-disable-next-line react/no-array-index-key -- The channel is what it is.
          <Scale key={channel} peak={peak} />
        ))}
      </div>
      <span className="level__word" data-known={word !== null || undefined}>
        {says}
      </span>
    </div>
  );
}
