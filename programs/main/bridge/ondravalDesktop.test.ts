import { expect, test, vi } from 'vitest';
import { channelOf, PUSHES, type BridgeReply } from '../../../protocol/bridge.ts';
import { bridgeArgument } from '../computer/desktopFacts.ts';
import { createOndravalDesktop } from './ondravalDesktop.ts';

const FACTS = {
  platform: 'mac',
  device: 'Room 3 (Mac)',
  vorbelsUrl: 'https://vorbels.example',
  storePackage: false,
} as const;

function bridge(reply: BridgeReply = { value: null }, commandLine = [bridgeArgument(FACTS)]) {
  const request = vi.fn(async (..._given: unknown[]) => reply);
  const listeners = new Set<[string, (value: unknown) => void]>();
  const desktop = createOndravalDesktop({
    commandLine,
    request,
    listen(channel, listener) {
      const one: [string, (value: unknown) => void] = [channel, listener];
      listeners.add(one);
      return () => void listeners.delete(one);
    },
  });
  const push = (channel: string, value: unknown) => {
    for (const [listened, listener] of listeners) if (listened === channel) listener(value);
  };
  return { desktop, request, push };
}

test('only what an operation names leaves the page, and a refusal is thrown in its own words', async () => {
  const { desktop, request } = bridge();
  expect(desktop).toMatchObject(FACTS);
  const by = { person: 1, name: 'Ada', token: 'secret' };
  const meeting = { meetingId: 2, meetingTitle: null, notes: 'secret' };
  await desktop.capture.chooseMeeting('a-recording', meeting, by, true);
  expect(request).toHaveBeenCalledWith(
    channelOf('chooseMeeting'),
    'a-recording',
    { meetingId: 2, meetingTitle: null },
    { person: 1, name: 'Ada' },
    true,
  );
  const refused = bridge({ failed: 'Refused: not an input' }).desktop;
  await expect(refused.capture.chooseInput(-1)).rejects.toThrow(/^Refused: not an input$/);
});

test('a listener added twice is called twice, and stopped by itself', () => {
  const { desktop, push } = bridge();
  const listener = vi.fn();
  const stop = desktop.capture.onLevel(listener);
  desktop.capture.onLevel(listener);
  push(PUSHES.onLevel, 1);
  stop();
  push(PUSHES.onLevel, 2);
  expect(listener.mock.calls).toEqual([[1], [1], [2]]);
});

test.each([
  [['--ondraval-desktop=%7Bnot'], /JSON/],
  [['--another=1'], 'The main process did not pass --ondraval-desktop='],
])('fails to load with %j', (commandLine, words) => {
  expect(() => bridge({ value: null }, commandLine)).toThrow(words);
});
