/**
 * What the officer puts in the room's place while the meeting is live: the pause, Mute and the
 * adjournment sound. It is sent and recorded as the room is, so that no recording breaks for it.
 */
import type { CaptureAnswer } from '../../../../protocol/captureProtocol.ts';
import { notePause } from '../../../recordings/noteOperations.ts';
import { MESSAGE_NO_ADJOURNMENT_SOUND, TAKEN, refuse } from '../answers.ts';
import { cancelTheLetGo, flagsChanged, writeTheNotes } from '../broadcastSteps.ts';
import type { BroadcastUnderWay } from '../broadcastUnderWay.ts';
import type { Host } from '../host.ts';

/** The screens say every half second that Mute is held; their word that it is let go can be lost. */
const MUTE_LET_GO_AFTER_MILLISECONDS = 1500;

export function pause(host: Host, under: BroadcastUnderWay): CaptureAnswer {
  const { log } = host.parts;
  if (under.paused !== null) {
    log('asked to pause while paused already: nothing more');
    return TAKEN;
  }
  const atClock = host.parts.wallClockMilliseconds();
  under.paused = { ticksSince: 0, atClock, byThisCapture: true };
  noteThePause(under, atClock);
  under.sound.lowLevel.forget();
  log('paused: silence is sent and kept in place of the room');
  flagsChanged(host, under);
  return TAKEN;
}

export function endThePause(
  host: Host,
  under: BroadcastUnderWay,
  startedAgain: boolean,
): CaptureAnswer {
  const { log } = host.parts;
  if (under.paused === null) {
    log('asked to end the pause while not paused: nothing done');
    return TAKEN;
  }
  under.paused = null;
  under.ticksSinceThePauseEnded = 0;
  // On air comes back only on what vorbels says from now on.
  under.lastStreamAnswer = null;
  under.rowQuestionsBeforeThePauseEnded = under.watch.rowQuestionsAsked();
  if (startedAgain) under.sinceGoingLive.timesVorbelsDroppedTheMeeting += 1;
  noteThePause(under, null);
  const asItsOwn = ', and vorbels started the meeting again as a broadcast of its own';
  log(`the pause has ended${startedAgain ? asItsOwn : ''}`);
  flagsChanged(host, under);
  return TAKEN;
}

/** The pause alone is noted: a meeting carried on after a loss is still paused. */
function noteThePause(under: BroadcastUnderWay, atClock: number | null): void {
  if (under.recording === null) return;
  notePause(under.recording.notes, atClock);
  void writeTheNotes(under);
}

export function holdMute(host: Host, under: BroadcastUnderWay): CaptureAnswer {
  const now = host.parts.monotonicMilliseconds();
  const held = under.muteHeld;
  const gap = held && Math.max(now - held.lastAt, held.largestGap ?? 0);
  under.muteHeld = { lastAt: now, largestGap: gap };
  cancelTheLetGo(under);
  under.muteLetGo = host.parts.after(MUTE_LET_GO_AFTER_MILLISECONDS, () => {
    under.muteLetGo = null;
    const isUnderWay = host.broadcast === under && under.endingBecause === null;
    if (isUnderWay && under.muted)
      letGoNow(host, under, ' after 1.5 s with no word that it is still held');
  });
  if (under.muted) return TAKEN;
  under.muted = true;
  host.parts.log('muted: silence is sent in place of the room while the button is held');
  flagsChanged(host, under);
  return TAKEN;
}

export function letGoOfMute(host: Host, under: BroadcastUnderWay): CaptureAnswer {
  if (under.muted) letGoNow(host, under, '');
  return TAKEN;
}

function letGoNow(host: Host, under: BroadcastUnderWay, how: string): void {
  cancelTheLetGo(under);
  const largestGap = under.muteHeld?.largestGap ?? null;
  under.muted = false;
  under.muteHeld = null;
  const gap = largestGap === null ? 'none, as it was held once' : `${Math.round(largestGap)} ms`;
  host.parts.log(`Mute let go${how}; largest gap between holds: ${gap}`);
  flagsChanged(host, under);
}

export function adjournmentSoundOn(host: Host, under: BroadcastUnderWay): CaptureAnswer {
  const { log, adjournmentSamples } = host.parts;
  if (adjournmentSamples === null) {
    const why = 'asked to play the adjournment sound, which this capture could not read: refused';
    return refuse(log, why, MESSAGE_NO_ADJOURNMENT_SOUND);
  }
  if (under.adjournmentSound) return TAKEN;
  under.adjournmentSound = true;
  const isSilenced = under.paused !== null || under.muted;
  log(
    `the adjournment sound is switched on${isSilenced ? ', heard once neither paused nor muted' : ''}`,
  );
  flagsChanged(host, under);
  return TAKEN;
}

export function adjournmentSoundOff(host: Host, under: BroadcastUnderWay): CaptureAnswer {
  if (!under.adjournmentSound) return TAKEN;
  under.adjournmentSound = false;
  host.parts.log('the adjournment sound is switched off');
  flagsChanged(host, under);
  return TAKEN;
}
