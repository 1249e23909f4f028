/** Measures the level of the reader's samples, ten times a second. */
import { BYTES_IN_A_SAMPLE, SAMPLE_RATE } from '../../shared/sound/soundFormat.ts';

/** In decibels below full scale: 0 or a negative number, minus infinity for silence. */
export type SoundLevel = {
  /** The loudest sample. */
  readonly peak: number;
  /** The root mean square. */
  readonly average: number;
};

export const SILENT_LEVEL: SoundLevel = { peak: -Infinity, average: -Infinity };

/** The size of the most negative 16-bit sample. */
export const FULL_SCALE = 32_768;
const SAMPLES_IN_A_LEVEL = SAMPLE_RATE / 10;

type Measure = {
  readonly samples: number;
  readonly largest: number;
  readonly sumOfSquares: number;
};

/**
 * Can be shared by all meters, as `measureSamples` returns a new measure and changes none.
 */
const nothingMeasured: Measure = { samples: 0, largest: 0, sumOfSquares: 0 };

/**
 * Takes whole 16-bit samples: with an odd byte at the end, the read in `measureSamples` would
 * throw.
 */
export type Meter = { add(samples: Uint8Array): void };

export function createMeter(tell: (level: SoundLevel) => void): Meter {
  let measure = nothingMeasured;
  return {
    add(samples) {
      let at = 0;
      while (at < samples.length) {
        // May lie past the end of the array, where `subarray` stops; the measure is then still
        // short and is kept for the next call. With 4799 samples measured, only one more is taken.
        const end = at + (SAMPLES_IN_A_LEVEL - measure.samples) * BYTES_IN_A_SAMPLE;
        measure = measureSamples(samples.subarray(at, end), measure);
        at = end;
        if (measure.samples < SAMPLES_IN_A_LEVEL) return;
        tell(levelOf(measure));
        measure = nothingMeasured;
      }
    },
  };
}

function measureSamples(samples: Uint8Array, soFar: Measure): Measure {
  // The offset is needed, as a piece from `subarray` shares the whole array's buffer.
  const view = new DataView(samples.buffer, samples.byteOffset, samples.byteLength);
  let { largest, sumOfSquares } = soFar;
  for (let at = 0; at < samples.length; at += BYTES_IN_A_SAMPLE) {
    const size = Math.abs(view.getInt16(at, true));
    if (size > largest) largest = size;
    // Even 4800 samples of full size add up to about 5.2e12, which a number holds exactly.
    sumOfSquares += size * size;
  }
  return { samples: soFar.samples + samples.length / BYTES_IN_A_SAMPLE, largest, sumOfSquares };
}

function levelOf(measure: Measure): SoundLevel {
  return {
    peak: decibelsBelowFullScale(measure.largest),
    average: decibelsBelowFullScale(Math.sqrt(measure.sumOfSquares / measure.samples)),
  };
}

/**
 * Half of full scale, 16384, gives about -6.02.
 */
function decibelsBelowFullScale(size: number): number {
  return size > 0 ? 20 * Math.log10(size / FULL_SCALE) : -Infinity;
}
