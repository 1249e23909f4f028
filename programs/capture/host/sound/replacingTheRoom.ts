/**
 * What the officer puts in the room's place while the meeting is live: the pause, Mute and the
 * adjournment sound. It is sent and recorded as the room is, so that no recording breaks for it.
 */
import type { RoomReplacement } from '../../sound/soundPath.ts';
import type { CaptureAnswer } from '../../../../protocol/captureProtocol.ts';
import { notePause, noteTheAdjournmentSound } from '../../../recordings/noteOperations.ts';
import type { NotesOfARecording } from '../../../recordings/recordingNotes.ts';
import { MESSAGE_NO_ADJOURNMENT_SOUND, refuse, TAKEN } from '../answers.ts';
import { leaveThePauseOut } from '../broadcast/connectionAsTold.ts';
import { listenAfterThePause } from '../broadcast/heardFromVorbels.ts';
import type { HostBroadcast, InsteadOfTheRoom } from '../broadcast/hostBroadcast.ts';
import { writeTheNotes } from '../broadcast/recordingUnderWay.ts';
import { seeVorbelsDropTheMeeting } from '../broadcast/seenSinceGoingLive.ts';
import type { Host } from '../host.ts';
import { judgeWhatTheOfficerIsTold } from '../onAir/onAirAsTold.ts';
import { askVorbelsWhenTheBroadcastStarted } from '../onAir/startAtVorbels.ts';
import { tellTheScreens } from '../status.ts';

/** The screens say every half second that Mute is held; their word that it is let go can be lost. */
const MUTE_LET_GO_AFTER_MILLISECONDS = 1500;

export function pause(host: Host, broadcast: HostBroadcast): CaptureAnswer {
  const instead: InsteadOfTheRoom = broadcast.instead;
  const { log } = host.parts;
  if (instead.paused !== null) {
    log('asked to pause while paused already: nothing more');
    return TAKEN;
  }
  const atClock = host.parts.wallClockMilliseconds();
  instead.paused = { ticksSince: 0, atClock, byThisCapture: true };
  noteThePause(broadcast, atClock);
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
  const instead: InsteadOfTheRoom = broadcast.instead;
  const { log } = host.parts;
  if (instead.paused === null) {
    log('asked to end the pause while not paused: nothing done');
    return TAKEN;
  }
  const atClock = host.parts.wallClockMilliseconds();
  leaveThePauseOut(broadcast.connection, instead.paused.atClock, atClock);
  instead.paused = null;
  instead.ticksSinceThePauseEnded = 0;
  listenAfterThePause(broadcast.heard, broadcast.watch.rowQuestionsAsked());
  if (startedAgain) seeVorbelsDropTheMeeting(broadcast.sinceGoingLive);
  noteThePause(broadcast, null);
  askVorbelsWhenTheBroadcastStarted(broadcast);
  const asItsOwn = ', and vorbels started the meeting again as a broadcast of its own';
  log(`the pause has ended${startedAgain ? asItsOwn : ''}`);
  flagsChanged(host, broadcast);
  return TAKEN;
}

/** Noted as the adjournment sound is, so that a meeting carried on keeps the room off the air. */
function noteThePause(broadcast: HostBroadcast, atClock: number | null): void {
  if (broadcast.recording === null) return;
  notePause(broadcast.recording.notes, atClock);
  void writeTheNotes(broadcast);
}

/** For a meeting that was paused or adjourned when its capture was lost. */
export function keepReplacingTheRoom(
  host: Host,
  broadcast: HostBroadcast,
  { pausedAtClock, adjournmentSound }: NotesOfARecording,
): void {
  const instead: InsteadOfTheRoom = broadcast.instead;
  if (pausedAtClock !== null) {
    instead.paused = { ticksSince: 0, atClock: pausedAtClock, byThisCapture: false };
  }
  instead.adjournmentSound = adjournmentSound;
  replaceTheRoom(host, broadcast);
}

export function countTheTickOfThePause(broadcast: HostBroadcast): void {
  const instead: InsteadOfTheRoom = broadcast.instead;
  const { paused, ticksSinceThePauseEnded } = instead;
  if (paused !== null) instead.paused = { ...paused, ticksSince: paused.ticksSince + 1 };
  if (ticksSinceThePauseEnded !== null)
    instead.ticksSinceThePauseEnded = ticksSinceThePauseEnded + 1;
}

