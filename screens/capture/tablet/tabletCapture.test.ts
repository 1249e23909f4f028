import { expect, test, vi } from 'vitest';
import type { NetworkCheckRequest } from '../../../protocol/captureProtocol.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import type { CapturePlugin } from '../../device/capturePlugin.ts';
import { createTabletCapture } from './tabletCapture.ts';
import { readTabletImport, readTabletLevel, readTabletRecording } from './tabletAnswers.ts';

test('unknown words and missing fields in an answer of the app are read as safe values', async () => {
  const status = vi.fn(async (): Promise<unknown> => ({}));
  const capture = createTabletCapture({ status } as unknown as CapturePlugin);
  const read = async (given: object) => {
    status.mockResolvedValue(given);
    return capture.status();
  };
  expect(await read({ phase: 'prepared', answerWanted: {}, warnings: 'none' })).toMatchObject({
    phase: 'prepared',
    answerWanted: null,
    warnings: [],
    inputs: [],
    meetingTitle: null,
  });
  const unknown = { phase: 'handingOver', onAir: 'almost' };
  expect(await read(unknown)).toMatchObject({ phase: 'live', onAir: null });
  const inputs = [{ id: 1, maxChannels: 2 }, { id: 2, maxChannels: '2' }, { id: 3 }];
  const { inputs: read1 } = await read({ inputs });
  expect(read1.map(({ maxChannels }) => maxChannels)).toEqual([2, 1, 1]);
  const sending = { stage: 'sending', sendingForSeconds: '12', ended: 'done' };
  expect((await read({ test: sending })).test).toEqual({
    stage: 'sending',
    sendingForSeconds: 0,
    ended: null,
  });
  expect((await read({ test: { stage: 'over' } })).test).toBeNull();

  expect(readTabletLevel({ peak: -20, average: -30, peaks: [Number.NaN, 'x'] })).toEqual({
    peak: -20,
    average: -30,
    peaks: [-20],
    averages: [-30],
  });
  const recording = {
    made: 'uploaded',
    heldBecause: 'whatever',
    dueBecause: ['a', 3],
    sentAt: '1',
  };
  expect(readTabletRecording(recording)).toMatchObject({
    made: 'broadcast',
    heldBecause: null,
    dueBecause: ['a'],
    sentAt: 0,
    released: false,
  });
  expect(readTabletImport({ refused: 'tooSoon' })).toEqual({
    recording: null,
    refused: 'notCopied',
  });
  expect(readTabletImport({ recording: '', refused: null })).toEqual({
    recording: null,
    refused: null,
  });
});

test('what a newer app says of the network test is left out', async () => {
  const failed = { what: 'upload', outcome: 'failed', milliseconds: 20 };
  const results = [
    { ...failed, way: 'satellite', because: null },
    { ...failed, way: 'proxy', because: 'proxySignIn' },
    { ...failed, what: 'relay' },
    { ...failed, outcome: 'slow' },
  ];
  const plugin = { networkTest: async () => ({ results }) } as unknown as CapturePlugin;
  const asked = {} as NetworkCheckRequest;
  expect(await createTabletCapture(plugin).checkTheNetwork(asked)).toEqual([failed, results[1]]);
});

test('a recordings answer without its list fails, rather than say that there are none', async () => {
  const plugin = { recordings: async () => ({}) } as unknown as CapturePlugin;
  await expect(createTabletCapture(plugin).recordings()).rejects.toThrow();
});

test('a Stop that the app never answers fails, so that it can be pressed again', async () => {
  const plugin = { stop: () => new Promise(() => {}) } as unknown as CapturePlugin;
  const timers = createHandTimers();
  const stopped = createTabletCapture(plugin, {}, timers).stop();
  timers.pass(30_000);
  await expect(stopped).rejects.toThrow('no answer to stop');
});
