import { expect, onTestFinished, test, vi } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import {
  MEETING,
  startScreensTranscription,
} from '../../../testing/servers/screensTranscription.ts';
import { SESSION } from '../../../testing/servers/screensVorbels.ts';
import { vorbelsFor } from '../../vorbels/client/vorbelsSession.ts';
import * as transcripts from '../client/transcripts.ts';
import { createSummaryEditor, isSummaryUnsaved } from './summaryEditor.ts';

const ROUTE = 'PUT /api/councils/:council/meetings/:meeting/summary';

async function open(held: boolean) {
  const summary = { text: 'They chose a drawing.', version: 0, held };
  const started = await startScreensTranscription({ summary });
  const timers = createHandTimers();
  const editor = createSummaryEditor({
    meetingId: MEETING,
    transcripts: vorbelsFor(SESSION, transcripts),
    sessionProblem: started.sessionProblem,
    timers,
    isLive: false,
  });
  onTestFinished(editor.end);
  const isRead = () => expect(editor.state().read.is).toBe('loaded');
  await vi.waitFor(isRead);
  const sent = () => started.service.asked.filter(({ method }) => method === 'PUT');
  const said = async () => {
    await vi.waitFor(() => expect(editor.state()).toMatchObject({ working: null }));
    return editor.state().outcome?.text;
  };
  return { ...started, editor, timers, sent, said };
}

test.each([
  [false, 'Saved the summary.'],
  [true, 'Saved the summary. The public can read it again.'],
])('a summary that is held back (%s) is saved', async (held, sentence) => {
  const { editor, said, transcript } = await open(held);
  editor.type('They chose the second drawing.');
  expect(isSummaryUnsaved(editor.state())).toBe(true);
  editor.save();
  expect(await said()).toBe(sentence);
  expect(isSummaryUnsaved(editor.state())).toBe(false);
  expect(transcript.summary).toMatchObject({ text: 'They chose the second drawing.', held: false });
});

test('a summary is published as it is, and an empty one is not sent', async () => {
  const { editor, said, sent, transcript } = await open(true);
  editor.type('  ');
  editor.save();
  expect(await said()).toBe(
    'The summary cannot be empty. Put back some words, or leave it as it was.',
  );
  expect([sent(), editor.state().typed]).toEqual([[], '  ']);
  editor.publish();
  expect(await said()).toBe('Published the summary. The public can read it again.');
  expect(transcript.summary).toMatchObject({ text: 'They chose a drawing.', held: false });
});

const PUT_RIGHT = 'They chose one.';
const notSavedYet = (now: string) =>
  `Someone else has changed this too, so nothing is saved yet. ${now} What is not saved is still here: save again to use it instead.`;

test.each([
  [
    'save',
    { text: PUT_RIGHT, held: false },
    notSavedYet(`The summary is now “${PUT_RIGHT}”`),
    'Mine.',
  ],
  [
    'save',
    { held: true },
    notSavedYet('It is held back from the public, as a line was taken out.'),
    'Mine.',
  ],
  [
    'publish',
    { text: PUT_RIGHT, held: true },
    'Someone else has changed the summary: read it as it is now. The summary has not been published.',
    PUT_RIGHT,
  ],
  [
    'publish',
    { text: PUT_RIGHT, held: false },
    'Someone else has changed the summary. The public can read it again.',
    PUT_RIGHT,
  ],
] as const)('a press to %s over a summary that is %o now', async (press, now, sentence, then) => {
  const { editor, said, sent, transcript } = await open(press === 'publish');
  if (press === 'save') editor.type('Mine.');
  Object.assign(transcript.summary ?? {}, now);
  editor[press]();
  expect(await said()).toBe(sentence);
  expect([sent(), editor.state().read]).toMatchObject([[], { summary: now }]);

  // The person has now seen the new summary, so a second press goes through.
  editor[press]();
  await said();
  expect(transcript.summary).toMatchObject({ text: then, held: false });
});

test('a save whose answer was lost is reported as done, and not sent again', async () => {
  const { editor, said, sent, service } = await open(true);
  service.script(ROUTE, { delivery: { cutAfterBodyBytes: 1 } });
  editor.type('They chose the second drawing.');
  editor.save();
  expect(await said()).toBe('Saved the summary. The public can read it again.');
  editor.save();
  expect(sent()).toHaveLength(1);
});

test('people who go on typing over the newest text can save, whoever wrote that text', async () => {
  const { editor, said, transcript } = await open(false);
  editor.type('They chose one.');
  Object.assign(transcript.summary ?? {}, { text: 'They chose one.' });
  editor.readAgain();
  await vi.waitFor(() => expect(isSummaryUnsaved(editor.state())).toBe(false));
  editor.type('They chose one. It is blue.');
  editor.save();
  expect(await said()).toBe('Saved the summary.');
});

test('what is typed outlives a read that finds no summary', async () => {
  const { editor, transcript } = await open(false);
  const { summary } = transcript;
  editor.type('They chose one.');
  for (const found of [null, summary]) {
    transcript.summary = found;
    editor.readAgain();
    await vi.waitFor(() =>
      expect(editor.state().read).toEqual({ is: 'loaded', summary: found && expect.anything() }),
    );
  }
  expect([editor.state().typed, isSummaryUnsaved(editor.state())]).toEqual([
    'They chose one.',
    true,
  ]);
});

test('what is typed is given back when the summary has gone before it is saved', async () => {
  const { editor, said, sent, transcript } = await open(false);
  editor.type('They chose one.');
  transcript.summary = null;
  editor.save();
  expect(await said()).toBe(
    'This meeting has no summary any more, so yours was not saved. It said “They chose one.”',
  );
  expect(sent()).toEqual([]);

  // What was typed is offered again with the next summary, but doesn't replace it unread.
  transcript.summary = { text: 'They chose two.', version: 0, held: false };
  editor.readAgain();
  await vi.waitFor(() => expect(isSummaryUnsaved(editor.state())).toBe(true));
  editor.save();
  expect(await said()).toContain('The summary is now “They chose two.”');
  expect(sent()).toEqual([]);
});

test('what could not be saved is still there', async () => {
  const { editor, said, service } = await open(false);
  service.script(ROUTE, { answer: { status: 500 } });
  editor.type('They chose the second drawing.');
  editor.save();
  expect(await said()).toBe(
    'Ondraval is having trouble just now. Try again in a moment. What is not saved is still here.',
  );
  expect(isSummaryUnsaved(editor.state())).toBe(true);
});

test('the summary is read again and again while the meeting is on air, and once more when it ends', async () => {
  const { editor, service, timers, transcript } = await open(false);
  const reads = () => service.asked.length;
  const readOnce = async (act: () => void) => {
    const before = reads();
    act();
    await vi.waitFor(() => expect(reads()).toBe(before + 1));
    await vi.waitFor(() =>
      expect(editor.state().read).toMatchObject({ summary: transcript.summary && {} }),
    );
  };
  transcript.summary = null;
  await readOnce(() => editor.setLive(true));
  await readOnce(() => timers.pass(15_000));
  transcript.summary = { text: 'Written at the end.', version: 0, held: false };
  await readOnce(() => editor.setLive(false));
  const before = reads();
  timers.pass(60_000);
  expect(reads()).toBe(before);
});
