/**
 * A whole broadcast of the test tone by the whole application, in a window that nobody sees: a
 * script plays the officer there, and the terminal tells what the window would. Ctrl-C stops the
 * broadcast, and once it is recorded everywhere everything ends.
 */
import { globSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { clearLine, cursorTo } from 'node:readline';
import type { OndravalDesktop } from '../../protocol/bridge.ts';
import type { CaptureLevel } from '../../protocol/captureProtocol.ts';
import { COUNCIL, MEETING_DUE_NOW } from '../../practice/council/example.ts';
import { councilIn } from '../../practice/council/store.ts';
import {
  getTheMeetingReady,
  goLive,
  lampSays,
  signIn,
  stop,
} from '../../testing/application/officer.ts';
import {
  type OndravalInACouncil,
  startOndravalInACouncil,
} from '../../testing/application/ondravalInACouncil.ts';
import { until } from '../../testing/until.ts';
import { showTheCouncil } from './council.ts';
import { statusLine } from './statusLine.ts';

const FINISHED_WITHIN_MILLISECONDS = 60_000;
const LOOKED_AT_EVERY_MILLISECONDS = 500;

export async function broadcastInTheTerminal(folder: string): Promise<void> {
  const stopAsked = Promise.withResolvers<void>();
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    // A second Ctrl-C ends it at once.
    process.once(signal, () => stopAsked.resolve());
  }
  const ondraval = await startOndravalInACouncil({ folder, browsersBelieveIt: false });
  const end = await showTheCouncil(ondraval.council, folder);
  try {
    if (await broadcastUntil(stopAsked.promise, ondraval)) {
      await tellOfTheRecordings(ondraval);
      ondraval.act({ do: 'quit' });
      await ondraval.ended;
    }
  } finally {
    await end();
    await ondraval.end();
  }
}

/** Gives false when the broadcast was stopped before it was on air. */
async function broadcastUntil(
  stopAsked: Promise<void>,
  ondraval: OndravalInACouncil,
): Promise<boolean> {
  let isWanted = true;
  void stopAsked.then(() => (isWanted = false));
  const page = await ondraval.page();
  console.log('There is no display here, so an officer is played: signing in and going live.');
  for (const takeTheStep of [signIn, getTheMeetingReady, goLive]) {
    if (!isWanted) return false;
    await takeTheStep(page);
  }
  await lampSays(page, 'On air');
  console.log('A test tone is on air. Ctrl-C stops the broadcast.');

  while (isWanted) {
    show(await ondraval.ask(asItIsNow).then(({ status, level }) => statusLine(status, level)));
    await Promise.race([stopAsked, setTimeout(LOOKED_AT_EVERY_MILLISECONDS)]);
  }
  if (process.stdout.isTTY) console.log();
  await stop(page);
  await page.getByText('The recording on this device is saved').waitFor();
  console.log('The broadcast has stopped, and its recording is saved.');
  return true;
}

/** This function runs in the page. */
async function asItIsNow({ capture }: OndravalDesktop) {
  const level = await new Promise<CaptureLevel>((resolve) => {
    const stopListening = capture.onLevel((heard) => {
      stopListening();
      resolve(heard);
    });
  });
  return { level, status: (await capture.status()).status };
}

/** Whether the archive needs this device's copy as well is decided minutes later. */
async function tellOfTheRecordings({ council, dataFolder }: OndravalInACouncil): Promise<void> {
  const recordings = join(dataFolder, 'capture', 'recordings');
  const joined = () => globSync(join(recordings, '*', 'recording.mp4'))[0];
  await until('the joined recording', () => joined() !== undefined, FINISHED_WITHIN_MILLISECONDS);
  console.log(`This device's recording was joined: ${joined()}`);

  const { store } = council;
  const shown = () => councilIn(store, COUNCIL).recordings.get(MEETING_DUE_NOW);
  await until('the archive', () => shown() !== undefined, FINISHED_WITHIN_MILLISECONDS);
  const file = store.files.get(`/${COUNCIL}/${shown()?.path}`);
  if (file && 'path' in file) console.log(`The archive has the streaming server's: ${file.path}`);
}

function show(line: string): void {
  if (!process.stdout.isTTY) {
    console.log(line);
    return;
  }
  cursorTo(process.stdout, 0);
  process.stdout.write(line.slice(0, (process.stdout.columns || 80) - 1));
  clearLine(process.stdout, 1);
}
