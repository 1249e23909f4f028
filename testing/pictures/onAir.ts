/** The broadcast from going live to the recordings afterwards, in every state that an officer meets. */
import type { Page } from 'playwright-core';
import { COUNCIL, FORUM, MEETING_DUE_NOW } from '../../practice/council/example.ts';
import type { PracticeCouncil } from '../../practice/council/council.ts';
import { councilIn } from '../../practice/council/store.ts';
import type { CaptureStatus } from '../../protocol/captureProtocol.ts';
import { BROWSER_RELAY_WORDS, JUDGEMENT_IN_WORDS } from '../../screens/broadcast/words/capture.ts';
import { ON_AIR_WORDS } from '../../screens/broadcast/words/onAir.ts';
import { MESSAGE_STILL_PAUSED } from '../../screens/broadcast/words/pausing.ts';
import { MESSAGE_COULD_NOT_STOP } from '../../screens/broadcast/words/stopping.ts';
import { MESSAGE_PUBLIC_OFF_STREAM_NOT_STOPPED } from '../../screens/broadcast/words/switches.ts';
import { warningInWords } from '../../screens/broadcast/words/warnings.ts';
import type { Recording } from '../../protocol/finishProtocol.ts';
import { listedRecording } from '../listedRecording.ts';
import { tellTheStandIn } from '../screens/standInDesktop.ts';
import { type Picture, type Pictures, openACountdown, press } from './picture.ts';

/**
 * In milliseconds, as Date.now() counts. Fields counted in seconds are divided by 1000 or written
 * as minutes times 60.
 */
const MINUTE = 60_000;
/**
 * Read once as the module loads, so times worked out from it keep exact distances: 12 and 6
 * minutes before NOW stay 6 minutes apart. It does not move on while pictures are taken, which is
 * why onAir reads the clock for itself.
 */
const NOW = Date.now();
/**
 * 24 minutes is 1,440,000 ms. The desktop's status gets it as 1440 seconds and onAir takes it off
 * the clock in milliseconds, so both sides tell of a broadcast of the same age.
 */
const ON_AIR_FOR = 24 * MINUTE;
/**
 * The const assertion keeps 'usb' a literal type instead of widening it to string. HERE refers to
 * this input by its id, both as the one chosen and as the one in use.
 */
const MIXER = { id: 1, kind: 'usb', name: 'Chamber mixer' } as const;

/**
 * What holds whether or not the meeting is broadcast. It leaves out phase, onAir and
 * liveForSeconds, so 'recording-only' can build on it without carrying anything that says it is
 * live.
 */
const HERE: Partial<CaptureStatus> = {
  council: COUNCIL,
  meetingId: MEETING_DUE_NOW,
  meetingTitle: 'Full Council',
  recording: 'r1',
  link: 'connected',
  inputs: [MIXER, { id: 2, kind: 'builtIn', name: 'Built-in microphone' }],
  inputChosen: MIXER.id,
  inputInUse: MIXER.id,
  onBattery: false,
  recordedSeconds: ON_AIR_FOR / 1000,
};
/**
 * Recorded and live for the same 1440 seconds, as if recording began with the broadcast. The
 * pictures of Home and of signing in use this status too, so a change here shows there.
 */
export const LIVE: Partial<CaptureStatus> = {
  ...HERE,
  phase: 'live',
  onAir: 'onAir',
  liveForSeconds: ON_AIR_FOR / 1000,
};

/** Adds what a picture asks or must tell, which has to be in view. */
function showing(picture: Picture, ...inView: string[]): Picture {
  // Returns a copy and leaves the picture passed in as it was. An inView already on it is
  // replaced, not added to.
  return { ...picture, inView };
}

/** Sets the council's control row at vorbels to on air, with six items begun. */
export function onAir({ store }: PracticeCouncil): void {
  // Counted back from the moment the council is prepared, not from NOW, so the broadcast is 24
  // minutes old however long ago the module was loaded.
  const startedAtMs = Date.now() - ON_AIR_FOR;
  const council = councilIn(store, COUNCIL);
  // Writes onto the council held in the store itself. A picture that wants one of these fields
  // otherwise has to set it after calling onAir, or it is overwritten here.
  Object.assign(council, {
    action: 'streaming',
    eventId: MEETING_DUE_NOW,
    lastBroadcastEventId: MEETING_DUE_NOW,
    startedAtMs,
    public: true,
    picture: 'frame',
  });
  // If the store does not hold this meeting, the agenda is passed over quietly and the council is
  // on air all the same.
  council.meetings.get(MEETING_DUE_NOW)?.agenda.forEach((item, place) => {
    // Places count from 0: the first item gets 60, the second 210 and the sixth 60 + 5 * 150 =
    // 810. From the seventh on the offset is null, for an item not yet begun.
    item.offset = place < 6 ? 60 + place * 150 : null;
    item.updatedAt = new Date().toISOString();
  });
}

