/**
 * The recording editor: makes new versions of a meeting's recording, plays them before they are
 * saved, puts earlier ones back, and splits a recording between two meetings.
 *
 * The officer's changes (changesMade.ts) wait here until they are saved. vorbels then makes the new
 * version, which can take long. The editor follows that (versions.ts), reads the versions again at
 * the end, and carries changes made meanwhile over to the version that is then in use. The page is
 * shown one record, which is replaced with each change. The watches below say what happens by
 * itself when that record changes.
 */
import { createWatches, whileSo, type Watch } from '../../../kit/state/watches.ts';
import { createStore, type Readable } from '../../../kit/state/store.ts';
import { createChangeRunner } from '../../../kit/state/changeRunner.ts';
import { failureText } from '../../changes/failureText.ts';
import { markAt, markTyped, type Mark } from '../../../recording/editingTimes.ts';
import { toVersionTime, type Stretch } from '../../../recording/keptPieces.ts';
import { loadTheWaveform, lookForPauses } from '../../../recording/service/jobs.ts';
import type { ArchivedRecording, RecordingVersion } from '../../../recording/service/records.ts';
import {
  addTheCut,
  isTicked,
  NO_CHANGES,
  removeTheCut,
  setTime,
  tickThePause,
  untickThePause,
  type ChangesMade,
  type TimeField,
} from './changesMade.ts';
import { isTheMeetingOnAir, newMemory, type Editor, type RecordingEditorParts } from './editor.ts';
import {
  recordingIn,
  versionChanged,
  whatIsAllowed,
  type OpenDialog,
  type RecordingEditorState,
} from './editorState.ts';
import { createLifetime, type Lifetime } from './lifetime.ts';
import {
  checkTheSplitPoint,
  previewTheChanges,
  previewTheSplit,
  readTheMeetingsOffered,
  saveTheNewVersion,
  setTheSplit,
  splitTheMeeting,
} from './making.ts';
import { createPlaying, type MediaPlayer } from './playing.ts';
import { stopThePreview } from './previewing.ts';
import { createSpokenSentence } from './spokenSentence.ts';
import { NO_SPLIT } from './splitting.ts';
import { putTheVersionBack, readTheVersionsAgain, takeTheHead } from './versions.ts';

export type RecordingEditor = Readable<RecordingEditorState> & {
  /** The page's player, and what the page reports about it. */
  player: {
    attach(player: MediaPlayer | null): void;
    headRead(assetId: number): void;
    failed(): void;
    ended(): void;
    tryAgain(): void;
  };
  actions: RecordingEditorActions;
  versionInUse: VersionInUse;
  end(): void;
};

/** By its asset id; null while none is known. For a time that is typed outside the editor. */
export type VersionInUse = {
  /** The one that the page plays. */
  shown(): number | null;
  /** Asks vorbels first, and has the page play what it says. */
  readAgain(): Promise<number | null>;
};

export type RecordingEditorActions = {
  /** Called when the "Edit the recording" tab was opened. */
  showEditing(): void;
  readTheVersionsAgain(): void;
  /** Plays from a second of the version in use, and ends a preview. */
  playFrom(seconds: number): void;
  playFromOriginal(seconds: number): void;
  /** Moves the player, which stays playing or paused as it was. */
  goTo(seconds: number): void;

  typeTime(field: TimeField | 'splitAt', text: string): void;
  setToNow(field: TimeField | 'splitAt'): void;
  addTheCut(): void;
  removeTheCut(cut: Stretch): void;
  tickThePause(pause: Stretch): void;
  lookForPauses(): void;

  preview(): void;
  stopThePreview(): void;
  save(): void;

  open(dialog: OpenDialog | null): void;
  putBack(version: RecordingVersion): void;
  readTheMeetingsOffered(): void;
  chooseTheSecondMeeting(id: number | null): void;
  checkTheSplitPoint(): void;
  previewTheSplit(): void;
  split(): void;
  keepItWhole(): void;
  forgetTheRefusal(): void;
};

