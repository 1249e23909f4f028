import { setImmediate as settle } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import type { ControlRow } from '../../../../protocol/controlRow.ts';
import { createHandTimers } from '../../../../testing/handTimers.ts';
import type { Meeting } from '../../../vorbels/meetings/meetings.ts';
import { VorbelsError } from '../../../vorbels/client/vorbelsError.ts';
import type { EditingService } from '../../../recording/service/editingService.ts';
import type {
  EditRecord,
  RecordingVersion,
  VersionsRecord,
} from '../../../recording/service/records.ts';
import { holdsUnsavedChanges, waveformShown } from './editorState.ts';
import { createRecordingEditor, type RecordingEditor } from './recordingEditor.ts';

const MINUTE = 60_000;
const HOUR_SECONDS = 3600.123;

const MEETING: Meeting = {
  id: 7,
  title: 'Planning',
  venue: null,
  day: '2026-03-05',
  time: '18:30',
  published: false,
  hasRecording: true,
  pointsAtRecording: true,
  transcribes: false,
  source: 'hand',
};
const ORIGINAL: RecordingVersion = {
  assetId: 1,
  file: 'original.mp4',
  kept: null,
  pauses: 0,
  sentencePauses: [],
  split: false,
  secondMeeting: null,
  madeAtMs: null,
  madeBy: null,
  joined: false,
};
/** The second version lacks the first ten minutes. */
const SECOND: RecordingVersion = {
  ...ORIGINAL,
  assetId: 2,
  file: 'second.mp4',
  kept: [{ from: 10 * MINUTE, to: 60 * MINUTE, at: 0 }],
};
const EDIT: EditRecord = {
  id: 5,
  kind: 'trim',
  state: 'waiting',
  failure: null,
  toAssetId: null,
  secondEventId: null,
  pausesMs: null,
};

function versions(...made: RecordingVersion[]): VersionsRecord {
  return {
    available: true,
    original: { ...ORIGINAL, keyframes: { state: 'none', keyframesMs: null } },
    current: made.at(-1) ?? ORIGINAL,
    versions: made,
    busy: null,
    lastFailure: null,
  };
}

/**
 * After a seek, this player reports a position slightly before the one that was asked for, as
 * Chromium does.
 */
class Player {
  duration = HOUR_SECONDS;
  paused = true;
  videoWidth = 0;
  load = vi.fn();
  #seconds = 0;
  get currentTime(): number {
    return this.#seconds;
  }
  set currentTime(seconds: number) {
    this.#seconds = seconds - 0.000_001;
  }
  play = vi.fn(() => {
    this.paused = false;
    return Promise.resolve();
  });
  pause = vi.fn(() => void (this.paused = true));
}

async function open(
  read: VersionsRecord = versions(ORIGINAL),
  answers: Partial<EditingService> = {},
  { seconds = HOUR_SECONDS, peaksAreMissing = false } = {},
) {
  const timers = createHandTimers();
  const player = new Player();
  player.duration = seconds;
  const sentence = { unlock: vi.fn(), play: vi.fn(() => Promise.resolve()), stop: vi.fn() };
  const service = {
    readTheVersions: vi.fn(() => Promise.resolve(read)),
    findThePauses: vi.fn(() => Promise.resolve({ state: 'done', editId: null, pausesMs: [] })),
    trimTheRecording: vi.fn(() => Promise.resolve(EDIT)),
    keepThePieces: vi.fn(() => Promise.resolve(EDIT)),
    splitTheRecording: vi.fn(() => Promise.resolve(EDIT)),
    putAVersionBack: vi.fn(() => Promise.resolve()),
  };
  const vorbels = {
    readControlRow: vi.fn(() =>
      Promise.resolve<ControlRow>({
        action: 'offline',
        meetingId: null,
        lastMeetingId: null,
        public: true,
        startedAtMs: null,
      }),
    ),
    readAllMeetings: vi.fn(() => Promise.resolve([MEETING])),
    fetchPeaks: vi.fn(() => Promise.resolve({ waveform: null, missing: peaksAreMissing })),
  };
  const told = { checkSession: vi.fn(), recordingChanged: vi.fn() };
  const editor = createRecordingEditor({
    council: 'northwick',
    meeting: MEETING,
    service: { ...service, ...answers } as unknown as EditingService,
    vorbels,
    makeSentencePlayer: () => sentence,
    timers,
    now: () => Date.parse('2026-03-10T12:00Z'),
    ...told,
  });
  editor.player.attach(player);
  await settle();
  headRead(editor);
  /** The time passes in steps, as most waits begin only when the one before has ended. */
  async function pass(milliseconds: number, step = 500): Promise<void> {
    for (let passed = 0; passed < milliseconds; passed += step) {
      timers.pass(step);
      await settle();
    }
  }
  return { ...told, editor, pass, player, sentence, service, state: editor.state, vorbels };
}

