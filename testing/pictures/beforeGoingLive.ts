import type { Page } from 'playwright-core';
import { COUNCIL, FORUM, MEETING_DUE_NOW } from '../../practice/council/example.ts';
import type { PracticeCouncil } from '../../practice/council/council.ts';
import { councilIn } from '../../practice/council/store.ts';
import { type CaptureStatus, NO_INPUT } from '../../protocol/captureProtocol.ts';
import { MESSAGE_COUNTDOWN_CONNECTION_LOST } from '../../screens/broadcast/words/countdown.ts';
import { SOUND_WORDS } from '../../screens/broadcast/words/sound.ts';
import { tellTheStandIn } from '../screens/standInDesktop.ts';
import { type Picture, type Pictures, openACountdown, press } from './picture.ts';

const AN_OFFICER = { signedInAs: 1, desktop: {} } as const;

async function openTheBroadcast(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Broadcast', exact: true }).click();
}

/**
 * The steps in goOn start on the broadcast screen. The fields in before come after the officer's,
 * so they can replace them, but goThere is set last and can't be replaced.
 */
function choosing(goOn: (page: Page) => Promise<void>, before: Partial<Picture> = {}): Picture {
  return {
    ...AN_OFFICER,
    ...before,
    async goThere(page) {
      await openTheBroadcast(page);
      await goOn(page);
    },
  };
}

/** The capture's status for the council's own meeting. */
export const PREPARED = {
  phase: 'prepared',
  link: 'connected',
  council: COUNCIL,
  meetingId: MEETING_DUE_NOW,
  meetingTitle: 'Full Council',
  inputs: [
    { id: 1, kind: 'other', name: 'Chamber mixer' },
    { id: 2, kind: 'other', name: 'Webcam microphone' },
  ],
  inputChosen: 1,
  inputInUse: 1,
  onBattery: false,
} satisfies Partial<CaptureStatus>;

/** Plays the sound that arrives for a meeting that has not begun. */
function gettingReady(
  status: Partial<CaptureStatus> = {},
  goOn: (page: Page) => Promise<unknown> = async () => {},
  inView: readonly string[] = ['Go live', 'Cancel'],
): Picture {
  // Fields in status win over those of PREPARED: with link 'retrying', the meeting, the inputs and
  // the rest stay as they were.
  return {
    inView,
    signedInAs: 1,
    desktop: { status: { ...PREPARED, ...status } },
    // The council's event has to be the same meeting as in PREPARED, so that the store and the
    // desktop agree on what is prepared.
    council: ({ store }) => void (councilIn(store, COUNCIL).eventId = MEETING_DUE_NOW),
    async goThere(page) {
      await openTheBroadcast(page);
      // The steps that follow look for tabs without waiting for them, so the screen has to be
      // there first.
      await page.getByRole('heading', { name: /^Before going live/ }).waitFor();
      // The interval's first call comes after 100 milliseconds, so the peak of -17.4 is told
      // first, once, and -21.6 from then on. The repeats keep sound arriving for as long as the
      // page stays loaded.
      await page.evaluate(
        `setInterval(() => standIn.level({ peak: -21.6, average: -30 }), 100); standIn.level({ peak: -17.4, average: -30 })`,
      );
      await goOn(page);
    },
  };
}

/** Gives whether there are tabs, as on a phone. */
async function openTheTab(page: Page, name: RegExp): Promise<boolean> {
  // isVisible answers at once and doesn't wait. Where the layout has no tabs, nothing is pressed
  // and the answer is false, so the callers' next steps work in both layouts.
  const tab = page.getByRole('tab', { name });
  const isThere = await tab.isVisible();
  if (isThere) await tab.click();
  return isThere;
}

/** An officer has pasted a link to an online meeting as the venue. */
export function meetOnline({ store }: PracticeCouncil): void {
  // Changes every meeting of the council, so it doesn't matter which one the steps open. The
  // address ends in 96 characters without a space, which gives a line nowhere to break between
  // words.
  for (const meeting of councilIn(store, COUNCIL).meetings.values()) {
    meeting.venue = `https://meetings.example/${'Zm9vYmFy'.repeat(12)}`;
  }
}

