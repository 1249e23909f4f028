/*
 * Runs the transcript editor against a practice service whose transcript the tests change
 * directly, as a colleague or a new broadcast would. The tests type, save or take out through the
 * editor, then compare three things: what the editor shows, what it says, and which request bodies
 * reached the service. Timers are moved by hand, so reading on happens just when a test passes the
 * time. Most steps are asynchronous, so a test waits for the outcome or for the loaded lines
 * before it looks at the rest.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import {
  COUNCIL,
  MEETING,
  startScreensTranscription,
} from '../../../testing/servers/screensTranscription.ts';
import type { Transcript } from '../../../practice/council/store.ts';
import { linesSaid } from '../../../practice/transcription/spokenLines.ts';
import { SESSION } from '../../../testing/servers/screensVorbels.ts';
import { vorbelsFor } from '../../vorbels/client/vorbelsSession.ts';
import * as transcripts from '../client/transcripts.ts';
import { areNamesChanged, isUnsaved, speakerInWords } from './editedTranscript.ts';
import { createTranscriptEditor } from './transcriptEditor.ts';

const BROADCAST_AGAIN =
  'This meeting was broadcast again after you opened this transcript, so your changes were not saved and have been cleared. The transcript now shows the new broadcast.';
const SERVICE_PATH = '/api/councils/:council/meetings/:meeting';

/**
 * Gives an editor whose first read has ended. The editor starts that read itself when it is
 * created, so a test that went on without waiting would type into nothing: typing is ignored until
 * a transcript is loaded.
 */
async function open(changed: Partial<Transcript> = {}) {
  const started = await startScreensTranscription(changed);
  const timers = createHandTimers();
  const editor = createTranscriptEditor({
    meetingId: MEETING,
    transcripts: vorbelsFor(SESSION, transcripts),
    sessionProblem: started.sessionProblem,
    timers,
  });
  onTestFinished(editor.end);
  // Throws while the transcript isn't loaded, which makes `vi.waitFor` try again, and narrows the
  // type for the callers.
  const loaded = () => {
    const { read } = editor.state();
    if (read.is !== 'loaded') throw new Error(`the transcript is ${read.is}`);
    return read;
  };
  const sent = (method: string) =>
    started.service.asked.filter((asked) => asked.method === method).map(({ body }) => body);
  await vi.waitFor(loaded);
  return {
    ...started,
    editor,
    timers,
    loaded,
    sent,
    // Gives an outcome that is already there at once. Two calls in one test work because the
    // editor clears the earlier outcome when the next change starts.
    said: () => vi.waitFor(() => editor.state().outcome ?? expect.fail('nothing is said')),
    /**
     * The meeting is stopped and begun again. Its lines have the same numbers, but other speakers
     * and words.
     */
    broadcastAgain() {
      // This is the very object the service answers from, so it is changed in place. The new
      // `startedAt` is what tells the editor that the broadcast is another one, as the line
      // numbers are the same.
      const { transcript } = started;
      transcript.startedAt = '2026-03-05T19:00:00.000Z';
      transcript.lines = linesSaid(0, 30).map((line) => ({ ...line, text: `Again: ${line.text}` }));
    },
  };
}

test('what is typed stays while new lines come in, and goes when the meeting is broadcast again', async () => {
  const { editor, loaded, timers, transcript, broadcastAgain, sent, said } = await open({
    endedAt: null,
  });
  editor.typeInALine(1, 'Helen ran the survey.');
  editor.typeAName(1, 'Helen Carrow');
  transcript.lines.push(...linesSaid(60, 72));
  // The meeting is on air, so a read is due after 15 seconds. It brings the line added above,
  // which makes six.
  timers.pass(15_000);
  await vi.waitFor(() => expect(loaded().transcript.lines).toHaveLength(6));
  expect([loaded().typedLines.get(1), isUnsaved(loaded())]).toEqual([
    'Helen ran the survey.',
    true,
  ]);

  broadcastAgain();
  timers.pass(15_000);
  expect(await said()).toEqual({ text: BROADCAST_AGAIN, isRefusal: true, change: null });
  expect([isUnsaved(loaded()), loaded().transcript.lines[1]?.text]).toEqual([
    false,
    expect.stringContaining('Again: '),
  ]);
  editor.saveTheLine(1, '0:00:12');
  expect(sent('PATCH')).toEqual([]);
});