function headRead(editor: RecordingEditor): void {
  editor.player.headRead(editor.state().played.recording?.assetId ?? 0);
}

test('opening the tab starts a search for pauses, but only while there is no version except the original', async () => {
  const { editor, service, state, vorbels } = await open();
  expect(service.findThePauses).not.toHaveBeenCalled();
  expect(vorbels.readControlRow).not.toHaveBeenCalled();
  editor.actions.showEditing();
  await settle();
  expect(state().pausesFound).toEqual([]);

  const other = await open(versions(ORIGINAL, SECOND));
  other.editor.actions.showEditing();
  await settle();
  expect(other.service.findThePauses).not.toHaveBeenCalled();
  expect(other.vorbels.readControlRow).toHaveBeenCalledOnce();
});

test('a save keeps the milliseconds of the end, and is followed through fourteen failures', async () => {
  let reads = 0;
  const readTheEdit = () => {
    reads += 1;
    return reads < 15
      ? Promise.reject(new VorbelsError(503, 'trouble'))
      : Promise.resolve({ ...EDIT, state: 'done' as const });
  };
  const { editor, pass, recordingChanged, service, state } = await open(undefined, { readTheEdit });
  expect(holdsUnsavedChanges(state())).toBe(false);
  editor.actions.typeTime('startsAt', '0:10:00');
  expect(holdsUnsavedChanges(state())).toBe(true);
  editor.actions.save();
  await settle();
  expect(service.trimTheRecording).toHaveBeenCalledWith(1, {
    from: 10 * MINUTE,
    to: 3_600_123,
  });
  expect([state().isMaking, holdsUnsavedChanges(state())]).toEqual([true, false]);

  service.readTheVersions.mockResolvedValue(versions(ORIGINAL, SECOND));
  await pass(15 * 2000);
  expect(state()).toMatchObject({
    isMaking: false,
    outcome: { text: 'The new version is in use.', failed: false },
    changes: { startsAt: { text: '0:00:00' }, endsAt: { text: '' } },
    played: { recording: { file: 'second.mp4' }, hasPicture: null },
  });
  expect(recordingChanged).toHaveBeenCalledOnce();
});

test('nothing is made of a recording whose meeting has gone on air since the page was opened', async () => {
  const { editor, service, state, vorbels } = await open(versions(ORIGINAL, SECOND));
  editor.actions.typeTime('splitAt', '0:30:00');
  editor.actions.checkTheSplitPoint();
  await settle();
  const row = await vorbels.readControlRow();
  vorbels.readControlRow.mockResolvedValue({ ...row, action: 'streaming', meetingId: MEETING.id });
  const { save, putBack, split } = editor.actions;
  for (const change of [save, () => putBack(ORIGINAL), split]) {
    editor.actions.forgetTheRefusal();
    change();
    await settle();
    expect(state().versionsRun.outcome?.text).toMatch(/^This meeting is on air\./);
  }
  const { keepThePieces, putAVersionBack, splitTheRecording, trimTheRecording } = service;
  for (const asked of [keepThePieces, putAVersionBack, splitTheRecording, trimTheRecording]) {
    expect(asked).not.toHaveBeenCalled();
  }
});

