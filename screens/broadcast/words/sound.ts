/** Words for the "Sound" section: the microphone, its level, and the sound quality on a tablet. */
import { isolated } from '../../words/names.ts';

export const SOUND_WORDS = {
  heading: 'Sound',
  microphone: 'Microphone',
  letThisDeviceChoose: 'Let this device choose',
  level: 'Sound level',
  noReading: 'No reading yet',
  change: 'Change microphone',
  keep: 'Keep this microphone',
  use: 'Use this microphone',
  notChangedYet:
    'Not changed yet. The change is made when Use this microphone is pressed. Changing the microphone during a meeting can cost a moment of sound.',
  changing: 'Not changed yet. Changing the microphone during a meeting can cost a moment of sound.',
  didNotChange: 'This device did not change the microphone.',
  stereo: 'Stereo',
  quality: 'Sound quality',
  changingReconnects: 'Changing the stereo or the bit rate reconnects the broadcast.',
  meterShowsTheRoom: 'The meter shows the sound in the room.',
  nothingIsSent: 'Nothing from the room is being sent.',
} as const;

export function comingFromLine(microphone: string): string {
  return `Sound is coming from: ${isolated(microphone)}`;
}

export function bitRateInWords(bitRate: number): string {
  return `${Math.round(bitRate / 1024)} kbit/s`;
}
