/*
 * Runs the orders and reads of a council's broadcast against a practice vorbels that start() sets
 * up afresh for each test. The first test lets that server carry its own state from one order to
 * the next, so the order of its calls matters. Most of the others script the answer of one route,
 * then check what the caller makes of it: a plain result, a sentence for the officer, or an error.
 */
import { expect, test } from 'vitest';
import { MEETING_DUE_NOW } from '../../../practice/council/example.ts';
import type { Route } from '../../../practice/http/scriptedServer.ts';
import {
  SESSION,
  signedInWith,
  startScreensVorbels,
} from '../../../testing/servers/screensVorbels.ts';
import {
  TEAMS_SOUND_NOT_TAKEN_TEXT,
  pauseMeeting,
  prepareMeeting,
  resumeMeeting,
  startMeeting,
  stopMeeting,
} from './broadcastOrders.ts';
import {
  readAfterStop,
  readControlRow,
  readStreamHealth,
  readTeamsStreaming,
  readWhereToPublish,
} from './broadcastReads.ts';
import { isKnownCouncil, readCouncilFeatures, readCouncilLinks } from '../councilFacts.ts';
import { isLiveFor, preparedMeetingId } from '../../../protocol/controlRow.ts';
import { NOT_UNDERSTOOD_TEXT } from '../client/refusals.ts';
import { checkTestBroadcast } from './testBroadcastCheck.ts';
import { isSessionLost } from '../client/vorbelsError.ts';

/**
 * Must be the council that SESSION is signed in for, since the scripted paths and the expected
 * `account` are built from it.
 */
const COUNCIL = 'ferncombe';
/**
 * The two arguments that the meeting orders share. `as const` keeps them a tuple, so they can be
 * spread into a call.
 */
const about = [SESSION, MEETING_DUE_NOW] as const;

async function start() {
  const vorbels = await startScreensVorbels();
  // The status is 200 unless given, because vorbels also refuses with a 200 and `success: 0`.
  const answer = (route: Route, body: unknown, status = 200) =>
    vorbels.script(route, { answer: { status, body } });
  return { vorbels, answer };
}

test('takes a meeting through its broadcast', async () => {
  await start();
  await prepareMeeting(...about);
  expect(preparedMeetingId(await readControlRow(SESSION))).toBe(MEETING_DUE_NOW);
  expect(await startMeeting(...about, { video: false })).toEqual({ reachesListeners: true });
  expect(isLiveFor(await readControlRow(SESSION), MEETING_DUE_NOW)).toBe(true);
  expect(await readStreamHealth(SESSION)).toMatchObject({ state: 'live', pushConnected: true });
  expect(await pauseMeeting(...about)).toEqual({ said: 'paused', relay: 'none' });
  expect(await resumeMeeting(...about)).toMatchObject({ said: 'resumed', reachesListeners: true });
  // A second resume is no error: the meeting runs already, and the result says so.
  expect(await resumeMeeting(...about)).toMatchObject({ said: 'alreadyRunning' });
  await stopMeeting(...about);
  expect(await readAfterStop(SESSION)).toMatchObject({ stoppedAt: expect.any(String) });
  // Once stopped, the pause is refused, and pauseMeeting turns that one refusal into a result. The
  // relay is null because there is no accepted answer to read it from.
  expect(await pauseMeeting(...about)).toEqual({ said: 'notRunning', relay: null });
  // The catch makes the rejection a value that isSessionLost can judge. A lost session must not
  // come out as "notRunning".
  expect(isSessionLost(await pauseMeeting(signedInWith('old'), 1).catch((error) => error))).toBe(
    true,
  );
});

// Without options no `video` is sent at all, which differs from sending 0. With Teams, `video` is
// sent even when the caller leaves it out, and is then 1.
test.each([
  [{}, {}],
  [{ video: false }, { video: 0 }],
  [{ video: true }, { video: 1 }],
  [{ teams: true }, { teams: 1, video: 1 }],
  [
    { teams: true, video: false },
    { teams: 1, video: 0 },
  ],
])('starts with %j by sending %j', async (options, sent) => {
  const { vorbels, answer } = await start();
  answer('POST /ctrl/start', { success: 1 });
  await startMeeting(...about, options);
  const meeting = { account: COUNCIL, eventid: MEETING_DUE_NOW };
  // startMeeting never sets `account` itself, so this also checks that postToVorbels adds the
  // council to the body.
  expect(vorbels.asked.at(-1)?.body).toEqual({ ...meeting, ...sent });
});