/** Keeps the level moving. */
async function hearTheRoom(page: Page): Promise<void> {
  // Passed as a string because standIn is a global of the page, unknown to this module. The timer
  // belongs to the page as well, so a reload ends it and it would have to be started again.
  await page.evaluate('setInterval(() => standIn.level({ peak: -17, average: -23 }), 300)');
}

/**
 * The status given is laid over LIVE, so a picture names only what differs. An entry that spreads
 * the result and brings its own goThere loses the wait, the moving level and any steps passed
 * here.
 */
function live(
  status: Partial<CaptureStatus> = {},
  goThere: (page: Page) => Promise<void> = async () => {},
): Picture {
  return {
    signedInAs: 1,
    desktop: { status: { ...LIVE, ...status } },
    council: onAir,
    // The heading shows that the broadcast's screen is up before anything is pressed. The goThere
    // called at the end is the parameter of live: a method in short form does not bind its own
    // name, so this does not call itself.
    async goThere(page) {
      await page.getByRole('heading', { name: 'Full Council' }).waitFor();
      await hearTheRoom(page);
      await goThere(page);
    },
  };
}

/**
 * Began 134 minutes before NOW and lasts 134 * 60 = 8040 seconds, so it ends at NOW, when the last
 * sound came. Change the start and the length together.
 */
const RECORDING = listedRecording({
  id: 'r1',
  council: COUNCIL,
  meetingId: MEETING_DUE_NOW,
  meetingTitle: 'Full Council',
  lastSoundAt: NOW,
  lastRecordedAt: NOW,
  sending: 'notNeeded',
  beganAt: NOW - 134 * MINUTE,
  lengthSeconds: 134 * 60,
});
/**
 * Each later entry spreads the first and keeps what it does not name. The five differ in sending:
 * notNeeded, held, sent, noMeeting and going, the last with 212 of 640 million bytes sent, about a
 * third.
 */
export const RECORDINGS: Recording[] = [
  RECORDING,
  {
    ...RECORDING,
    id: 'r2',
    meetingId: FORUM,
    meetingTitle: 'Town centre forum',
    beganAt: NOW - 9000 * MINUTE,
    sending: 'held',
    heldBecause: 'laterBroadcast',
  },
  {
    ...RECORDING,
    id: 'r3',
    meetingId: FORUM,
    meetingTitle: null,
    beganAt: NOW - 8900 * MINUTE,
    sending: 'sent',
    dueBecause: ['framesDropped'],
    silenceFilledSeconds: 40,
  },
  {
    ...RECORDING,
    id: 'r4',
    meetingId: 0,
    meetingTitle: null,
    beganAt: NOW - 12_000 * MINUTE,
    lengthSeconds: 41 * 60,
    made: 'recordedWithoutOndraval',
    sending: 'noMeeting',
  },
  {
    ...RECORDING,
    id: 'r5',
    meetingId: 48_299,
    meetingTitle: 'Cabinet',
    sending: 'going',
    sentBytes: 212e6,
    totalBytes: 640e6,
  },
];

/**
 * 312 seconds is 5 * 60 + 12, which the 'paused' picture expects to read as 5:12. Change the
 * number and that sentence together.
 */
const PAUSED = { paused: true, pausedForSeconds: 312, onAir: 'paused' } as const;

/**
 * The gap is told twice, as stoppedAt and beganAgainAt and again inside answerWanted, and the two
 * have to agree: lost 12 minutes ago, back 6 minutes ago. The null for onAir is needed, since
 * leaving it out would let the value from LIVE through.
 */
const QUESTION = {
  phase: 'resuming',
  onAir: null,
  stoppedAt: NOW - 12 * MINUTE,
  beganAgainAt: NOW - 6 * MINUTE,
  answerWanted: {
    because: 'slept',
    lostAtClock: NOW - 12 * MINUTE,
    backAtClock: NOW - 6 * MINUTE,
  },
} as const;

