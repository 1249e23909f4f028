/** Takes the recorder's place in a broadcast whose recording has no folder until it goes live. */
import { mkdirSync } from 'node:fs';
import { messageOf } from '../../shared/errors.ts';
import type { Recorder } from '../recording/recorder.ts';

export type RecorderBegunAtGoLive = Recorder & {
  /**
   * Called at go live, and again at every tick while live until the folder is made: one second of a
   * full disk must not cost the whole meeting's recording.
   */
  begin(): void;
  folder(): string | null;
};

export function createRecorderBegunAtGoLive(parts: {
  nameTheFolder(): string;
  makeRecorder(folder: string): Recorder;
  log(line: string): void;
}): RecorderBegunAtGoLive {
  let folder: string | null = null;
  let folderIsMade = false;
  let hasFailed = false;
  let recorder: Recorder | null = null;

  return {
    begin() {
      if (folderIsMade) return;
      try {
        folder ??= parts.nameTheFolder();
        mkdirSync(folder, { recursive: true });
        folderIsMade = true;
        if (hasFailed) parts.log("the recording's folder is made after all");
      } catch (error) {
        if (!hasFailed) parts.log(`the recording's folder cannot be made: ${messageOf(error)}`);
        hasFailed = true;
      }
      // The recorder is made even without its folder, as it tells that nothing can be written.
      if (folder !== null) recorder ??= parts.makeRecorder(folder);
    },
    folder: () => folder,
    frame: (frame, sentToWowza) => recorder?.frame(frame, sentToWowza),
    endThePart: () => recorder?.endThePart(),
    stop: async () => recorder?.stop(),
    counts: () => recorder?.counts() ?? { parts: [], framesNotRecorded: 0, bytesWaiting: 0 },
  };
}
