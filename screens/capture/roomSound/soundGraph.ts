/**
 * The way of the room's sound through the browser, to what is recorded:
 *
 *     microphone ─┬─ analyser (the meter)
 *                 └─ room ───────┐
 *     adjournment sound ─────────┴─ gate ── recorded
 *
 * The microphone can be changed at any time: what is recorded goes on without a break.
 */
import { type CaptureLevel, SILENCE_DECIBELS } from '../../../protocol/captureProtocol.ts';

/**
 * What listeners hear: nothing while the gate is closed, and otherwise the room or the adjournment
 * sound.
 */
export type PassedOn = { gateOpen: boolean; adjournmentSound: boolean };

export type SoundGraph = {
  readonly context: AudioContext;
  readonly recorded: MediaStream;
  /** Takes this microphone in place of the one before. */
  hear(microphone: MediaStream): void;
  passOn(settings: PassedOn): void;
  /** Stores the adjournment sound, which plays from the next `passOn` that asks for it. */
  holdAdjournmentSound(sound: AudioBuffer): void;
  level(): CaptureLevel;
};

const METERED_SAMPLES = 8192;

export function createSoundGraph(context: AudioContext): SoundGraph {
  const analyser = context.createAnalyser();
  analyser.fftSize = METERED_SAMPLES;
  const samples = new Float32Array(METERED_SAMPLES);
  const room = context.createGain();
  const adjournment = context.createGain();
  const gate = context.createGain();
  const destination = context.createMediaStreamDestination();
  adjournment.gain.value = 0;
  gate.gain.value = 0;
  room.connect(gate);
  adjournment.connect(gate);
  gate.connect(destination);

  let microphone: AudioNode | null = null;
  let adjournmentSound: AudioBuffer | null = null;
  let player: AudioBufferSourceNode | null = null;

  function playTheAdjournmentSound(): void {
    if (player !== null || adjournmentSound === null) return;
    player = context.createBufferSource();
    player.buffer = adjournmentSound;
    player.loop = true;
    player.connect(adjournment);
    player.start();
  }

  function set({ gain }: GainNode, isOpen: boolean): void {
    gain.setValueAtTime(isOpen ? 1 : 0, context.currentTime);
  }

  return {
    context,
    recorded: destination.stream,
    hear(stream) {
      const source = context.createMediaStreamSource(stream);
      microphone?.disconnect();
      microphone = source;
      source.connect(analyser);
      source.connect(room);
    },
    passOn({ gateOpen, adjournmentSound: isPlaying }) {
      if (isPlaying) {
        playTheAdjournmentSound();
      } else {
        player?.stop();
        player?.disconnect();
        player = null;
      }
      set(room, !isPlaying);
      set(adjournment, isPlaying);
      set(gate, gateOpen);
    },
    holdAdjournmentSound: (sound) => void (adjournmentSound = sound),
    level() {
      analyser.getFloatTimeDomainData(samples);
      return levelOf(samples);
    },
  };
}

export const SILENCE: CaptureLevel = { peak: SILENCE_DECIBELS, average: SILENCE_DECIBELS };

export function levelOf(samples: Float32Array): CaptureLevel {
  let peak = 0;
  let squares = 0;
  for (const sample of samples) {
    peak = Math.max(peak, Math.abs(sample));
    squares += sample * sample;
  }
  return { peak: toDecibels(peak), average: toDecibels(Math.sqrt(squares / samples.length)) };
}

function toDecibels(value: number): number {
  return value > 0 ? Math.max(20 * Math.log10(value), SILENCE_DECIBELS) : SILENCE_DECIBELS;
}
