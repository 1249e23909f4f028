/** What every module of the recording editor works with. */
import type { Timers } from '../../../../tools/timers.ts';
import { isLiveFor, type ControlRow } from '../../../../protocol/controlRow.ts';
import type { Meeting } from '../../../vorbels/meetings/meetings.ts';
import type { fetchPeaks } from '../../../vorbels/meetings/peaks.ts';
import { VorbelsError } from '../../../vorbels/client/vorbelsError.ts';
import type { ChangeRunner } from '../../../kit/state/changeRunner.ts';
import { MESSAGE_NO_RECORDING_TO_PLAY } from '../model/planTheVersion.ts';
import type { EditingService } from '../../../recording/service/editingService.ts';
import type { AvailableRecording } from '../../../recording/service/records.ts';
import { recordingIn, type RecordingEditorState } from './editorState.ts';
import type { Lifetime } from './lifetime.ts';
import type { Playing } from './playing.ts';
import type { SentencePlayer, SpokenSentence } from './spokenSentence.ts';

export type RecordingEditorParts = {
  council: string;
  meeting: Meeting;
  service: EditingService;
  vorbels: {
    readControlRow(): Promise<ControlRow>;
    readAllMeetings(): Promise<Meeting[]>;
    fetchPeaks: typeof fetchPeaks;
  };
  makeSentencePlayer(): SentencePlayer;
  timers: Timers;
  /** The calendar clock. */
  now(): number;
  checkSession(): void;
  /** Called when another version is in use, or the recording was split. */
  recordingChanged(): void;
};

export type Editor = {
  readonly parts: RecordingEditorParts;
  readonly lifetime: Lifetime;
  readonly playing: Playing;
  readonly sentence: SpokenSentence;
  readonly versionsRunner: ChangeRunner;
  readonly pausesRunner: ChangeRunner;
  readonly memory: EditorMemory;
  state(): RecordingEditorState;
  set(change: Partial<RecordingEditorState>): void;
};

/** What the editor remembers and no screen shows. */
export type EditorMemory = {
  /** True once the "Edit the recording" tab has been opened. */
  editingWasShown: boolean;
  /**
   * Whether vorbels has said if the meeting is on air. Null before it was asked, false when it
   * could not say.
   */
  onAirIsKnown: boolean | null;
  pausesWereConsidered: boolean;
  /** The number of reads so far, by which an answer that a newer read has overtaken is dropped. */
  versionsReads: number;
  editWatched: number | null;
  /** Where the picture can be cut, in the original's time. Null until vorbels has said. */
  keyFrames: readonly number[] | null;
  preview: { end(): void; returnToMs: number } | null;
};

export function newMemory(): EditorMemory {
  return {
    editingWasShown: false,
    onAirIsKnown: null,
    pausesWereConsidered: false,
    versionsReads: 0,
    editWatched: null,
    keyFrames: null,
    preview: null,
  };
}

/** Ends a change with a refusal, which is shown beside the button that was pressed. */
export function refuse(sentence: string): never {
  throw new VorbelsError(200, sentence);
}

export function recordingOrRefuse(editor: Editor): AvailableRecording {
  return recordingIn(editor.state()) ?? refuse(MESSAGE_NO_RECORDING_TO_PLAY);
}

export async function isTheMeetingOnAir({ parts }: Editor): Promise<boolean> {
  return isLiveFor(await parts.vorbels.readControlRow(), parts.meeting.id);
}

/** Rounds up: a piece that begins just before a key frame would begin at the one before it. */
export function inWholeMilliseconds(keyFrames: readonly number[] | null): readonly number[] {
  return (keyFrames ?? []).map(Math.ceil);
}

export const MESSAGE_ON_AIR =
  'This meeting is on air. Its recording can be edited once it has stopped.';

export async function refuseEditingWhileOnAir(editor: Editor): Promise<void> {
  if (await isTheMeetingOnAir(editor)) refuse(MESSAGE_ON_AIR);
}