export function holdMute(host: Host, broadcast: HostBroadcast): CaptureAnswer {
  const instead: InsteadOfTheRoom = broadcast.instead;
  const now = host.parts.monotonicMilliseconds();
  const held = instead.muteHeld;
  const gap = held && Math.max(now - held.lastAt, held.largestGap ?? 0);
  instead.muteHeld = { lastAt: now, largestGap: gap };
  cancelTheLetGo(broadcast);
  instead.muteLetGo = host.parts.after(MUTE_LET_GO_AFTER_MILLISECONDS, () => {
    instead.muteLetGo = null;
    const isUnderWay = host.broadcast === broadcast && broadcast.ending.because === null;
    if (isUnderWay && instead.muted)
      letGoNow(host, broadcast, ' after 1.5 s with no word that it is still held');
  });
  if (instead.muted) return TAKEN;
  instead.muted = true;
  host.parts.log('muted: silence is sent in place of the room while the button is held');
  flagsChanged(host, broadcast);
  return TAKEN;
}

export function letGoOfMute(host: Host, broadcast: HostBroadcast): CaptureAnswer {
  if (broadcast.instead.muted) letGoNow(host, broadcast, '');
  return TAKEN;
}

function letGoNow(host: Host, broadcast: HostBroadcast, how: string): void {
  const instead: InsteadOfTheRoom = broadcast.instead;
  cancelTheLetGo(broadcast);
  const largestGap = instead.muteHeld?.largestGap ?? null;
  instead.muted = false;
  instead.muteHeld = null;
  const gap = largestGap === null ? 'none, as it was held once' : `${Math.round(largestGap)} ms`;
  host.parts.log(`Mute let go${how}; largest gap between holds: ${gap}`);
  flagsChanged(host, broadcast);
}

export function adjournmentSoundOn(host: Host, broadcast: HostBroadcast): CaptureAnswer {
  const instead: InsteadOfTheRoom = broadcast.instead;
  const { log, adjournmentSamples } = host.parts;
  if (adjournmentSamples === null) {
    const why = 'asked to play the adjournment sound, which this capture could not read: refused';
    return refuse(log, why, MESSAGE_NO_ADJOURNMENT_SOUND);
  }
  if (instead.adjournmentSound) return TAKEN;
  switchTheAdjournmentSound(broadcast, true);
  const isSilenced = instead.paused !== null || instead.muted;
  log(
    `the adjournment sound is switched on${isSilenced ? ', heard once neither paused nor muted' : ''}`,
  );
  flagsChanged(host, broadcast);
  return TAKEN;
}

export function adjournmentSoundOff(host: Host, broadcast: HostBroadcast): CaptureAnswer {
  if (!broadcast.instead.adjournmentSound) return TAKEN;
  switchTheAdjournmentSound(broadcast, false);
  host.parts.log('the adjournment sound is switched off');
  flagsChanged(host, broadcast);
  return TAKEN;
}

function switchTheAdjournmentSound(broadcast: HostBroadcast, isOn: boolean): void {
  const instead: InsteadOfTheRoom = broadcast.instead;
  instead.adjournmentSound = isOn;
  if (broadcast.recording === null) return;
  noteTheAdjournmentSound(broadcast.recording.notes, isOn);
  void writeTheNotes(broadcast);
}

export function replacementFor({ instead }: HostBroadcast): RoomReplacement {
  if (instead.paused !== null || instead.muted) return 'silence';
  return instead.adjournmentSound ? 'adjournmentSound' : null;
}

export function cancelTheLetGo(broadcast: HostBroadcast): void {
  const instead: InsteadOfTheRoom = broadcast.instead;
  instead.muteLetGo?.();
  instead.muteLetGo = null;
}

/** After a change of the pause, Mute or the adjournment sound. */
function flagsChanged(host: Host, broadcast: HostBroadcast): void {
  replaceTheRoom(host, broadcast);
  if (broadcast.phase === 'live') judgeWhatTheOfficerIsTold(host, broadcast);
  tellTheScreens(host);
}

function replaceTheRoom(host: Host, broadcast: HostBroadcast): void {
  const instead: InsteadOfTheRoom = broadcast.instead;
  const replacement = replacementFor(broadcast);
  if (replacement === instead.replacement) return;
  instead.replacement = replacement;
  host.core.replaceTheRoom(replacement);
}