test("the transcript made from the recording takes the old one's place, and what was typed is given back", async () => {
  const { editor, loaded, said, service, timers, transcript } = await open();
  editor.typeInALine(1, 'Helen ran the survey.');
  // `startedAt` stays the same here, so only the call of `transcribed` tells the editor that these
  // are other lines.
  transcript.lines = linesSaid(0, 24).map((line) => ({ ...line, text: `Anew: ${line.text}` }));
  const route = `GET ${SERVICE_PATH}/transcript` as const;
  service.script(route, { answer: { status: 500 } });
  editor.transcribed();
  // The meeting is over, so normally no further read would be planned. One is due here because the
  // transcript made from the recording hasn't been read yet, and a failed read must not end the
  // waiting.
  await vi.waitFor(() => expect(timers.due()).toHaveLength(1));
  expect(isUnsaved(loaded())).toBe(true);

  service.script(route, null);
  timers.pass(15_000);
  expect(await said()).toMatchObject({
    text: expect.stringMatching(/^The recording was transcribed .* “Helen ran the survey\.”$/),
    isRefusal: true,
  });
  expect([isUnsaved(loaded()), loaded().transcript.lines[1]?.text]).toEqual([
    false,
    expect.stringContaining('Anew: '),
  ]);

  // Now nothing is typed, so the old lines are taken away at once and the failed read has nothing
  // to fall back on. With typed text, the same failure above left the transcript loaded.
  service.script(route, { answer: { status: 500 } });
  editor.transcribed();
  await vi.waitFor(() => expect(editor.state().read.is).toBe('failed'));
});

test('a change of an earlier broadcast is refused, and the new one is shown', async () => {
  const { editor, loaded, broadcastAgain, said, sent, transcript } = await open();
  const run = transcript.startedAt;
  editor.typeInALine(1, 'Helen ran the survey.');
  editor.typeInALine(2, 'We had 41 answers.');
  broadcastAgain();
  editor.saveTheLine(1, '0:00:12');
  editor.takeOutTheLine(0, '0:00:00');
  expect(await said()).toMatchObject({ text: BROADCAST_AGAIN, isRefusal: true });
  // The request carries the `startedAt` of the transcript that was opened, by which the service
  // refuses it. The read before it finds another broadcast and doesn't compare its lines, so the
  // refusal comes from the service and not as a colleague's correction.
  expect(sent('PATCH')).toEqual([{ text: 'Helen ran the survey.', run }]);
  expect(sent('PUT')).toEqual([]);
  await vi.waitFor(() => expect(loaded().transcript.startedAt).toBe(transcript.startedAt));
  expect([isUnsaved(loaded()), transcript.lines.some(({ corrected }) => corrected)]).toEqual([
    false,
    false,
  ]);
});

test('a line is saved, and shown as it was saved even if it can not be read again', async () => {
  const { editor, loaded, said, service, problems } = await open();
  editor.typeInALine(1, 'Helen ran the survey.');
  service.script(`PATCH ${SERVICE_PATH}/segments/:seq`, {
    answer() {
      // Reads fail only from here on, because the save itself first reads the line to compare it.
      // The answer leaves the service's transcript as it was, so the text expected below can only
      // come from the editor showing its own change.
      service.script(`GET ${SERVICE_PATH}/transcript`, { answer: { status: 500 } });
      return { body: {} };
    },
  });
  editor.saveTheLine(1, '0:00:12');
  expect(await said()).toEqual({
    text: 'Saved the line at 0:00:12.',
    isRefusal: false,
    change: { what: 'save', seq: 1 },
  });
  await vi.waitFor(() => expect(problems).toHaveLength(1));
  expect(loaded()).toMatchObject({
    transcript: { lines: { 1: { text: 'Helen ran the survey.', corrected: true } } },
    typedLines: new Map(),
  });
  expect(editor.state()).toMatchObject({ done: 1, working: null });
});

test.each([
  ['saveTheLine', 'PATCH', ' What is not saved is still here.'],
  ['takeOutTheLine', 'PUT', ' The line has not been taken out.'],
] as const)('%s that fails loses nothing', async (change, method, ending) => {
  const { editor, loaded, said, service, problems } = await open();
  editor.typeInALine(1, 'Helen ran the survey.');
  const path = `${SERVICE_PATH}/segments/:seq${method === 'PUT' ? '/redact' : ''}` as const;
  service.script(`${method} ${path}`, { answer: { status: 503 } });
  editor[change](1, '0:00:12');
  expect((await said()).text).toBe(
    `Ondraval cannot check your sign-in just now. Try again in a moment.${ending}`,
  );
  // The failure is reported once and the typed text stays, also after the read that follows each
  // change. `done` stays 0, as it counts only changes that were made.
  expect(loaded().typedLines.get(1)).toBe('Helen ran the survey.');
  expect([loaded().transcript.lines.length, problems.length, editor.state().done]).toEqual([
    5, 1, 0,
  ]);
});

test('what was typed in a line that a colleague has taken out is given back', async () => {
  const { editor, loaded, said, transcript } = await open();
  editor.typeInALine(1, 'Helen ran the survey.');
  editor.typeInALine(2, 'We had 41 answers.');
  transcript.lines = transcript.lines.filter(({ seq }) => seq !== 1);
  editor.saveTheLine(1, '0:00:12');
  await vi.waitFor(() => expect(loaded().transcript.lines).toHaveLength(4));
  expect(await said()).toMatchObject({
    text: expect.stringMatching(/ You had typed: “Helen ran the survey\.”$/),
    change: { seq: 1 },
  });
  expect([...loaded().typedLines.keys()]).toEqual([2]);
});

const CHANGED_TOO = 'Someone else has changed this too, so nothing is saved yet.';
const STILL_HERE = 'What is not saved is still here: save again to use it instead.';

