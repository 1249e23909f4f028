import { expect, test } from 'vitest';
import type { StopAskedFrom } from '../../protocol/captureProtocol.ts';
import { launchOndraval, type Ondraval } from '../../testing/application/ondraval.ts';
import { captureIn, captureIs, startOnAir } from './ondravalUnderTest.ts';

async function crashThePage(ondraval: Ondraval): Promise<void> {
  const page = await ondraval.page();
  const devTools = await page.context().newCDPSession(page);
  const crashed = new Promise((resolve) => page.once('crash', resolve));
  devTools.send('Page.crash').catch(() => {});
  await crashed;
}

test('a broadcast outlives its page, its window and a quit that is cancelled', async () => {
  const { ondraval } = await startOnAir();
  expect(ondraval.seen()).toMatchObject({
    tray: {
      toolTip: 'Ondraval is broadcasting a meeting',
      items: ['Open Ondraval', 'Stop the broadcast…'],
    },
    keptAwake: ['prevent-display-sleep'],
  });

  for (const times of [1, 2, 3]) {
    await crashThePage(ondraval);
    await ondraval.says('the screens stopped (crashed): loading them again', times);
    await captureIs(ondraval, { phase: 'live' });
  }
  await crashThePage(ondraval);
  await ondraval.says('the screens stopped 4 times in a minute: showing the page that says so');
  const page = await ondraval.page();
  await page.getByRole('heading', { name: 'Ondraval has stopped' }).waitFor();
  // The bridge answers no page but the screens.
  await expect(ondraval.ask((desktop) => desktop.capture.giveUp())).rejects.toThrow(
    'Refused: not the Ondraval screens',
  );
  await page.getByRole('link', { name: 'Try the graphical interface again' }).click();
  await page.waitForURL(/index\.html$/);
  await captureIs(ondraval, { phase: 'live' });

  ondraval.act({ do: 'closeTheWindow' });
  await ondraval.shows('the window hidden', ({ window }) => window?.isVisible === false);
  const [notification] = ondraval.seen().notifications;
  expect(notification?.title).toBe('Ondraval is still broadcasting');

  const { dataFolder } = ondraval;
  const second = launchOndraval({ vorbelsUrl: 'http://127.0.0.1:9', dataFolder });
  expect(await second.ended).toBe(0);
  await ondraval.shows('the window again', ({ window }) => window?.isVisible === true);

  ondraval.act({ do: 'quit' });
  await ondraval.shows('a question', ({ questions }) => questions.length > 0);
  expect(ondraval.seen().questions).toEqual([
    {
      message: 'A meeting is being broadcast from this device. Stop the broadcast and quit?',
      detail: 'The Broadcast page asks first, and Ondraval quits once the broadcast has stopped.',
      buttons: ['Stop the broadcast and quit', 'Do not quit'],
      defaultButton: 1,
    },
  ]);
  ondraval.act({ press: 'Do not quit' });
  await ondraval.says('the answer was not to quit');
  await captureIs(ondraval, { phase: 'live' });
});

test('a quit stops the broadcast through its page, and waits until the page is done', async () => {
  const { servers, ondraval } = await startOnAir();
  ondraval.act({ do: 'quit' });
  await ondraval.shows('a question', ({ questions }) => questions.length > 0);
  ondraval.act({ press: 'Stop the broadcast and quit' });
  // A page that begins to listen only now hears of the Stop too.
  await ondraval.ask(
    (desktop) => new Promise<null>((resolve) => desktop.capture.onStopAsked(() => resolve(null))),
  );

  const askedFrom: StopAskedFrom = 'notification';
  await ondraval.ask((desktop, from) => desktop.capture.stop(false, from), askedFrom);
  await ondraval.says('quitting once the page has told vorbels');
  servers.stopTheMeeting();
  ondraval.ask((desktop) => desktop.capture.stopFinished()).catch(() => {});
  expect(await ondraval.ended).toBe(0);
  expect(servers.streaming.published.every(({ ended }) => ended !== null)).toBe(true);
});

test('a capture process that is killed, or stands still, comes back under the window', async () => {
  const { ondraval } = await startOnAir();
  process.kill(captureIn(ondraval), 'SIGKILL');
  await ondraval.says('the capture process has ended with code null, while live');
  await captureIs(ondraval, { phase: 'idle' });
  await ondraval.says('the capture process is ready', 2);
  expect(await ondraval.ask((desktop) => desktop.capture.recordOnly('practice'))).toEqual({
    ok: true,
  });

  await captureIs(ondraval, { phase: 'recordingOnly' });
  process.kill(captureIn(ondraval), 'SIGSTOP');
  expect(await ondraval.ask((desktop) => desktop.capture.startTheCaptureAgain())).toEqual({
    ok: true,
  });
  await ondraval.says('the capture process is ready', 3);
  await captureIs(ondraval, { phase: 'idle' });
});