test('changes outlive the version that they were made in, whoever makes the next', async () => {
  const { editor, pass, service, state } = await open(undefined, {
    readTheEdit: () => Promise.resolve({ ...EDIT, state: 'done' }),
  });
  const cut = (from: string, to: string) => {
    editor.actions.typeTime('cutFrom', from);
    editor.actions.typeTime('cutTo', to);
  };
  editor.actions.typeTime('startsAt', '0:10:00');
  editor.actions.save();
  await settle();
  cut('0:20:00', '0:21:00');
  editor.actions.addTheCut();
  cut('0:30:00', '0:3');
  expect(holdsUnsavedChanges(state())).toBe(true);
  service.readTheVersions.mockResolvedValue(versions(ORIGINAL, SECOND));
  await pass(2000);
  expect(state().changes).toMatchObject({
    startsAt: { text: '0:00:00' },
    endsAt: { text: '' },
    cuts: [{ from: 10 * MINUTE, to: 11 * MINUTE }],
    cutFrom: { text: '0:20:00' },
    cutTo: { text: '0:3' },
  });

  headRead(editor);
  editor.actions.typeTime('endsAt', '0:40:00');
  const lost = new VorbelsError(null, 'Ondraval cannot be reached.');
  service.keepThePieces.mockRejectedValue(lost);
  service.readTheVersions.mockResolvedValue(versions(SECOND, ORIGINAL));
  editor.actions.save();
  await settle();
  expect(state().versionsRun.outcome?.text).toMatch(/^The piece in From and To is not added yet\./);
  expect(service.keepThePieces).not.toHaveBeenCalled();
  cut('', '');
  editor.actions.save();
  await settle();
  expect(state()).toMatchObject({
    versionsRun: { outcome: { text: lost.message } },
    changes: { endsAt: { text: '0:50:00' }, cuts: [{ from: 20 * MINUTE, to: 21 * MINUTE }] },
  });
  expect(holdsUnsavedChanges(state())).toBe(true);
});

test('a session lost while an edit is followed is checked once', async () => {
  const busy = { editId: 5, kind: 'trim', state: 'running' };
  const { checkSession, editor, pass, service, state } = await open(
    { ...versions(ORIGINAL), busy } as VersionsRecord,
    { readTheEdit: () => Promise.reject(new VorbelsError(401, 'Signed out')) },
  );
  await pass(2000);
  expect([checkSession.mock.calls.length, state().isMaking]).toEqual([1, true]);
  await pass(2000);
  expect(checkSession).toHaveBeenCalledOnce();
  expect(state().outcome?.text).toMatch(/^This page could not keep watching the new version\./);

  service.readTheVersions.mockResolvedValue(versions(ORIGINAL, SECOND));
  editor.actions.readTheVersionsAgain();
  await settle();
  expect(state().outcome).toBeNull();
});

test('a preview of the original plays the sentence once, in place of the pause', async () => {
  const pause = { from: 20 * MINUTE, to: 22 * MINUTE };
  const findThePauses = () =>
    Promise.resolve({ state: 'done' as const, editId: null, pausesMs: [pause] });
  const { editor, pass, player, sentence, state } = await open(undefined, { findThePauses });
  editor.actions.showEditing();
  await settle();
  editor.actions.tickThePause(pause);
  editor.actions.preview();
  expect(sentence.unlock).toHaveBeenCalled();
  await settle();
  expect([state().preview, player.paused]).toEqual([{ ofSplit: false }, false]);

  player.currentTime = 20 * 60 + 0.03;
  await pass(40, 40);
  expect([state().sentenceIsPlaying, player.paused]).toEqual([true, true]);
  await pass(460, 20);
  expect(sentence.play).not.toHaveBeenCalled();
  await pass(40, 20);
  expect(sentence.play).toHaveBeenCalledOnce();
  await pass(500, 20);
  expect([player.currentTime.toFixed(3), player.paused]).toEqual(['1320.000', false]);
  await pass(2000, 40);
  expect([sentence.play.mock.calls.length, state().sentenceNote]).toEqual([1, null]);

  player.currentTime = HOUR_SECONDS;
  await pass(40, 40);
  expect([state().preview, player.paused]).toEqual([null, true]);
});