test("a colleague's correction of a line is shown before the line is saved or taken out", async () => {
  const { editor, loaded, said, sent, service, transcript } = await open();
  const [, line] = transcript.lines;
  if (!line) throw new Error('no line');
  editor.typeInALine(1, 'Helen ran the survey.');
  line.text = 'Somebody ran the survey.';
  editor.takeOutTheLine(1, '0:00:12');
  expect((await said()).text).toBe(
    'Someone else has changed this line. It is now “Somebody ran the survey.” The line has not been taken out.',
  );
  // Being told on taking out doesn't count as having seen the newer text for a save. This first
  // save is therefore refused too, but it notes the colleague's text as seen, and the same save
  // goes through the next time.
  editor.saveTheLine(1, '0:00:12');
  expect((await said()).text).toBe(
    `${CHANGED_TOO} The line is now “Somebody ran the survey.” ${STILL_HERE}`,
  );
  expect([sent('PUT'), sent('PATCH'), loaded().typedLines.size]).toEqual([[], [], 1]);
  // The answer breaks off after the service has made the change. The editor finds the new text
  // there, so it says the line is saved and doesn't send it a second time.
  service.script(`PATCH ${SERVICE_PATH}/segments/:seq`, { delivery: { cutAfterBodyBytes: 1 } });
  editor.saveTheLine(1, '0:00:12');
  expect(await said()).toMatchObject({ text: 'Saved the line at 0:00:12.' });
  expect([line.text, sent('PATCH').length]).toEqual(['Helen ran the survey.', 1]);
});

test('people who go on typing over the newest text can save, whoever wrote that text', async () => {
  const { editor, loaded, said, transcript } = await open();
  const [, line] = transcript.lines;
  if (!line) throw new Error('no line');
  editor.typeInALine(1, 'Helen ran it.');
  line.text = 'Helen ran it.';
  editor.readAgain();
  await vi.waitFor(() => expect(loaded().transcript.lines[1]?.text).toBe('Helen ran it.'));
  // What was typed equals what is now shown, so typing on makes the colleague's text the one that
  // is typed over. Without that, the save would still compare with the first text and report a
  // change by someone else.
  editor.typeInALine(1, 'Helen ran it. Twice.');
  editor.saveTheLine(1, '0:00:12');
  expect((await said()).text).toBe('Saved the line at 0:00:12.');
});

test("speakers' names that two people give at once are all kept", async () => {
  const { editor, loaded, said, sent, transcript } = await open();
  editor.typeAName(1, 'Helen Carrow');
  transcript.speakerNames = { 0: 'Amara Osei-Bonsu', 2: 'Owen Marsh' };
  editor.saveTheNames();
  // Only the typed speaker, 1, is checked for a clash. The names that a colleague gave speakers 0
  // and 2 meanwhile are merged in, not overwritten.
  expect((await said()).text).toBe("Saved the speakers' names.");
  const all = { 0: 'Amara Osei-Bonsu', 1: 'Helen Carrow', 2: 'Owen Marsh' };
  expect(transcript.speakerNames).toEqual(all);
  await vi.waitFor(() => expect(Object.fromEntries(loaded().transcript.speakerNames)).toEqual(all));

  editor.typeAName(2, 'Owen Marshall');
  transcript.speakerNames = { ...all, 2: 'Rhys Marsh' };
  editor.saveTheNames();
  // Speakers count from 0 but are shown from 1, so key 2 is Speaker 3. The one PUT is from the
  // first save: the clash is found before anything is sent.
  expect((await said()).text).toBe(`${CHANGED_TOO} Speaker 3 is now “Rhys Marsh”. ${STILL_HERE}`);
  expect(sent('PUT')).toHaveLength(1);
  editor.saveTheNames();
  await said();
  expect(transcript.speakerNames).toEqual({ ...all, 2: 'Owen Marshall' });
});

test("a councillor's name is sent with their id, and a cleared name is not sent", async () => {
  const { editor, loaded, said, sent, store, transcript } = await open();
  store.councils.get(COUNCIL)?.roster.push({
    id: 'r5',
    name: 'Helen Carrow',
    role: null,
    party: 'Green',
    ward: null,
    photo: null,
    source: 'moderngov',
  });
  editor.readAgain();
  await vi.waitFor(() => expect(loaded().roster).toHaveLength(1));
  expect(areNamesChanged(loaded())).toBe(false);
  editor.typeAName(0, '');
  // The space at the end is dropped before the name is looked up on the roster, so this one gets
  // the id `r5`. The name in small letters below doesn't get it and goes as free text.
  editor.typeAName(1, 'Helen Carrow ');
  editor.typeAName(2, 'helen carrow');
  editor.saveTheNames();
  expect((await said()).text).toBe("Saved the speakers' names.");
  expect(sent('PUT')).toEqual([
    {
      run: transcript.startedAt,
      speakerMap: [
        { speaker: 1, name: 'Helen Carrow', source: 'roster', rosterId: 'r5' },
        { speaker: 2, name: 'helen carrow', source: 'free-text' },
      ],
    },
  ]);
  expect(areNamesChanged(loaded())).toBe(false);
  expect(speakerInWords(0, '')).toBe('Speaker 1, not named');
});
