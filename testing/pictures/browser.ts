/** A meeting that a web browser broadcasts by itself, over its own capture and the practice relay. */
import type { Page } from 'playwright-core';
import { COUNCIL } from '../../practice/council/example.ts';
import type { PracticeCouncil } from '../../practice/council/council.ts';
import { councilIn } from '../../practice/council/store.ts';
import type { Pictures } from './picture.ts';

const LOST_FOR_MILLISECONDS = 1000;

/** Pictures are taken at several sizes: the page before may have left its meeting on air. */
function endWhatIsOnAir({ relay, store }: PracticeCouncil): void {
  for (const broadcast of relay.broadcasts) broadcast.isOver = true;
  Object.assign(councilIn(store, COUNCIL), { action: 'offline', eventId: null });
}

async function toTheWarning(page: Page, council: PracticeCouncil): Promise<void> {
  endWhatIsOnAir(council);
  await page.getByRole('button', { name: 'Broadcast', exact: true }).click();
  await page.getByRole('button', { name: 'Broadcast this meeting' }).first().click();
  await page.getByRole('heading', { name: 'Broadcast from this web browser?' }).waitFor();
}

async function getReady(page: Page, council: PracticeCouncil): Promise<void> {
  await toTheWarning(page, council);
  await page.getByRole('button', { name: 'Broadcast from this browser anyway' }).click();
  await page.getByText('Ready to go live.').waitFor();
}

export async function goOnAir(page: Page, council: PracticeCouncil): Promise<void> {
  await getReady(page, council);
  await page.getByRole('button', { name: 'Go live', exact: true }).click();
  await page.getByRole('button', { name: 'Go live now' }).click();
  await page.getByText('On air', { exact: true }).waitFor();
}

/** Records in pieces so short that a moment without the relay is a long loss. */
export async function stopAfterALoss(page: Page, council: PracticeCouncil): Promise<void> {
  council.relay.plugIn();
  await page.evaluate(`{
    const { start } = MediaRecorder.prototype;
    MediaRecorder.prototype.start = function () { start.call(this, 20); };
  }`);
  await goOnAir(page, council);
  council.relay.unplug();
  // A busy computer records so little before the Stop that it would pass for a stop's last moment.
  await page.waitForTimeout(LOST_FOR_MILLISECONDS);
  await page.getByRole('button', { name: 'Stop the broadcast' }).click();
  await page.getByRole('button', { name: 'Stop now' }).click();
  await page.getByText('Stopped. Still to be sent').waitFor();
  await page.getByText('Not reaching Ondraval. Trying again.').waitFor();
}

export const pictures: Pictures = {
  'browser-warning': { signedInAs: 1, goThere: toTheWarning },
  'browser-getting-ready': {
    signedInAs: 1,
    goThere: getReady,
    inView: ['Go live', 'Cancel'],
    isForLowWindows: true,
  },
  'browser-on-air': {
    signedInAs: 1,
    goThere: goOnAir,
    inView: ['On air', 'Stop the broadcast'],
    isForLowWindows: true,
  },
  'browser-stopped-after-a-loss': { signedInAs: 1, goThere: stopAfterALoss },
};