test('a preview of a later version plays the original, and comes back', async () => {
  const { editor, pass, player, state } = await open(
    versions(ORIGINAL, SECOND),
    {},
    { seconds: 50 * 60 },
  );
  editor.actions.typeTime('startsAt', '0:05:00');
  editor.actions.preview();
  await settle();
  expect(state().played.recording?.file).toBe('original.mp4');
  expect(player.paused).toBe(true);
  headRead(editor);
  expect([player.currentTime.toFixed(3), player.paused]).toEqual(['900.000', false]);
  await pass(200, 40);
  editor.actions.stopThePreview();
  expect(state().played.recording?.file).toBe('second.mp4');
  headRead(editor);
  expect([player.currentTime.toFixed(3), player.paused]).toEqual(['300.000', true]);
});

test('the original comes back into use while a preview plays it', async () => {
  const { editor, player, service, state } = await open(versions(ORIGINAL, SECOND));
  editor.actions.preview();
  await settle();
  headRead(editor);
  const original = { ...versions(ORIGINAL, SECOND), current: ORIGINAL } as VersionsRecord;
  service.readTheVersions.mockResolvedValue(original);
  editor.actions.readTheVersionsAgain();
  await settle();
  expect([state().preview, player.paused]).toEqual([null, true]);
  expect(state()).toMatchObject({ played: { hasPicture: false }, versionLengthMs: 3_600_123 });
});

test('a sentence that cannot play is left out, and one that is stopped says nothing', async () => {
  const pause = { from: 20 * MINUTE, to: 22 * MINUTE };
  const spoken = {
    ...SECOND,
    kept: [
      { from: 0, to: pause.from, at: 0 },
      { from: pause.to, to: 60 * MINUTE, at: pause.from },
    ],
    sentencePauses: [pause],
  };
  const { editor, pass, player, sentence, state } = await open(
    versions(ORIGINAL, spoken),
    {},
    { seconds: 58 * 60 },
  );
  const reachThePause = async () => {
    editor.actions.preview();
    await settle();
    headRead(editor);
    player.currentTime = pause.from / 1000 + 0.01;
    await pass(40, 40);
  };
  sentence.play.mockRejectedValue(new Error('no such sound'));
  await reachThePause();
  await pass(500);
  expect(state().sentenceNote).toMatch(/^The spoken sentence could not be played here/);
  expect([player.currentTime.toFixed(3), player.paused]).toEqual(['1320.000', false]);

  editor.actions.stopThePreview();
  expect(state().sentenceNote).toBe(null);
  headRead(editor);
  await reachThePause();
  editor.actions.stopThePreview();
  await pass(2000);
  expect(state()).toMatchObject({ sentenceNote: null, sentenceIsPlaying: false, preview: null });
  expect(sentence.play).toHaveBeenCalledOnce();
});

test('with a picture, pieces begin where it can be cut, and what still plays is told', async () => {
  let asks = 0;
  const askForTheKeyFrames = () => {
    asks += 1;
    return Promise.resolve(
      asks === 1
        ? { state: 'running' as const, keyframesMs: null }
        : { state: 'done' as const, keyframesMs: [0, 10_000.4, 305_000] },
    );
  };
  const { editor, pass, player, service, state } = await open(undefined, {
    askForTheKeyFrames,
    readTheEdit: () => Promise.resolve({ ...EDIT, state: 'done' }),
  });
  player.videoWidth = 640;
  headRead(editor);
  editor.actions.typeTime('startsAt', '0:00:12');
  editor.actions.typeTime('cutFrom', '0:05:00');
  editor.actions.typeTime('cutTo', '0:05:10');
  editor.actions.addTheCut();
  editor.actions.save();
  await settle();
  expect(state().isFindingKeyFrames).toBe(true);
  await pass(2000);
  const pieces = [
    { from: 10_001, to: 300_000 },
    { from: 305_000, to: 3_600_123 },
  ];
  expect(service.keepThePieces).toHaveBeenCalledWith(1, pieces, []);
  expect(state().changes.marksNote).toBe('Moved to 0:00:10, where the picture can be cut.');
  await pass(2000);
  expect(state().outcome?.text).toBe(
    'The new version is in use. The picture cannot be cut everywhere, so some of what you cut out still plays, from 0:00:00, 0:04:49.',
  );
});