export function createRecordingEditor(parts: RecordingEditorParts): RecordingEditor {
  const lifetime = createLifetime(parts.timers);
  const runnerParts = {
    inWords: (failure: unknown) => failureText(failure, parts.checkSession),
  };
  const versionsRunner = createChangeRunner(runnerParts);
  const pausesRunner = createChangeRunner(runnerParts);
  const playing = createPlaying(() => set({ played: playing.state() }));
  const store = createStore<RecordingEditorState>({
    versions: { read: 'reading' },
    readAgainProblem: null,
    played: playing.state(),
    versionLengthMs: null,
    waveform: null,
    isReadingTheWaveform: false,
    changes: NO_CHANGES,
    changesAreSaved: false,
    pausesFound: null,
    split: NO_SPLIT,
    preview: null,
    sentenceIsPlaying: false,
    sentenceNote: null,
    isMaking: false,
    outcome: null,
    successNote: null,
    isOnAir: false,
    isFindingKeyFrames: false,
    dialog: null,
    versionsRun: versionsRunner.state(),
    pausesRun: pausesRunner.state(),
  });
  const editor: Editor = {
    parts,
    lifetime,
    playing,
    sentence: createSpokenSentence(lifetime, parts.makeSentencePlayer),
    versionsRunner,
    pausesRunner,
    memory: newMemory(),
    state: store.state,
    set,
  };
  const watches = createWatches(watchesOf(editor));

  function set(change: Partial<RecordingEditorState>): void {
    if (!lifetime.isOver()) store.set({ ...store.state(), ...change });
  }

  const shown = () => recordingIn(store.state())?.current.assetId ?? null;

  store.subscribe(watches.look);
  versionsRunner.subscribe(() => set({ versionsRun: versionsRunner.state() }));
  pausesRunner.subscribe(() => set({ pausesRun: pausesRunner.state() }));
  void readTheVersionsAgain(editor);

  return {
    state: store.state,
    subscribe: store.subscribe,
    player: {
      attach: playing.attach,
      failed: playing.failed,
      tryAgain: playing.tryAgain,
      headRead: (assetId) => takeTheHead(editor, assetId),
      ended: () => stopThePreview(editor, null),
    },
    actions: actionsOf(editor),
    versionInUse: {
      shown,
      async readAgain() {
        await readTheVersionsAgain(editor);
        return shown();
      },
    },
    end() {
      editor.memory.preview?.end();
      playing.player()?.pause();
      watches.end();
      versionsRunner.end();
      pausesRunner.end();
      lifetime.end();
    },
  };
}

function actionsOf(editor: Editor): RecordingEditorActions {
  const { memory, playing, set, state } = editor;
  const may = (action: keyof ReturnType<typeof whatIsAllowed>) => whatIsAllowed(state())[action];
  const change = (made: (changes: ChangesMade) => ChangesMade) =>
    set({ changes: made(state().changes), changesAreSaved: false });
  const setTheTime = (field: TimeField | 'splitAt', mark: Mark) => {
    if (field === 'splitAt') setTheSplit(editor, { splitAt: mark, movedNote: null });
    else change((changes) => setTime(changes, field, mark));
  };

  function playFrom(seconds: number): void {
    if (state().preview === null) playing.seek(seconds, true);
    else stopThePreview(editor, { seconds, play: true });
  }

  return {
    showEditing() {
      memory.editingWasShown = true;
      set({});
    },
    readTheVersionsAgain: () => void readTheVersionsAgain(editor),
    playFrom,
    playFromOriginal: (seconds) =>
      playFrom(toVersionTime(seconds * 1000, versionChanged(state()).kept) / 1000),
    goTo(seconds) {
      if (state().played.isTheOriginalForAPreview) return;
      playing.seek(seconds, playing.player()?.paused === false);
    },

    typeTime: (field, text) => setTheTime(field, markTyped(text)),
    setToNow(field) {
      const player = playing.player();
      if (player && may('edit')) setTheTime(field, markAt(Math.round(player.currentTime * 1000)));
    },
    addTheCut() {
      if (may('edit')) change((changes) => addTheCut(changes, versionChanged(state())));
    },
    removeTheCut(cut) {
      if (may('edit')) change((changes) => removeTheCut(changes, cut));
    },
    tickThePause(pause) {
      if (!may('tickPauses')) return;
      change((changes) =>
        isTicked(changes, pause)
          ? untickThePause(changes, pause)
          : tickThePause(changes, pause, versionChanged(state())),
      );
    },
    lookForPauses() {
      if (may('lookForPauses')) lookForThePauses(editor);
    },

    preview() {
      if (may('preview') && state().preview === null) previewTheChanges(editor);
    },
    stopThePreview: () => stopThePreview(editor, null),
    save() {
      if (may('save')) saveTheNewVersion(editor);
    },

    open: (dialog) => set({ dialog }),
    putBack(version) {
      const recording = recordingIn(state());
      if (recording === null || !may('putBack')) return;
      putTheVersionBack(editor, version, recording.versions.indexOf(version));
    },
    readTheMeetingsOffered: () => void readTheMeetingsOffered(editor),
    chooseTheSecondMeeting(id) {
      const { meetings } = state().split;
      const offered = meetings.read === 'read' ? meetings.meetings : [];
      setTheSplit(editor, { secondMeeting: offered.find((meeting) => meeting.id === id) ?? null });
    },
    checkTheSplitPoint() {
      if (may('split')) checkTheSplitPoint(editor);
    },
    previewTheSplit() {
      if (may('previewTheSplit')) previewTheSplit(editor);
    },
    split() {
      if (may('split')) splitTheMeeting(editor);
    },
    keepItWhole() {
      setTheSplit(editor, { checked: null });
      editor.versionsRunner.forget();
    },
    forgetTheRefusal: () => editor.versionsRunner.forget(),
  };
}

