import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type {
  MessageFromTheFinishing,
  WhatTheFinishingIsAsked,
} from '../../../protocol/finishMessages.ts';
import { createJobBench } from '../../../testing/benches/jobBench.ts';
import { MESSAGE_NOT_ANSWERED, takeMessages } from './messagesTaken.ts';

const HAS = {
  held: { said: true, recording: null, pid: null, broadcasting: false },
  joinsFailedSinceTheAppStarted: [],
  saidSinceTheAppStarted: [],
};

async function aBench() {
  const bench = await createJobBench();
  const { runFolder } = bench;
  const posted: MessageFromTheFinishing[] = [];
  const messages = takeMessages({
    runFolder,
    ffmpegPath: null,
    post: (message) => void posted.push(message),
  });
  let id = 0;
  return {
    bench,
    messages,
    call(call: WhatTheFinishingIsAsked) {
      id += 1;
      messages.take({ kind: 'call', id, ...call, ...HAS });
    },
    posted: (kind: MessageFromTheFinishing['kind']) =>
      posted.filter((message) => message.kind === kind),
  };
}

test('a call that takes long is overtaken, and one that fails is answered all the same', async () => {
  const { bench, messages, call, posted } = await aBench();
  const file = join(bench.runFolder, 'picked.m4a');
  writeFileSync(file, Buffer.concat([Buffer.from('....ftyp'), Buffer.alloc(2 ** 22)]));
  const { id: recording, folder } = bench.aRecording();
  mkdirSync(join(folder, 'finishing.json.writing'));
  call({ call: 'importRecording', council: 'northby', file, atClock: 1 });
  call({ call: 'setAside', recording, by: { person: 1, name: 'Ada' }, atClock: 1 });
  await messages.settled();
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
  const { messages, posted } = await aBench();
  const server = { vorbelsAddress: 'http://127.0.0.1:1', developmentRun: true };
  messages.take({ kind: 'setUp', token: null, ...server, quitting: true, ...HAS });
  await messages.settled();
  expect(posted('log')).toEqual([]);
  messages.take({ kind: 'quitGivenUp' });
  await new Promise((resolve) => setImmediate(resolve));
  await messages.settled();
  expect(posted('log')).toMatchObject([
    { line: expect.stringContaining('the app has not yet said') },
  ]);
});