test('putting a version back from an outdated page is refused, and the versions are read again', async () => {
  const stale = 'The recording has changed since this page read it. Read it again.';
  const { editor, service, state } = await open(versions(ORIGINAL, SECOND));
  service.putAVersionBack.mockRejectedValueOnce(new VorbelsError(200, stale, { success: 0 }));
  editor.actions.putBack(ORIGINAL);
  await settle();
  expect(state().versionsRun.outcome).toMatchObject({ change: 'restore 1', text: stale });
  expect(service.readTheVersions).toHaveBeenCalledTimes(2);
  editor.actions.putBack(ORIGINAL);
  await settle();
  expect(state().successNote).toBe('The original is back in use.');
});

test('a change whose answer was lost counts as made when the versions show it', async () => {
  const { editor, recordingChanged, service, state } = await open(versions(ORIGINAL, SECOND));
  const lost = new VorbelsError(null, 'Ondraval cannot be reached.');
  service.trimTheRecording.mockRejectedValue(lost);
  editor.actions.save();
  await settle();
  expect(state().versionsRun.outcome?.text).toBe(lost.message);

  const busy = { editId: EDIT.id, kind: 'trim', state: 'running' };
  service.readTheVersions.mockResolvedValue({
    ...versions(ORIGINAL, SECOND),
    busy,
  } as VersionsRecord);
  editor.actions.save();
  await settle();
  expect(state()).toMatchObject({ isMaking: true, versionsRun: { outcome: null } });

  const other = await open(versions(ORIGINAL, SECOND));
  other.service.putAVersionBack.mockRejectedValue(lost);
  other.service.readTheVersions.mockResolvedValue(versions(SECOND, ORIGINAL));
  other.editor.actions.putBack(ORIGINAL);
  await settle();
  expect(other.state().successNote).toBe('The original is back in use.');
  expect([recordingChanged.mock.calls, other.recordingChanged.mock.calls]).toEqual([[], [[]]]);
});

test('a split asks first, and says where the second part went', async () => {
  const { editor, pass, service, state } = await open(undefined, {
    readTheEdit: () => Promise.resolve({ ...EDIT, state: 'done', secondEventId: 99 }),
  });
  editor.actions.typeTime('splitAt', '0:30:00');
  editor.actions.checkTheSplitPoint();
  await settle();
  expect(state().split.checked).toEqual({ atMs: 30 * MINUTE, endMs: 3_600_123 });
  editor.actions.split();
  await settle();
  expect(service.splitTheRecording).toHaveBeenCalledWith(1, {
    atMs: 30 * MINUTE,
    endMs: 3_600_123,
    to: { newMeeting: true },
  });
  await pass(2000);
  expect(state().outcome?.text).toBe(
    'The recording is split. This meeting keeps the first part. The second part is in a meeting of its own.',
  );
});

test('a waveform that never comes is asked for 90 times', async () => {
  const askForTheWaveform = vi.fn(() => Promise.resolve('waiting' as const));
  const { editor, pass, state } = await open(
    undefined,
    { askForTheWaveform },
    { peaksAreMissing: true },
  );
  await settle();
  expect(askForTheWaveform).toHaveBeenCalledOnce();
  await pass(100 * 10_000, 10_000);
  expect(askForTheWaveform).toHaveBeenCalledTimes(90);
  expect(waveformShown(state())).toBeNull();
  editor.end();
});

test('a closed editor asks for nothing more', async () => {
  const askForTheWaveform = vi.fn(() => Promise.resolve('waiting' as const));
  const { editor, pass } = await open(undefined, { askForTheWaveform }, { peaksAreMissing: true });
  editor.end();
  await pass(20_000, 10_000);
  expect(askForTheWaveform).toHaveBeenCalledOnce();
});
