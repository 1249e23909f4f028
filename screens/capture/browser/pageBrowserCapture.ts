/** The browser capture that everything on this page shares. */
import adjournmentSound from '../../../sounds/adjournment48.wav?no-inline';
import { claimForThisTab } from '../../device/claimForThisTab.ts';
import { createQuietTexts } from '../../device/storage/quietTexts.ts';
import { askBeforeThePageIsLeft } from '../../device/askBeforeThePageIsLeft.ts';
import { realTimers } from '../../../tools/timers.ts';
import { currentSessionToken } from '../../vorbels/client/currentSessionToken.ts';
import { RECORDED_SOUND_TYPE } from '../browserSupport.ts';
import type { DeviceCapture } from '../deviceCapture.ts';
import { createRelayLink } from '../relay/relayLink.ts';
import { captureRelayAddress, openRelaySocket } from '../relay/relaySocket.ts';
import { type RoomSound, createRoomSound } from '../roomSound/roomSound.ts';
import { createBrowserCapture } from './browserCapture.ts';

const SAMPLES_A_SECOND = 48_000;
const RECORDED_BITS_A_SECOND = 64_000;

let made: DeviceCapture | null = null;

export function pageBrowserCapture(): DeviceCapture {
  made ??= createBrowserCapture({
    timers: realTimers,
    now: Date.now,
    monotonicNow: () => performance.now(),
    createRoomSound: roomSoundOfThisBrowser,
    createLink: (hello, listener) =>
      createRelayLink({
        address: captureRelayAddress(),
        hello,
        currentToken: currentSessionToken,
        listener,
        openSocket: openRelaySocket,
        timers: realTimers,
      }),
    newBroadcastId: () => crypto.randomUUID(),
    preferences: createQuietTexts(() => window.localStorage),
    tab: createQuietTexts(() => window.sessionStorage),
    askBeforeThePageIsLeft,
    claimForThisTab,
  });
  return made;
}

function roomSoundOfThisBrowser(): RoomSound {
  return createRoomSound({
    devices: navigator.mediaDevices,
    createContext: () => new AudioContext({ sampleRate: SAMPLES_A_SECOND }),
    createRecorder: (stream) =>
      new MediaRecorder(stream, {
        mimeType: RECORDED_SOUND_TYPE,
        audioBitsPerSecond: RECORDED_BITS_A_SECOND,
      }),
    async fetchTheAdjournmentSound() {
      const response = await fetch(adjournmentSound);
      if (!response.ok) throw new Error(`The sound's server answered ${response.status}`);
      return response.arrayBuffer();
    },
    timers: realTimers,
  });
}
