/*
 * Compares what the capture process tells of a broadcast with what the servers received and what
 * was recorded. One test goes through a whole broadcast and the other has its credential refused.
 * Both gather all messages and the log at the end and search them for every form of the password.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { NOT_CAPTURING } from '../../protocol/captureProtocol.ts';
import { formsOfASecret } from '../../programs/shared/secrets.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { CREDENTIAL, howTheStreamsEnded, startCapture, startServers } from './captureUnderTest.ts';

/**
 * Compared as one joined text, so a field that is added, dropped or moved fails the test. Each
 * piece but the last ends in a space to keep the names apart.
 */
const STATUS_FIELDS =
  'phase link onAir council meetingId meetingTitle forSeconds ended recording stoppedAt ' +
  'beganAgainAt unconfirmedSince inputs inputChosen inputInUse warnings liveForSeconds ' +
  'answerWanted sendingToWowza onBattery batteryPercent paused pausedForSeconds muted ' +
  'adjournmentSound lostAt attempt backOnAirAt lostForSeconds recordedSeconds test';

test('a whole broadcast is told, recorded, sent and accounted for', async () => {
  const runFolder = temporaryFolder();
  const servers = await startServers();
  const capture = await startCapture(runFolder);
  expect(await capture.ask({ call: 'status' })).toEqual({ ok: true, status: NOT_CAPTURING });

  // Posted before the broadcast begins, so that the warning is already there once it is live.
  capture.post({ kind: 'condition', onBattery: true, batteryPercent: 12, thermalState: null });
  await capture.goesLive(servers.meeting);
  servers.startTheMeeting();
  await capture.shows({ phase: 'live', onAir: 'onAir', warnings: ['batteryLow'] });
  await capture.stops();

  for (const status of capture.told) expect(Object.keys(status).join(' ')).toBe(STATUS_FIELDS);
  const { id, notes, parts } = await capture.recording();
  const frames = parts.flat();
  // The end is told in two steps: first a status that says how it ended and which recording it
  // left, then the idle one. Seconds are rounded down: 100 frames are 102,400 samples or 2.13
  // seconds, told as 2.
  expect(capture.told.slice(-2)).toEqual([
    {
      ...NOT_CAPTURING,
      link: 'connected',
      council: 'practice',
      meetingId: 12,
      meetingTitle: 'A practice meeting',
      forSeconds: expect.any(Number),
      ended: 'stopped',
      recording: id,
      recordedSeconds: Math.floor((frames.length * 1024) / 48_000),
    },
    NOT_CAPTURING,
  ]);
  expect(notes).toMatchObject({
    state: 'stopped',
    startedAtMs: servers.vorbels.council('practice').startedAtMs,
    parts: [{ file: 'part-1.aac', confirmed: true, sentToWowza: true }],
    evidence: {
      linkLossesWhileLive: 0,
      framesNotSentWhileLive: 0,
      framesRecorded: frames.length,
      framesNotRecorded: 0,
      partFailed: false,
      wentOnAir: true,
      wowzaAnsweredTheStop: true,
    },
  });
  expect(await howTheStreamsEnded(servers)).toEqual(['stopped']);
  expect(servers.streaming.faults).toEqual([]);
  const streamed =
    servers.streaming.published[0]?.frames.map(({ body }) => new Uint8Array(body)) ?? [];
  // The stream may hold frames from before the recording, so only its tail is compared. Both sides
  // are turned into plain arrays of bytes first.
  expect(streamed.slice(-frames.length)).toEqual(frames.map((frame) => new Uint8Array(frame)));

  expect(await capture.close()).toBe(0);
  // Read after the process has closed, so that its last lines are searched too.
  const said = JSON.stringify(capture.messages) + readFileSync(join(runFolder, 'capture.log'));
  for (const form of formsOfASecret(CREDENTIAL.password)) expect(said).not.toContain(form);
});

test('a credential that Wowza refuses ends the broadcast, and is told to nobody', async () => {
  const runFolder = temporaryFolder();
  // The server expects another password than the one the broadcast brings, which is what makes it
  // refuse.
  const servers = await startServers({ credential: { ...CREDENTIAL, password: 'another' } });
  const capture = await startCapture(runFolder);
  const { publishAddress } = servers.meeting;
  const { user, password } = CREDENTIAL;
  const broadcast = {
    ...servers.meeting,
    publishPassword: password,
    meetingTitle: 'No secret',
  };
  await capture.does({ call: 'prepare', broadcast });
  await capture.shows(NOT_CAPTURING);
  // The refusal is the last status but one, as the idle status follows it. No recording was begun.
  expect(capture.told.at(-2)).toMatchObject({ phase: 'idle', ended: 'refused', recording: null });
  // The password may come back in anything else that is logged, for as long as the process runs.
  const withTheSecret = publishAddress.replace('//', `//${user}:${encodeURIComponent(password)}@`);
  // Holds the password twice, once percent-encoded within an address and once bare, and both have
  // to be struck out.
  capture.post({ kind: 'note', text: `${withTheSecret} and ${password}` });
  // Messages arrive in the order they were sent, so an answer to this call means that the note was
  // received before it.
  await capture.ask({ call: 'status' });
  expect(capture.lines.at(-1)).toMatch(
    /says: .*officer:<struck-out>@localhost.* and <struck-out>$/,
  );
  const said = JSON.stringify(capture.messages) + readFileSync(join(runFolder, 'capture.log'));
  for (const form of formsOfASecret(password)) expect(said).not.toContain(form);
});
