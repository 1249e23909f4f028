/**
 * The stream's metadata and its sound, as RTMP carries them: the bodies of FLV's audio tags, whose
 * first two bytes say how the rest is coded.
 */
import {
  BITS_A_SECOND,
  BYTES_IN_A_SAMPLE,
  CHANNELS,
  SAMPLE_RATE,
} from '../../../shared/sound/soundFormat.ts';
import { amf0EcmaArray, encodeAmf0 } from '../commands/amf0.ts';
import type { PictureFormat } from '../publishing.ts';
import { joinBytes, unsigned16 } from '../wire/bytes.ts';
import { FLV_VIDEO_CODEC_AVC } from './videoMessages.ts';

const ENCODER_NAME = 'Ondraval laptop capture';

const FLV_SOUND_FORMAT_AAC = 10;
/**
 * AAC, then the rate, sample size and channels that FLV prescribes for it, whatever the sound is:
 * the AudioSpecificConfig tells that.
 */
const AAC_AUDIO_TAG = 0xaf;
const AAC_SEQUENCE_HEADER = 0;
const AAC_RAW_FRAME = 1;

const AAC_LC = 2;
/** A rate's place in the standard's table is its index. */
const AAC_SAMPLE_RATES = [
  96_000, 88_200, 64_000, 48_000, 44_100, 32_000, 24_000, 22_050, 16_000, 12_000, 11_025, 8000,
  7350,
];

function audioSpecificConfig(): Uint8Array {
  const frequencyIndex = AAC_SAMPLE_RATES.indexOf(SAMPLE_RATE);
  if (frequencyIndex === -1) {
    throw new Error(`AAC has no sampling frequency index for ${SAMPLE_RATE} Hz`);
  }
  return unsigned16((AAC_LC << 11) | (frequencyIndex << 7) | (CHANNELS << 3));
}

export function sequenceHeaderBody(): Uint8Array {
  return joinBytes([Uint8Array.of(AAC_AUDIO_TAG, AAC_SEQUENCE_HEADER), audioSpecificConfig()]);
}

/** `sound` is one AAC frame without its ADTS header. */
export function frameBody(sound: Uint8Array): Uint8Array {
  return joinBytes([Uint8Array.of(AAC_AUDIO_TAG, AAC_RAW_FRAME), sound]);
}

export function metadataBody(video: PictureFormat | undefined): Uint8Array {
  const metadata = amf0EcmaArray({
    audiocodecid: FLV_SOUND_FORMAT_AAC,
    audiodatarate: BITS_A_SECOND / 1000,
    audiosamplerate: SAMPLE_RATE,
    audiosamplesize: BYTES_IN_A_SAMPLE * 8,
    stereo: CHANNELS > 1,
    ...(video !== undefined && {
      videocodecid: FLV_VIDEO_CODEC_AVC,
      width: video.width,
      height: video.height,
      framerate: video.framesPerSecond,
    }),
    encoder: ENCODER_NAME,
  });
  return encodeAmf0(['@setDataFrame', 'onMetaData', metadata]);
}
