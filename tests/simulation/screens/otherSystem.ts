/**
 * Plays the screens of a broadcast whose sound comes from another system, beside this device's own.
 */
import {
  createAnotherSystemBroadcast,
  type AnotherSystemBroadcast,
  type SoundFrom,
} from '../../../screens/broadcast/anotherSystem/anotherSystemBroadcast.ts';
import type { BroadcastBench } from '../../../testing/benches/broadcastBench.ts';

export type OtherSystem = {
  broadcast(): AnotherSystemBroadcast;
  /** Begins beside the controller that the bench has now. */
  begin(): void;
};

export function createOtherSystem(bench: BroadcastBench, now: () => number): OtherSystem {
  let soundFrom: SoundFrom = 'thisDevice';
  let broadcast = create();

  function create(): AnotherSystemBroadcast {
    const { controller, vorbels, timers } = bench;
    const created = createAnotherSystemBroadcast({
      vorbels,
      thisDevice: controller.actions.anotherSystem,
      readSoundFrom: () => Promise.resolve(soundFrom),
      keepSoundFrom: (chosen) => Promise.resolve(void (soundFrom = chosen)),
      checkSession: () => void bench.sessionChecks.push(null),
      timers,
      monotonicNow: now,
    });
    const follow = () => {
      const { meetings, capture, captureHeard } = controller.state();
      const captureIdle = captureHeard ? capture.phase === 'idle' : null;
      created.follow({ meetings, captureIdle });
    };
    controller.subscribe(follow);
    follow();
    return created;
  }

  return {
    broadcast: () => broadcast,
    begin() {
      broadcast.end();
      broadcast = create();
    },
  };
}
