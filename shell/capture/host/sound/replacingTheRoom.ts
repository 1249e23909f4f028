/**
 * What the officer puts in the room's place while the meeting is live: the pause, Mute and the
 * adjournment sound. It is sent and recorded as the room is, so that no recording breaks for it.
 */
import type { CaptureAnswer } from '../../../../protocol/captureProtocol.ts';
import { notePause } from '../../../recordings/noteOperations.ts';
import { MESSAGE_NO_ADJOURNMENT_SOUND, TAKEN, refuse } from '../answers.ts';
import { cancelTheLetGo, flagsChanged, writeTheNotes } from '../broadcastSteps.ts';
import type { HostBroadcast } from '../broadcast/hostBroadcast.ts';
import type { Host } from '../host.ts';

/** The screens say every half second that Mute is held; their word that it is let go can be lost. */
const MUTE_LET_GO_AFTER_MILLISECONDS = 1500;

/**
 * A second press changes nothing, so the clock time and tick count of the first stay in force.
 */
export function pause(host: Host, broadcast: HostBroadcast): CaptureAnswer {
  const { log } = host.parts;
  if (broadcast.paused !== null) {
    log('asked to pause while paused already: nothing more');
    return TAKEN;
  }
  const atClock = host.parts.wallClockMilliseconds();
  broadcast.paused = { ticksSince: 0, atClock, byThisCapture: true };
  // The notes get the same reading of the clock as the broadcast in memory, so both agree on when
  // the pause began.
  noteThePause(broadcast, atClock);
  // A quiet spell before the pause must not be joined to one after it.
  broadcast.sound.lowLevel.forget();
  log('paused: silence is sent and kept in place of the room');
  flagsChanged(host, broadcast);
  return TAKEN;
}

export function endThePause(
  host: Host,
  broadcast: HostBroadcast,
  startedAgain: boolean,
): CaptureAnswer {
  const { log } = host.parts;
  if (broadcast.paused === null) {
    log('asked to end the pause while not paused: nothing done');
    return TAKEN;
  }
  broadcast.paused = null;
  broadcast.ticksSinceThePauseEnded = 0;
  // On air comes back only on what vorbels says from now on.
  broadcast.lastStreamAnswer = null;
  // Row answers carry their question's number, so this count parts the old from the new: with 7
  // asked by now, answers 1 to 7 belong to questions put during the pause or before it.
  broadcast.rowQuestionsBeforeThePauseEnded = broadcast.watch.rowQuestionsAsked();
  if (startedAgain) broadcast.sinceGoingLive.timesVorbelsDroppedTheMeeting += 1;
  noteThePause(broadcast, null);
  const asItsOwn = ', and vorbels started the meeting again as a broadcast of its own';
  log(`the pause has ended${startedAgain ? asItsOwn : ''}`);
  flagsChanged(host, broadcast);
  return TAKEN;
}

/** The pause alone is noted: a meeting carried on after a loss is still paused. */
function noteThePause(broadcast: HostBroadcast, atClock: number | null): void {
  if (broadcast.recording === null) return;
  notePause(broadcast.recording.notes, atClock);
  // Not awaited, so the answer to the officer does not wait for the disk.
  void writeTheNotes(broadcast);
}

/**
 * Called repeatedly while the button is held. Every call puts the deadline off to 1.5 s from now,
 * while the log line and the changed flags come with the first alone.
 */
export function holdMute(host: Host, broadcast: HostBroadcast): CaptureAnswer {
  const now = host.parts.monotonicMilliseconds();
  const held = broadcast.muteHeld;
  // Null at the first hold, as there is no gap yet. Holds at 1000, 1500 and 2300 ms give null, 500
  // and then 800.
  const gap = held && Math.max(now - held.lastAt, held.largestGap ?? 0);
  broadcast.muteHeld = { lastAt: now, largestGap: gap };
  // The timer of the hold before has to go first, or it would let go 1.5 s after that hold
  // although this one has come since.
  cancelTheLetGo(broadcast);
  broadcast.muteLetGo = host.parts.after(MUTE_LET_GO_AFTER_MILLISECONDS, () => {
    broadcast.muteLetGo = null;
    // The timer can fire when the host has moved on to another broadcast or this one is ending;
    // then nothing is let go.
    const isUnderWay = host.broadcast === broadcast && broadcast.endingBecause === null;
    if (isUnderWay && broadcast.muted)
      letGoNow(host, broadcast, ' after 1.5 s with no word that it is still held');
  });
  if (broadcast.muted) return TAKEN;
  broadcast.muted = true;
  host.parts.log('muted: silence is sent in place of the room while the button is held');
  flagsChanged(host, broadcast);
  return TAKEN;
}

/**
 * A release that comes after the timer has already let go finds nothing muted and is simply taken.
 */
export function letGoOfMute(host: Host, broadcast: HostBroadcast): CaptureAnswer {
  if (broadcast.muted) letGoNow(host, broadcast, '');
  return TAKEN;
}

function letGoNow(host: Host, broadcast: HostBroadcast, how: string): void {
  cancelTheLetGo(broadcast);
  // Read before muteHeld is cleared below, as the log line still needs it.
  const largestGap = broadcast.muteHeld?.largestGap ?? null;
  broadcast.muted = false;
  broadcast.muteHeld = null;
  const gap = largestGap === null ? 'none, as it was held once' : `${Math.round(largestGap)} ms`;
  host.parts.log(`Mute let go${how}; largest gap between holds: ${gap}`);
  flagsChanged(host, broadcast);
}

export function adjournmentSoundOn(host: Host, broadcast: HostBroadcast): CaptureAnswer {
  const { log, adjournmentSamples } = host.parts;
  if (adjournmentSamples === null) {
    const why = 'asked to play the adjournment sound, which this capture could not read: refused';
    return refuse(log, why, MESSAGE_NO_ADJOURNMENT_SOUND);
  }
  if (broadcast.adjournmentSound) return TAKEN;
  broadcast.adjournmentSound = true;
  // The switch is taken even while paused or muted; the log then says that the sound is not heard
  // yet.
  const isSilenced = broadcast.paused !== null || broadcast.muted;
  log(
    `the adjournment sound is switched on${isSilenced ? ', heard once neither paused nor muted' : ''}`,
  );
  flagsChanged(host, broadcast);
  return TAKEN;
}

export function adjournmentSoundOff(host: Host, broadcast: HostBroadcast): CaptureAnswer {
  if (!broadcast.adjournmentSound) return TAKEN;
  broadcast.adjournmentSound = false;
  host.parts.log('the adjournment sound is switched off');
  flagsChanged(host, broadcast);
  return TAKEN;
}
