/** The numbered files that the core makes in the run folder when no capture host names any. */
import { join } from 'node:path';

const NUMBERED_NAME = /^(?:recording-([0-9]+)|input-samples-([0-9]+)\.raw)$/;

/** One past the largest in use, so that a process started anew takes no earlier one's names. */
export function nextBroadcastNumber(namesInTheRunFolder: readonly string[]): number {
  return namesInTheRunFolder.reduce((next, name) => {
    const [, recording, samples] = NUMBERED_NAME.exec(name) ?? [];
    return Math.max(next, Number(recording ?? samples ?? 0) + 1);
  }, 1);
}

export function numberedRecordingFolder(runFolder: string, broadcastNumber: number): string {
  return join(runFolder, `recording-${broadcastNumber}`);
}

export function numberedSamplesFile(runFolder: string, broadcastNumber: number): string {
  return join(runFolder, `input-samples-${broadcastNumber}.raw`);
}
