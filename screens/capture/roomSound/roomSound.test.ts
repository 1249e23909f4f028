import { setImmediate as settled } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { type ListedDevice, microphoneInUse, offeredMicrophones } from './microphones.ts';
import { createRoomSound } from './roomSound.ts';
import { levelOf } from './soundGraph.ts';

const listed = (deviceId: string, label: string, groupId = ''): ListedDevice => ({
  kind: 'audioinput',
  deviceId,
  label,
  groupId,
});
const MIXER = listed('m', 'Mixer (USB)', 'g1');
const WEBCAM = listed('w', 'Webcam', 'g2');
const DEFAULT = listed('default', 'Default - Mixer (USB)');

test.each<[string, MediaTrackSettings, ListedDevice[], string | null]>([
  ['a device of its own', { deviceId: 'w' }, [MIXER, WEBCAM], 'w'],
  ['the one of its group', { deviceId: 'default', groupId: 'g2' }, [DEFAULT, MIXER, WEBCAM], 'w'],
  ['the one that it is named after', { deviceId: 'default' }, [DEFAULT, MIXER, WEBCAM], 'm'],
  [
    'one of two alike',
    { deviceId: 'default' },
    [DEFAULT, MIXER, { ...MIXER, deviceId: 'n' }],
    null,
  ],
  [
    'one that is not named',
    { deviceId: 'default' },
    [listed('default', 'Mixer (USB)'), MIXER],
    null,
  ],
])('the microphone in use is %s', (_, settings, devices, inUse) => {
  expect(microphoneInUse(settings, devices)).toBe(inUse);
});

test('an entry that only stands for another device is not offered', () => {
  const speaker = { ...listed('s', 'Speaker'), kind: 'audiooutput' } as const;
  expect(offeredMicrophones([DEFAULT, listed('', ''), speaker, WEBCAM])).toEqual([
    { deviceId: 'w', name: 'Webcam' },
  ]);
});

test('silence is as low as the meter goes', () => {
  expect(levelOf(new Float32Array(4))).toEqual({ peak: -100, average: -100 });
  const { peak, average } = levelOf(new Float32Array([0.5, -0.5, 0, 0]));
  expect(peak).toBeCloseTo(-6.02, 2);
  expect(average).toBeCloseTo(-9.03, 2);
});

const node = () => ({ gain: { setValueAtTime() {} }, connect() {}, disconnect() {} });

test('when the browser halts the sound, it is started again every second until it runs, and the meter shows silence', async () => {
  const timers = createHandTimers();
  const tried: string[] = [];
  const context = {
    state: 'running',
    suspend: async () => void tried.push('suspend'),
    resume: async () => void tried.push('resume'),
    close: async () => {},
    createAnalyser: () => ({
      ...node(),
      getFloatTimeDomainData: (all: Float32Array) => all.fill(1),
    }),
    createGain: node,
    createMediaStreamDestination: node,
    createMediaStreamSource: node,
  };
  const microphone = { readyState: 'live', muted: false, stop() {} };
  const sound = createRoomSound({
    devices: {
      getUserMedia: async () => ({ getTracks: () => [microphone] }),
    } as unknown as MediaDevices,
    createContext: () => context as unknown as AudioContext,
    createRecorder: () => expect.fail('nothing is recorded'),
    fetchTheAdjournmentSound: () => expect.fail('nothing is played'),
    timers,
  });
  async function pass(milliseconds: number): Promise<string[]> {
    tried.length = 0;
    timers.pass(milliseconds);
    await settled();
    return [...tried];
  }
  await sound.open(null);
  expect(await pass(1000)).toEqual([]);
  context.state = 'suspended';
  expect([sound.microphone(), sound.level().peak]).toEqual(['silent', -100]);
  expect(await pass(1000)).toEqual(['suspend', 'resume']);
  // The next try is never answered.
  context.resume = () => new Promise(() => void tried.push('resume'));
  expect(await pass(1000)).toEqual(['suspend', 'resume']);
  expect(await pass(1000)).toEqual([]);
  expect(await pass(2000)).toEqual([]);
  expect(await pass(1000)).toEqual(['suspend', 'resume']);
  context.state = 'running';
  expect([sound.microphone(), sound.level().peak]).toEqual(['open', 0]);
  await pass(3000);
  context.state = 'suspended';
  await sound.finish();
  expect(await pass(1000)).toEqual([]);
});
