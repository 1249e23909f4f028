import { expect, onTestFinished, test } from 'vitest';
import { startVorbels, type VorbelsOptions } from './vorbels.ts';

async function start(options: VorbelsOptions = {}) {
  const vorbels = await startVorbels(options);
  onTestFinished(() => vorbels.close());
  const ask = async (path: string, settings: RequestInit = {}): Promise<unknown> =>
    (await fetch(vorbels.address + path, settings)).json();
  const order = (what: string, meeting: number) =>
    ask(`/ctrl/${what}`, {
      method: 'POST',
      headers: { authorization: 'Bearer t', 'content-type': 'application/json' },
      body: JSON.stringify({ account: 'abc', eventid: meeting }),
    });
  return { vorbels, ask, order };
}

test('tells the broadcast that it was asked to start, and the sound that arrives', async () => {
  let bytes = 0;
  const { vorbels, ask, order } = await start({
    bytesReceived: () => (bytes += 1000),
    checksTheStreamEveryMilliseconds: 0,
  });
  expect(await order('start', 42)).toMatchObject({ success: 0 });
  vorbels.signedIn.set('t', { id: 7, council: 'abc' });
  expect(await order('start', 42)).toMatchObject({ success: 1, message: 'Broadcast Started' });
  expect(await ask('/info/ctrl/abc')).toMatchObject({
    success: 1,
    ctrl: { action: 'streaming', eventid: 42 },
  });
  expect(await ask('/info/stream/abc')).toMatchObject({ state: 'starting' });
  expect(await ask('/info/stream/abc')).toMatchObject({ state: 'live', push: { connected: true } });
  vorbels.council('abc').action = 'paused';
  expect(await ask('/info/stream/abc')).toMatchObject({ state: 'paused' });
});

test('lies where it is scripted to, and stalls with the truth', async () => {
  const { vorbels, ask } = await start();
  vorbels.script('GET /info/ctrl/:council', { answer: { body: { success: 0 } } });
  vorbels.script('GET /info/ctrl/abc', { delivery: { head: { afterMilliseconds: 100 } } });
  const began = performance.now();
  expect(await ask('/info/ctrl/abc')).toMatchObject({ ctrl: { action: 'offline' } });
  expect(performance.now() - began).toBeGreaterThan(95);
  expect(await ask('/info/ctrl/xyz')).toEqual({ success: 0 });
  vorbels.script('GET /info/ctrl/:council', null);
  expect(await ask('/info/ctrl/xyz')).toMatchObject({ ctrl: { action: 'offline' } });
});

test('sends an answer piece by piece, cuts it short, or never sends one', async () => {
  const { vorbels, ask } = await start();
  const trickle = { pieceBytes: 20, everyMilliseconds: 2 };
  vorbels.script('GET /auth/session', {
    answer: { body: { text: 'x'.repeat(200) } },
    delivery: { head: trickle, body: trickle },
  });
  expect(await ask('/auth/session')).toEqual({ text: 'x'.repeat(200) });

  vorbels.script('GET /auth/session', { delivery: { cutAfterBodyBytes: 5 } });
  await expect(ask('/auth/session')).rejects.toThrow('terminated');

  vorbels.script('GET /auth/session', { delivery: 'silent' });
  await expect(ask('/auth/session', { signal: AbortSignal.timeout(100) })).rejects.toThrow('abort');
  expect(vorbels.asked).toHaveLength(3);
});