async function stopNow(page: Page): Promise<void> {
  await press(page, 'Stop the broadcast');
  await page.getByRole('dialog').waitFor();
  await page.waitForTimeout(600);
  await press(page, 'Stop now');
}

/**
 * The pattern matches anywhere in the button's name, so words before or after it make no
 * difference.
 */
const toTheRecordings = async (page: Page) => {
  await page.getByRole('button', { name: /recordings to look at/ }).click();
};

/**
 * allPictures gathers this export by its name, and the keys become the names of the pictures.
 */
export const pictures: Pictures = {
  'on-air': {
    ...showing(live(), 'On air', ON_AIR_WORDS.holdToMute, 'Pause', 'Stop the broadcast'),
    isForLowWindows: true,
  },
  'on-air-stop': showing(
    live({}, (page) => openACountdown(page, 'Stop the broadcast')),
    'Carry on broadcasting',
    'Stop now',
  ),
  'on-air-not-stopped': showing(
    live({}, async (page) => {
      // The refusal has to be in place before the stop is pressed, or the stop would get the usual
      // answer.
      await tellTheStandIn(page, 'answer', 'stop', { ok: false, message: 'Not now.' });
      await stopNow(page);
      await page.getByText('could not be stopped').waitFor();
    }),
    MESSAGE_COULD_NOT_STOP,
    'Stop the broadcast',
  ),
  'on-air-unconfirmed': showing(
    live(
      {
        unconfirmedSince: NOW - 5 * MINUTE,
        stoppedAt: NOW - 9 * MINUTE,
        beganAgainAt: NOW - 5 * MINUTE,
      },
      (page) => press(page, 'Stop the broadcast'),
    ),
    'It was still going on: stop, and keep the recording',
    'It had ended: stop, and leave that recording out',
    'Do not stop',
  ),
  'on-air-listeners': live({}, async (page) => {
    const listeners = page.getByRole('button', { name: /listeners now/ });
    await listeners.click();
  }),
  'on-air-not-reaching': showing(
    live({ onAir: 'notReaching', forSeconds: 20 }),
    BROWSER_RELAY_WORDS.linkConnected,
    'Stop the broadcast',
  ),
  'on-air-adjournment-sound': showing(
    live({ adjournmentSound: true }),
    ON_AIR_WORDS.adjournmentSound,
    'Stop the broadcast',
  ),
  'on-air-not-public': showing(
    {
      ...live(),
      // onAir sets public to true, so it has to run first; the other way round the flag would be
      // overwritten.
      council(council) {
        onAir(council);
        councilIn(council.store, COUNCIL).public = false;
      },
    },
    JUDGEMENT_IN_WORDS.notPublic,
    'Stop the broadcast',
  ),
  'on-air-stream-not-stopped': showing(
    {
      ...live(),
      async goThere(page, { store, vorbels }) {
        const council = councilIn(store, COUNCIL);
        // The flag falls inside the function, so when the answer is made and not when it is
        // scripted. The reply reports success, yet says with pushPublish that the stream was not
        // ended.
        const answer = () => {
          council.public = false;
          return { body: { success: 1, pushPublish: false } };
        };
        vorbels.script('POST /ctrl/changepublicbroadcast', { answer });
        // An earlier run of these steps leaves public false. It is raised again and the page
        // reloaded, so that the switch found next is on; asking for a checked one makes the press
        // wait for that.
        council.public = true;
        await page.reload();
        await page.getByRole('switch', { name: 'Public broadcast', checked: true }).press('Space');
        await page.getByText(MESSAGE_PUBLIC_OFF_STREAM_NOT_STOPPED).waitFor();
      },
    },
    'On air',
    MESSAGE_PUBLIC_OFF_STREAM_NOT_STOPPED,
    'Stop the broadcast',
  ),
  'on-air-silenced': showing(
    live({ warnings: ['silenced'] }),
    'On air',
    warningInWords('silenced', 'computer', false) ?? '',
    'Stop the broadcast',
  ),
  'on-air-microphone-blocked': showing(
    live({ warnings: ['microphoneBlocked'] }),
    'On air',
    warningInWords('microphoneBlocked', 'computer', false) ?? '',
    'Stop the broadcast',
  ),
  'on-air-unplugged': showing(
    live({
      warnings: ['inputUnplugged', 'notRecording', 'batteryLow'],
      inputInUse: 0,
      onBattery: true,
      batteryPercent: 9,
    }),
    'On air',
    warningInWords('inputUnplugged', 'computer', false) ?? '',
    'Stop the broadcast',
  ),
  'on-air-agenda': live({}, async (page) => {
    const tab = page.getByRole('tab', { name: 'Agenda' });
    // isVisible answers at once, where a click would wait for a tab that is not shown until it
    // timed out. Without a visible tab the item is started straight away.
    if (await tab.isVisible()) await tab.click();
    await page.getByRole('button', { name: 'Start this item: 2' }).click();
  }),
  paused: showing(
    live(PAUSED),
    JUDGEMENT_IN_WORDS.paused,
    'Paused for 5:12',
    'Resume',
    'Stop the broadcast',
  ),
  'paused-not-resumed': showing(
    {
      ...live(PAUSED, (page) => press(page, 'Resume')),
      // The council is on air, but each reading of its control row is answered with a 503,
      // arranged before Resume is pressed.
      council(council) {
        onAir(council);
        council.vorbels.script('GET /info/ctrl/:council', { answer: { status: 503 } });
      },
      isForLowWindows: true,
    },
    MESSAGE_STILL_PAUSED,
    'Stop the broadcast',
  ),
  'connection-lost': showing(
    live({ link: 'retrying', onAir: 'notReaching', lostAt: NOW - 20_000, attempt: 3 }),
    'Reconnecting',
    'Listeners are not hearing the meeting.',
    'Stop the broadcast',
  ),
  question: showing(live(QUESTION), 'Carry on broadcasting', 'The meeting is over'),
  'question-over': showing(
    live({ ...QUESTION, unconfirmedSince: NOW - 6 * MINUTE }, (page) =>
      press(page, 'The meeting is over'),
    ),
    'It was still going on: stop, and keep the recording',
    'Do not stop',
  ),
  'on-air-another-system': {
    inView: ['Stop the broadcast'],
    signedInAs: 1,
    desktop: {},
    council: onAir,
    // The choice is written to the page's storage and then the page is reloaded, so that it starts
    // up with that choice already made.
    async goThere(page) {
      await page.evaluate('localStorage.setItem("sound-from", "anotherSystem")');
      await page.reload();
      await page.getByText('Incoming stream').waitFor();
    },
  },
  'busy-before-sign-in': {
    desktop: { status: LIVE },
    // Nobody is signed in here, while the desktop reports a broadcast. The level starts only after
    // the button has been pressed.
    async goThere(page) {
      await page.getByRole('button', { name: "Stop this device's broadcast" }).click();
      await hearTheRoom(page);
    },
  },
  'recording-only': {
    ...live(),
    inView: ['Stop recording'],
    desktop: { status: { ...HERE, phase: 'recordingOnly', meetingId: 0, meetingTitle: null } },
    // This status has no meeting title, so the wait is for the button and not for the heading that
    // live looks for.
    async goThere(page) {
      await page.getByRole('button', { name: 'Stop recording' }).waitFor();
      await hearTheRoom(page);
    },
  },
  'other-council': {
    ...live(),
    desktop: { status: { ...LIVE, council: 'harrowmere' } },
    goThere: (page) => page.getByText('for another council').waitFor(),
  },
  stopping: showing(
    {
      ...live({}, async (page) => {
        await stopNow(page);
        // The desktop reports that it has ended while the council's own stop is scripted as
        // silent. In 'stopped' the same two steps run without that script, and the page gets as
        // far as saying that the stop has arrived.
        await tellTheStandIn(page, 'status', { phase: 'idle', ended: 'stopped' });
      }),
      council(council) {
        onAir(council);
        council.vorbels.script('POST /ctrl/stop', { answer: {}, delivery: 'silent' });
      },
    },
    'Stopping the broadcast…',
  ),
  stopped: showing(
    live({}, async (page) => {
      await stopNow(page);
      await tellTheStandIn(page, 'status', { phase: 'idle', ended: 'stopped' });
      await page.getByText('Ondraval has the stop').waitFor();
    }),
    'Approve and publish',
    'Back to the meetings',
  ),
  recordings: {
    signedInAs: 1,
    desktop: { recordings: RECORDINGS },
    // A click refuses to choose between two matches, so RECORDINGS has to lead to just one button
    // of each name at the time it is pressed.
    async goThere(page) {
      await toTheRecordings(page);
      await page.getByRole('button', { name: 'Send it anyway' }).click();
      await page.getByRole('button', { name: 'Choose its meeting' }).click();
    },
  },
};
