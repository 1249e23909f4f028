import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type {
  MessageFromTheFinishing,
  WhatTheFinishingIsAsked,
} from '../../../protocol/finishMessages.ts';
import { createJobBench } from '../../../testing/benches/jobBench.ts';
import { MESSAGE_NOT_ANSWERED, startTheFinishingSide } from './finishingSide.ts';

const HAS = {
  held: { said: true, recording: null, pid: null, broadcasting: false },
  joinsFailedSinceTheAppStarted: [],
  saidSinceTheAppStarted: [],
};

async function aSide() {
  const bench = await createJobBench();
  const { runFolder } = bench;
  const posted: MessageFromTheFinishing[] = [];
  const side = startTheFinishingSide({
    runFolder,
    ffmpegPath: null,
    post: (message) => void posted.push(message),
  });
  let id = 0;
  return {
    bench,
    side,
    call(call: WhatTheFinishingIsAsked) {
      id += 1;
      side.take({ kind: 'call', id, ...call, ...HAS });
    },
    posted: (kind: MessageFromTheFinishing['kind']) =>
      posted.filter((message) => message.kind === kind),
  };
}

test('a call that takes long is overtaken, and one that fails is answered all the same', async () => {
  const { bench, side, call, posted } = await aSide();
  const file = join(bench.runFolder, 'picked.m4a');
  writeFileSync(file, Buffer.concat([Buffer.from('....ftyp'), Buffer.alloc(2 ** 22)]));
  const { id: recording, folder } = bench.aRecording();
  mkdirSync(join(folder, 'finishing.json.writing'));
  call({ call: 'importRecording', council: 'northby', file, atClock: 1 });
  call({ call: 'setAside', recording, by: { person: 1, name: 'Ada' }, atClock: 1 });
  await side.settled();
  expect(posted('answer')).toEqual([
    { kind: 'answer', id: 2, ok: false, message: MESSAGE_NOT_ANSWERED },
    {
      kind: 'answer',
      id: 1,
      ok: true,
      imported: { recording: 'northby-0-19700101T000000Z', refused: null },
    },
  ]);
});

test('set up during a quit, it begins nothing until the quit is given up', async () => {
  const { side, posted } = await aSide();
  const server = { vorbelsAddress: 'http://127.0.0.1:1', developmentRun: true };
  side.take({ kind: 'setUp', token: null, ...server, quitting: true, ...HAS });
  await side.settled();
  expect(posted('log')).toEqual([]);
  side.take({ kind: 'quitGivenUp' });
  await new Promise((resolve) => setImmediate(resolve));
  await side.settled();
  expect(posted('log')).toMatchObject([
    { line: expect.stringContaining('the app has not yet said') },
  ]);
});
