import { readFileSync } from 'node:fs';
import { expect, onTestFinished, test } from 'vitest';
import { WebSocket } from 'ws';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { until } from '../../testing/until.ts';
import { emptyStore } from '../council/store.ts';
import { startVorbels } from '../vorbels/vorbels.ts';
import { createRelay } from './relay.ts';

function chunk(number: number, sound: string): Buffer {
  const frame = Buffer.alloc(8 + sound.length);
  frame.writeUInt32BE(number, 0);
  frame.writeUInt32BE(1, 4);
  frame.write(sound, 8);
  return frame;
}

test('keeps the chunks in turn, goes on after a cut, and confirms the stop', async () => {
  const store = emptyStore();
  store.signedIn.set('token', { id: 1, council: 'abc' });
  const relay = createRelay(store, temporaryFolder());
  const vorbels = await startVorbels({ store, upgrade: relay.upgrade });
  onTestFinished(async () => {
    relay.close();
    await vorbels.close();
  });

  const connect = async (token = 'token') => {
    const socket = new WebSocket(`${vorbels.address.replace('http', 'ws')}/capture`);
    const heard: Record<string, unknown>[] = [];
    socket.on('message', (data: Buffer) => heard.push(JSON.parse(data.toString())));
    await new Promise((resolve) => socket.once('open', resolve));
    const hello = { type: 'hello', broadcast: 'b', council: 'abc', meetingId: 7, recorder: 1 };
    socket.send(JSON.stringify({ ...hello, token }));
    const hears = (message: Record<string, unknown>) =>
      until(JSON.stringify(message), () =>
        heard.some((one) => expect.objectContaining(message).asymmetricMatch(one)),
      );
    return { socket, hears };
  };

  const stranger = await connect('guessed');
  await stranger.hears({ type: 'refused', why: 'notThisCouncil' });
  const first = await connect();
  await first.hears({ type: 'welcome', next: 0, takesPause: true });
  for (const frame of [chunk(0, 'one '), chunk(2, 'three'), chunk(1, 'two ')]) {
    first.socket.send(frame);
  }
  await first.hears({ type: 'ack', next: 2 });
  relay.cut();
  const second = await connect();
  await second.hears({ type: 'welcome', next: 2 });
  second.socket.send(chunk(2, 'three'));
  second.socket.send(JSON.stringify({ type: 'stop' }));
  await second.hears({ type: 'stopped', kept: [{ recorder: 1, chunks: 3 }] });
  const [broadcast] = relay.broadcasts;
  const { file } = broadcast?.recorders.get(1) ?? { file: '' };
  expect(readFileSync(file, 'utf8')).toBe('one two three');
});
