/*
 * Starts the capture process as a real child and judges it from outside, by its messages, its log,
 * its error output and its exit code. The tests cover a start that cannot succeed, messages and
 * calls that make no sense, and an end in the middle of a live meeting. In the last case the
 * recording must stay in a state from which it can be carried on.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, test, vi } from 'vitest';
import type { MessageToTheCapture, WhatACallAsks } from '../../protocol/captureMessages.ts';
import { NOT_CAPTURING } from '../../protocol/captureProtocol.ts';
import { MESSAGE_NO_FFMPEG } from '../../programs/shared/processes/appFfmpeg.ts';
import { standInFfmpeg } from '../../testing/processes/standInFfmpeg.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { until } from '../../testing/until.ts';
import { CAPTURE, howTheStreamsEnded, startCapture, startServers } from './captureUnderTest.ts';

// On a busy computer a process alone can take many seconds to start.
vi.setConfig({ testTimeout: 60_000 });

// The first row has a channel to its parent but no run folder. The second has neither, and the
// missing channel is what it must name.
test.each([
  {
    started: 'without a run folder',
    stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
    why: '--run-folder=',
  },
  { started: 'by itself', stdio: ['ignore', 'ignore', 'pipe'], why: 'nobody to report to' },
] as const)('started $started, it says why it cannot start', async ({ stdio, why }) => {
  const child = spawn(process.execPath, [CAPTURE], { stdio: [...stdio] });
  // Both are awaited together, as an exit that came while the text was still being read would
  // otherwise be missed.
  const [said, [exitCode]] = await Promise.all([text(child.stderr!), once(child, 'exit')]);
  expect(said).toMatch(/^the capture process could not start: /);
  expect(said).toContain(why);
  expect(exitCode).toBe(1);
});

test('it takes what it knows, ignores what it does not, and answers every call', async () => {
  const { meeting } = await startServers();
  // This ffmpeg fails at once as the process starts. When it is looked for again, it fails only
  // once told to.
  const ffmpeg = standInFfmpeg(
    '[ -e "$0.waits" ] || exit 1',
    'while [ -e "$0.waits" ]; do sleep 0.05; done',
    'exit 1',
  );
  // The file that the script looks for does not exist yet, so it exits with 1 and the process
  // reports that it has no ffmpeg that runs.
  const capture = await startCapture(temporaryFolder(), { ONDRAVAL_FFMPEG: ffmpeg });
  const ready = capture.messages.find((message) => message.kind === 'ready');
  expect(ready?.ffmpeg).toContain(`none that runs: ${ffmpeg} (named by ONDRAVAL_FFMPEG)`);

  // Four of the five power messages are wrong: those with the numbers 0, 1.5 and '1', and the one
  // with the event 'lunch'. The fifth is right and must be taken, as must the ways.
  const odd: unknown[] = [
    'a text',
    { kind: 'odd' },
    ...[0, 1.5, '1'].map((number) => ({ kind: 'power', event: 'suspend', atClock: 1, number })),
    { kind: 'power', event: 'lunch', atClock: 1, number: 1 },
    { kind: 'power', event: 'suspend', atClock: 1, number: 1 },
    { kind: 'ways', ways: { 'vorbels.example:443': 'PROXY proxy:3128' } },
  ];
  // Lines from the start are left out of what is searched later.
  const linesBefore = capture.lines.length;
  for (const message of odd) capture.post(message as MessageToTheCapture);
  capture.child.kill('SIGINT');

  // From now on the script hangs until this file is removed, which keeps the call to prepare open
  // for as long as the test needs.
  writeFileSync(`${ffmpeg}.waits`, '');
  const answers: string[] = [];
  // Notes a call when its answer arrives, not when it is asked, so the list shows the order of the
  // answers.
  const asked = async (call: WhatACallAsks) => {
    const answer = await capture.ask(call);
    answers.push(call.call);
    return answer;
  };
  // Not awaited here, so that the status is asked while this call is still waiting for ffmpeg.
  const prepared = asked({ call: 'prepare', broadcast: meeting });
  expect(await asked({ call: 'status' })).toEqual({ ok: true, status: NOT_CAPTURING });
  rmSync(`${ffmpeg}.waits`);
  expect(await prepared).toEqual({ ok: false, message: MESSAGE_NO_FFMPEG });
  expect(answers).toEqual(['status', 'prepare']);
  expect(await capture.ask({ call: 'chooseInput', input: 1 })).toEqual({ ok: true });
  expect(await capture.ask({ call: 'pause' })).toMatchObject({ ok: false });
  expect(await capture.ask({ call: 'dance' } as unknown as WhatACallAsks)).toEqual({
    ok: false,
    message: "This device's broadcast did not understand what it was asked.",
  });

  // A signal does not travel with the messages, so its line may come later than the answers above.
  await until('the interrupt', () => capture.said('was sent an interrupt, and carries on'));
  const since = capture.lines.slice(linesBefore).join('\n');
  expect(since.match(/a power message that is not one/g)).toHaveLength(4);
  for (const line of [
    'a message that is not one was ignored',
    'a message of a kind this process does not know was ignored',
    "the main process says the computer's suspend",
    'the ways from the main process: vorbels.example:443 PROXY proxy:3128',
    'a call this process does not know: dance',
  ]) {
    expect(since).toContain(line);
  }
});

// The exit code also tells the test body which of the two ends to bring about.
test.each([
  { how: 'its line to the main process closes', exitCode: 0 },
  { how: 'an error that nobody expected comes up', exitCode: 1 },
])('when $how, the meeting is left whole, to be carried on', async ({ exitCode }) => {
  const runFolder = temporaryFolder();
  const servers = await startServers();
  // Options already set are kept. The added module is loaded before the process's own code.
  const capture = await startCapture(runFolder, {
    NODE_OPTIONS: `${process.env['NODE_OPTIONS'] ?? ''} --import=${new URL('failWhenTold.ts', import.meta.url).href}`,
  });
  await capture.goesLive(servers.meeting);
  await capture.records(1);
  if (exitCode === 0) capture.child.disconnect();
  else capture.child.kill('SIGUSR2');
  // A process ended by the signal itself would give no exit code but the signal's name, so a 1
  // shows that it ended by its own exit.
  expect(await once(capture.child, 'exit')).toEqual([exitCode, null]);

  // Even on these ends the stream is stopped in an orderly way and not cut.
  expect(await howTheStreamsEnded(servers)).toEqual(['stopped']);
  const { notes, parts } = await capture.recording();
  // The state stays live and no stop is noted, which sets this apart from a meeting that the
  // officer ended.
  expect(notes).toMatchObject({
    state: 'live',
    stopPressedAtClock: 0,
    parts: [{ confirmed: true }],
  });
  const log = readFileSync(join(runFolder, 'capture.log'), 'utf8');
  expect(log).toContain(`the recording: ${parts[0]?.length} frames in 1 parts`);
  expect(log).toContain('the meeting is not noted as stopped, so it can be carried on');
});