export const pictures: Pictures = {
  'getting-ready': { ...gettingReady(), isForLowWindows: true },
  'getting-ready-sound': gettingReady({}, async (page) => {
    await openTheTab(page, /Sound/);
    await page.getByRole('button', { name: 'Change microphone' }).click();
    await page.getByText('Webcam microphone').click();
  }),
  // As on a laptop's first evening. A microphone that is only ticked isn't used yet.
  'getting-ready-no-microphone': gettingReady(
    { warnings: ['noInputChosen'], inputChosen: NO_INPUT, inputInUse: NO_INPUT },
    async (page) => {
      // On a phone the button that puts the ticked microphone to use can lie below the edge, so it
      // is scrolled to. It is not pressed, as the picture is of the moment before.
      const isAPhone = await openTheTab(page, /Sound/);
      await page.getByText('Webcam microphone').click();
      const use = page.getByRole('button', { name: SOUND_WORDS.use });
      if (isAPhone) await use.scrollIntoViewIfNeeded();
    },
    [SOUND_WORDS.use, 'Go live'],
  ),
  'getting-ready-warnings': gettingReady(
    {
      link: 'retrying',
      onBattery: true,
      batteryPercent: 18,
      warnings: ['inputUnplugged', 'notRecording', 'batteryLow'],
      inputInUse: 0,
    },
    (page) => openTheTab(page, /Checks/),
  ),
  'getting-ready-testing': gettingReady({}, async (page) => {
    await openTheTab(page, /Checks/);
    await page.getByRole('button', { name: 'Test broadcast' }).click();
    // Told after the press, so that the status finds a test already asked for on the page.
    await tellTheStandIn(page, 'status', {
      test: { stage: 'sending', sendingForSeconds: 4, ended: null },
    });
  }),
  'getting-ready-test-failed': gettingReady({}, async (page) => {
    await openTheTab(page, /Checks/);
    await page.getByRole('button', { name: 'Test broadcast' }).click();
    await tellTheStandIn(page, 'status', {
      test: { stage: 'over', sendingForSeconds: 2, ended: 'refused' },
    });
    // Scrolling waits for the button to appear, so this also waits until the page has taken in
    // that the test is over.
    await page.getByRole('button', { name: 'Test again' }).scrollIntoViewIfNeeded();
  }),
  'getting-ready-countdown': gettingReady({}, (page) => openACountdown(page, 'Go live'), [
    'Cancel',
    'Go live now',
  ]),
  'getting-ready-connection-lost': gettingReady(
    {},
    async (page) => {
      await press(page, 'Go live');
      // The link may be lost only once the countdown is open. Told earlier, the page would have no
      // countdown to interrupt, and the message wanted in view belongs to one.
      await page.getByRole('dialog').waitFor();
      await tellTheStandIn(page, 'status', { link: 'retrying' });
    },
    [MESSAGE_COUNTDOWN_CONNECTION_LOST, 'Cancel'],
  ),
  'getting-ready-another-system': gettingReady({}, async (page) => {
    await openTheTab(page, /Sound/);
    await page.getByRole('button', { name: 'Another system' }).click();
    await tellTheStandIn(page, 'status', { phase: 'idle' });
    // Opened again after the phase has changed, because on a phone the words waited for next are
    // seen only with this tab in front.
    await openTheTab(page, /Sound/);
    await page.getByText('What to type into the other system').waitFor();
  }),
  // Somebody has prepared another meeting in its place.
  'getting-ready-again': {
    inView: ['Carry on here', 'Leave it'],
    signedInAs: 1,
    desktop: {},
    async goThere(page, { store }) {
      // Set here and not left to the store as it stands: these steps end with the forum in this
      // place, and a second run on the same council would start from that.
      councilIn(store, COUNCIL).eventId = MEETING_DUE_NOW;
      await page.evaluate('localStorage.setItem("sound-from", "anotherSystem")');
      // The choice of sound is stored before the reload, so that the page starts with it.
      await page.reload();
      await openTheBroadcast(page);
      await page.getByRole('heading', { name: /^Before going live/ }).waitFor();
      // Changed only after the page has got ready for the first meeting. The press below then
      // finds the forum in its place, which brings the question with 'Carry on here' and 'Leave
      // it'.
      councilIn(store, COUNCIL).eventId = FORUM;
      await openTheTab(page, /Checks/);
      await press(page, 'Prepare again');
    },
  },

  preparing: choosing(
    async (page) => {
      await page.getByRole('button', { name: 'Broadcast this meeting: Full Council' }).click();
    },
    {
      // With no answer delivered, the page stays at its waiting words long enough for a picture.
      council: ({ vorbels }) =>
        vorbels.script('POST /ctrl/prepare', { answer: {}, delivery: 'silent' }),
      inView: ['Getting ready to broadcast…'],
    },
  ),
  'choose-meeting': choosing(async (page) => {
    await page.getByRole('button', { name: /Full Council: \d+ agenda items/ }).click();
  }),
  'choose-meeting-other-days': choosing(
    async (page) => {
      await page.getByRole('button', { name: 'Meetings on other days' }).click();
      // Several meetings can match, and a press on a locator that matches more than one fails, so
      // the first is taken.
      await page
        .getByRole('button', { name: /^Broadcast this meeting: .*, .*day/ })
        .first()
        .click();
    },
    { inView: ['Broadcast it anyway', 'Leave it'], council: meetOnline },
  ),
  'choose-meeting-refreshed': choosing(async (page) => {
    await page.getByRole('button', { name: /^Refresh from/ }).click();
    // Waits for the refresh to be over as well, since the button has to be there before it can be
    // scrolled to.
    await page.getByRole('button', { name: 'Look again' }).scrollIntoViewIfNeeded();
  }),
  'choose-meeting-none': choosing(
    async (page) => {
      await page.getByText('This council has no meetings today.').waitFor();
    },
    {
      council: ({ store }: PracticeCouncil) => {
        councilIn(store, COUNCIL).meetings.clear();
      },
    },
  ),
};
