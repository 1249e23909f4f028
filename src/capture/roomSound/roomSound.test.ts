import { expect, test, vi } from 'vitest';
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

test('what stands for another device is not offered', () => {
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

test('sound that the browser halts in mid-meeting is set going again, until it is finished', async () => {
  const context = Object.assign(new EventTarget(), {
    state: 'running',
    resume: vi.fn(async () => {}),
    close: async () => void context.dispatchEvent(new Event('statechange')),
    createAnalyser: node,
    createGain: node,
    createMediaStreamDestination: node,
    createMediaStreamSource: node,
  });
  const sound = createRoomSound({
    devices: { getUserMedia: async () => ({ getTracks: () => [] }) } as unknown as MediaDevices,
    createContext: () => context as unknown as AudioContext,
    createRecorder: () => expect.fail('nothing is recorded'),
    fetchTheAdjournmentSound: () => expect.fail('nothing is played'),
    timers: createHandTimers(),
  });
  await sound.open(null);
  context.resume.mockClear();
  context.state = 'suspended';
  context.dispatchEvent(new Event('statechange'));
  expect(context.resume).toHaveBeenCalledOnce();
  await sound.finish();
  expect(context.resume).toHaveBeenCalledOnce();
});