test.each([
  [{ public: 0, pushPublish: false }, true],
  [{ public: 1, pushPublish: false }, false],
  [{ pushPublish: false }, false],
  [{ public: 1 }, true],
])('a start answered with %j reaches listeners: %j', async (said, reachesListeners) => {
  const { answer } = await start();
  answer('POST /ctrl/start', { success: 1, ...said });
  expect(await startMeeting(...about)).toEqual({ reachesListeners });
});

test('says what vorbels means by its refusals and odd answers', async () => {
  const { answer } = await start();
  answer('POST /ctrl/start', { success: 0, message: 'Teams Relay Not Started' });
  await expect(startMeeting(...about, { teams: true })).rejects.toThrow(TEAMS_SOUND_NOT_TAKEN_TEXT);
  // Success alone is not enough: a pause answered with the words of a resume is not understood.
  answer('POST /ctrl/pause', { success: 1, message: 'Broadcast Resumed' });
  await expect(pauseMeeting(...about)).rejects.toThrow(NOT_UNDERSTOOD_TEXT);
  answer('POST /ctrl/pause', { success: 1, message: 'Broadcast Paused', teamsRelay: 'paused' });
  expect(await pauseMeeting(...about)).toEqual({ said: 'paused', relay: 'done' });
  answer('POST /ctrl/start', { success: 1, message: 'Constructor' });
  await expect(resumeMeeting(...about)).rejects.toThrow(NOT_UNDERSTOOD_TEXT);
  answer(`GET /info/ctrl/${COUNCIL}`, { success: 1, ctrl: { eventid: 4 } });
  await expect(readControlRow(SESSION)).rejects.toThrow('did not say what this council is doing');
});

test('reads where the sound goes, and refuses a place that Teams could not be told', async () => {
  const { vorbels, answer } = await start();
  vorbels.council(COUNCIL).publish = { url: 'rtmps://a/b', user: '', pass: 'c' };
  const place = { address: 'rtmps://a/b', user: '', password: 'c' };
  expect(await readWhereToPublish(SESSION)).toEqual(place);
  await expect(readTeamsStreaming(SESSION)).rejects.toThrow('has not set up streaming');
  // Gives 32 lowercase hexadecimal characters, a key that passes. So the first case below fails
  // for its protocol alone, and the second for its capitals alone.
  const key = '0123456789abcdef'.repeat(2);
  for (const teams of [
    { url: 'rtmp://a/b', key },
    { url: 'rtmps://a/b', key: key.toUpperCase() },
  ]) {
    answer(`GET /app/teams/${COUNCIL}`, { success: 1, teams });
    await expect(readTeamsStreaming(SESSION)).rejects.toThrow('did not say where Teams');
  }
});

test("takes a test's check only with its three steps in order", async () => {
  const { answer } = await start();
  const steps = ['received', 'carried', 'served'].map((step) => ({ step, outcome: 'passed' }));
  // A check that failed is still a whole answer, so it is returned and not thrown.
  expect(await checkTestBroadcast(SESSION)).toMatchObject({ result: 'failed' });
  // Reversed, only the middle step stands in its place, 1 of 3. Without the first, none of the 2
  // does. The extra entry makes 4 where 3 are needed, and null counts as no steps. The result is
  // valid each time, so the steps alone cause the refusal.
  for (const told of [steps.toReversed(), steps.slice(1), [...steps, {}], null]) {
    answer('POST /app/testbroadcast/:council', { success: 1, result: 'passed', steps: told });
    await expect(checkTestBroadcast(SESSION)).rejects.toMatchObject({ status: null });
  }
});

test('knows the council, its links and what it uses', async () => {
  const { answer } = await start();
  expect(await isKnownCouncil(COUNCIL)).toBe(true);
  expect(await isKnownCouncil('nowhere')).toBe(false);
  expect(await readCouncilFeatures(SESSION)).toEqual({
    committeeSystem: 'ModernGov',
    transcriptionOffered: true,
  });
  // The link arrives as HTML, so its address has to be taken out, `&amp;` decoded and http raised
  // to https. The `javascript:` address must not come out as a link. "constructor" is a name that
  // plain objects inherit, so a careless table lookup could find something under it.
  answer('GET /info/account/:council', {
    success: 1,
    account: {
      link: '<p>See <a class="x" href="http://www.ferncombe.gov.uk/?a=1&amp;b=2">us</a></p>',
      provider_url: 'javascript:alert(1)',
      provider: 'constructor',
    },
  });
  expect(await readCouncilLinks(SESSION)).toEqual({
    website: 'https://www.ferncombe.gov.uk/?a=1&b=2',
    meetings: null,
    publicPage: null,
  });
  // A server failure leaves the question open, so the answer is null and not false.
  answer('GET /info/account/:council', {}, 500);
  expect(await isKnownCouncil(COUNCIL)).toBeNull();
});
