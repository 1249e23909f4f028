/** An installed copy and the system around it, with real files, programs and connections. */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { onTestFinished } from 'vitest';
import {
  startUpdateHost,
  type UpdateHost,
  type UpdateHostOptions,
} from '../../practice/updates/updateHost.ts';
import type { BundleUpdater } from '../../programs/main/runtime/desktopRuntime.ts';
import type { StartUpdatesParts } from '../../programs/main/updates/starting.ts';
import { createHandTimers, type HandTimers } from '../../testing/handTimers.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';

/**
 * Five minutes in milliseconds. Tests pass this time by hand, which sets off the first look for an
 * update.
 */
export const FIRST_LOOK_AFTER = 300_000;

export type CopyUnderTest = {
  readonly folder: string;
  readonly dataFolder: string;
  readonly parts: StartUpdatesParts;
  readonly timers: HandTimers;
  readonly lines: string[];
  /** What the officer answers at the quit. */
  answer: 'Install now' | 'Not now';
};

/**
 * Must be called while a test runs, as the host is stopped when that test finishes.
 */
export async function startHost(options: UpdateHostOptions): Promise<UpdateHost> {
  const host = await startUpdateHost(options);
  onTestFinished(host.stop);
  return host;
}

/**
 * Lays the copy out in a temporary folder of its own, which also serves as the system folder, so
 * that tools written there are found in place of the real ones. It does not write the program
 * itself, only the manifest and an empty data folder.
 */
export function aCopy(
  platform: 'win32' | 'darwin',
  manifest: object,
  /** The program's path inside the copy's folder. */
  program: string,
  bundleUpdater: BundleUpdater,
): CopyUnderTest {
  const folder = temporaryFolder();
  const manifestFile = fileIn(folder, 'package.json', JSON.stringify(manifest));
  const dataFolder = join(folder, 'data');
  mkdirSync(dataFolder);
  const timers = createHandTimers();
  const lines: string[] = [];
  // The same timers and lines are handed to the updates in parts, so a test moves their clock and
  // reads their log through this object.
  const copy: CopyUnderTest = {
    folder,
    dataFolder,
    timers,
    lines,
    answer: 'Not now',
    parts: {
      manifestFile,
      dataFolder,
      timers,
      isBusy: () => false,
      log: (line) => void lines.push(line),
      note: () => {},
      runtime: {
        computer: {
          platform,
          name: 'council-laptop',
          environment: { ...process.env, SystemRoot: folder, LOCALAPPDATA: join(folder, 'local') },
          commandLine: [],
          isInstalled: true,
          isAWindowsStorePackage: false,
          version: '1.0.3',
          applicationDataFolder: folder,
          applicationFolder: folder,
          resourcesFolder: folder,
        },
        dialogs: {
          // Reads the answer when the question is put, so a test can set it up to that moment. The
          // result is the button's index, or -1 if no button has that text.
          ask: async ({ buttons }) => buttons.indexOf(copy.answer),
          chooseAFile: () => Promise.resolve(null),
          async showAnError() {},
        },
        fetch: (address, request) => fetch(address, request),
        updates: {
          program: join(folder, program),
          isAMacAppStoreBuild: false,
          isInAnApplicationsFolder: () => true,
          bundleUpdater,
          removeFolder: (removed) => rm(removed, { recursive: true, force: true }),
        },
      },
    },
  };
  return copy;
}

/**
 * Makes the folders on the way and replaces a file that is there. The mode counts only for a new
 * file; one that exists keeps its own.
 */
export function fileIn(folder: string, path: string, text: string, mode = 0o644): string {
  const file = join(folder, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, text, { mode });
  return file;
}

/** Writes a shell script in the place of one of the system's own tools. */
export function toolIn(folder: string, path: string, ...lines: string[]): string {
  return fileIn(folder, path, ['#!/bin/sh', ...lines, ''].join('\n'), 0o755);
}

/**
 * Gives an empty text for a file that cannot be read, so a test can poll for a file that is yet to
 * come; a missing file and an empty one look the same.
 */
export function textOf(...path: string[]): string {
  try {
    return readFileSync(join(...path), 'utf8');
  } catch {
    return '';
  }
}
