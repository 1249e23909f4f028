import { setTimeout } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import {
  MEETING,
  startScreensTranscription,
} from '../../../testing/servers/screensTranscription.ts';
import type { Transcript } from '../../../practice/council/store.ts';
import { SESSION } from '../../../testing/servers/screensVorbels.ts';
import { vorbelsFor } from '../../vorbels/client/vorbelsSession.ts';
import * as transcripts from '../client/transcripts.ts';
import { createTranscriptCard } from './transcriptCard.ts';

async function open(changed: Partial<Transcript> = {}, meetingId = MEETING) {
  const started = await startScreensTranscription(changed);
  const card = createTranscriptCard({
    meetingId,
    transcripts: vorbelsFor(SESSION, transcripts),
    sessionProblem: started.sessionProblem,
  });
  onTestFinished(card.end);
  await vi.waitFor(() => expect(card.state().read.is).not.toBe('reading'));
  return { ...started, card };
}

test('says whether there is a transcript', async () => {
  expect((await open({ lines: [] })).card.state().read).toEqual({ is: 'none' });
  expect((await open({}, MEETING + 1)).card.state().read).toEqual({ is: 'none' });
  const { card } = await open({ lines: [], endedAt: null });
  expect(card.state().read).toEqual({ is: 'read', corrections: 0, publicView: true });
});

test('what was read stays where it cannot be read again', async () => {
  const { card, service, problems } = await open();
  const { read } = card.state();
  const route = 'GET /api/councils/:council/meetings/:meeting/visibility';
  service.script(route, { answer: { status: 503, body: {} } });
  card.readAgain();
  await vi.waitFor(() => expect(problems).toHaveLength(1));
  expect(card.state().read).toEqual(read);
});

test('the public view is what the service last said', async () => {
  const { card, service, transcript } = await open();
  card.setPublicView(false);
  expect(card.state().isChanging).toBe(true);
  await vi.waitFor(() => expect(card.state().isChanging).toBe(false));
  expect([card.state().read, transcript.visible]).toMatchObject([{ publicView: false }, false]);
  const route = 'PUT /api/councils/:council/meetings/:meeting/visibility';
  service.script(route, { delivery: { cutAfterBodyBytes: 1 } });
  card.setPublicView(true);
  await vi.waitFor(() => expect(card.state().isChanging).toBe(false));
  expect(card.state()).toMatchObject({ read: { publicView: true }, switchProblem: null });
  service.script(route, { answer: { body: { visible: 'yes' } } });
  card.setPublicView(false);
  await vi.waitFor(() => expect(card.state().isChanging).toBe(false));
  expect(card.state()).toMatchObject({
    read: { publicView: true },
    switchProblem: 'Something unexpected happened. Try again.',
  });
});

test('a read that the switch has overtaken does not turn it back', async () => {
  const { card, service, transcript } = await open();
  const asBefore = Promise.withResolvers<{ body: { visible: boolean } }>();
  const answers = [asBefore.promise];
  service.script('GET /api/councils/:council/meetings/:meeting/visibility', {
    answer: () => answers.shift() ?? { body: { visible: transcript.visible } },
  });
  card.setPublicView(false);
  // A line was saved meanwhile.
  card.readAgain();
  await vi.waitFor(() => expect([answers, card.state().isChanging]).toEqual([[], false]));
  asBefore.resolve({ body: { visible: true } });
  await setTimeout(50);
  expect(card.state().read).toMatchObject({ publicView: false });
});
