/**
 * The broadcasts of the person who is signed in, whichever page is open: this device's own, one
 * from another system, and the test broadcast. The other two follow this device's own.
 */
import type { DeviceCapture } from '../capture/deviceCapture.ts';
import type { VorbelsSession } from '../vorbels/client/vorbelsSession.ts';
import {
  type AnotherSystemBroadcast,
  createAnotherSystemBroadcast,
} from './anotherSystem/anotherSystemBroadcast.ts';
import { broadcastCallsFor } from './controller/broadcastCalls.ts';
import {
  type BroadcastController,
  createBroadcastController,
} from './controller/broadcastController.ts';
import type { BroadcastControllerParts, GivenByTheShell } from './controller/controllerParts.ts';
import { keepSoundFrom, readSoundFrom } from './soundFrom.ts';
import {
  type TestBroadcastController,
  createTestBroadcast,
} from './testBroadcast/testBroadcast.ts';

/**
 * `end` is for the whole set. The three parts depend on each other, so they are ended together and
 * in a fixed order.
 */
export type SignedInBroadcast = {
  thisDevice: BroadcastController;
  anotherSystem: AnotherSystemBroadcast;
  test: TestBroadcastController;
  end(): void;
};

/**
 * The council and the calls are left out because both are derived from `session`, so they can't
 * belong to different sign-ins.
 */
export type SignedInBroadcastParts = Omit<BroadcastControllerParts, 'council' | 'vorbels'> & {
  session: VorbelsSession;
  /** The capture of the installed app, as a browser can't send a test. */
  nativeCapture: DeviceCapture | null;
};

export function createSignedInBroadcast(
  parts: SignedInBroadcastParts,
  given: GivenByTheShell,
): SignedInBroadcast {
  const { session, timers, monotonicNow } = parts;
  const { council } = session;
  const vorbels = broadcastCallsFor(session);
  // Answers can arrive after the end. `checkSession` then does nothing, so a late failure doesn't
  // reach the shell.
  let hasEnded = false;
  const checkSession = () => {
    if (!hasEnded) given.checkSession(null);
  };
  // This must be made first, as the broadcast from another system takes some of its actions.
  const thisDevice = createBroadcastController({ ...parts, council, vorbels }, given);
  const anotherSystem = createAnotherSystemBroadcast({
    vorbels,
    thisDevice: thisDevice.actions.anotherSystem,
    readSoundFrom,
    keepSoundFrom,
    checkSession,
    timers,
    monotonicNow,
  });
  const test = createTestBroadcast({
    council,
    capture: parts.nativeCapture,
    checkTestBroadcast: vorbels.checkTestBroadcast,
    checkSession,
    timers,
  });

  // Passes this device's state on to the other two. `captureIdle` is null until the capture has
  // been heard, which keeps "not known" apart from "not idle".
  function follow(): void {
    const { meetings, capture, captureHeard, busy, captureNotAnswering } = thisDevice.state();
    anotherSystem.follow({
      meetings,
      captureIdle: captureHeard ? capture.phase === 'idle' : null,
    });
    test.follow({ capture, isInAStep: busy !== null, captureNotAnswering });
  }
  const stopFollowing = thisDevice.subscribe(follow);
  // Hands over the state as it is now, so the other two needn't wait for the first change.
  follow();

  return {
    thisDevice,
    anotherSystem,
    test,
    end() {
      // The flag is set and the following stopped before anything ends. State changes made while
      // ending then don't reach the other two, and `thisDevice`, whose actions one of them uses,
      // ends last.
      hasEnded = true;
      stopFollowing();
      test.pageLeft();
      anotherSystem.end();
      thisDevice.end();
    },
  };
}