function watchesOf(editor: Editor): Watch[] {
  const { lifetime, memory, parts, set, state } = editor;
  /** Work that was begun for a state ends when the state does. */
  const whileItIsSo = (begin: (within: Lifetime) => void) => () => {
    const within = createLifetime(lifetime);
    begin(within);
    return () => within.end();
  };
  return [
    {
      // This answer only decides what the page offers. Saving, splitting and putting back ask
      // vorbels again themselves.
      key: () => (memory.editingWasShown ? String(state().versionsRun.done) : null),
      begin: whileItIsSo((within) => void lookWhetherItIsOnAir(editor, within)),
    },
    {
      key: () =>
        whileSo(
          recordingIn(state()) !== null && memory.editingWasShown && memory.onAirIsKnown !== null,
        ),
      begin: () => lookForThePausesUnasked(editor),
    },
    {
      key() {
        const { hasPicture, recording } = state().played;
        return hasPicture === false && recording !== null ? String(recording.assetId) : null;
      },
      begin: whileItIsSo((within) => {
        const { recording } = state().played;
        if (recording !== null) void showTheWaveform(recording, within);
      }),
    },
  ];

  async function showTheWaveform(recording: ArchivedRecording, within: Lifetime): Promise<void> {
    const { council, service, vorbels } = parts;
    set({ isReadingTheWaveform: true });
    const waveformParts = {
      fetchPeaks: vorbels.fetchPeaks,
      askForTheWaveform: service.askForTheWaveform,
      wait: within.wait,
    };
    const waveform = await loadTheWaveform(waveformParts, council, recording);
    if (within.isOver()) return;
    set({
      isReadingTheWaveform: false,
      ...(waveform && { waveform: { ...waveform, assetId: recording.assetId } }),
    });
  }
}

async function lookWhetherItIsOnAir(editor: Editor, within: Lifetime): Promise<void> {
  let isOnAir = false;
  let isKnown = true;
  try {
    isOnAir = await isTheMeetingOnAir(editor);
  } catch {
    isKnown = false;
  }
  if (within.isOver()) return;
  editor.memory.onAirIsKnown = isKnown;
  editor.set({ isOnAir });
}

/**
 * Looks for pauses without being asked. An unedited recording is likely to have some, and the
 * officer would look for them next.
 */
function lookForThePausesUnasked(editor: Editor): void {
  const { memory, state } = editor;
  if (memory.pausesWereConsidered) return;
  memory.pausesWereConsidered = true;
  const { isMaking, isOnAir } = state();
  const isTheOriginalAlone = recordingIn(state())?.versions.length === 1;
  if (isTheOriginalAlone && memory.onAirIsKnown === true && !isOnAir && !isMaking) {
    lookForThePauses(editor);
  }
}

function lookForThePauses({ lifetime, parts, pausesRunner, set, state }: Editor): void {
  set({ changes: { ...state().changes, cutMessage: null } });
  pausesRunner.run('pauses', async () => {
    set({ pausesFound: await lookForPauses(parts.service, lifetime.wait) });
  });
}
