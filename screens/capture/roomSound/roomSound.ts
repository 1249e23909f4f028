/**
 * Takes the room's sound from a browser's microphone, measures its level, and records it in chunks.
 */
import type { StopListening } from '../../../protocol/bridge.ts';
import type { CaptureLevel } from '../../../protocol/captureProtocol.ts';
import { type Timers, every, settledWithin } from '../../../tools/timers.ts';
import { type Microphone, microphoneInUse, offeredMicrophones } from './microphones.ts';
import { type PassedOn, SILENCE, type SoundGraph, createSoundGraph } from './soundGraph.ts';

export type RoomSound = {
  /**
   * Opens a microphone; with null, the browser chooses. Fails with the browser's error, or with one
   * of the two named below.
   */
  open(microphone: string | null): Promise<void>;
  /**
   * Begins without a microphone, as a meeting on air can't wait for one. Its state is "ended" until
   * `useInput` opens one.
   */
  openWithoutAMicrophone(): void;
  startRecording(take: (sound: Uint8Array) => void): void;
  passOn(settings: PassedOn): void;
  /** False when the adjournment sound can't be loaded. */
  adjournmentSoundReady(): Promise<boolean>;
  useInput(microphone: string | null): Promise<void>;
  inputs(): Promise<Microphone[]>;
  microphone(): MicrophoneState;
  inputInUse(): Promise<string | null>;
  onInputsChange(listener: () => void): StopListening;
  level(): CaptureLevel;
  /** Ends the recording, and settles once every chunk has been passed on. */
  finish(): Promise<void>;
};

export type MicrophoneState = 'open' | 'silent' | 'ended';

export type RoomSoundParts = {
  devices: MediaDevices;
  createContext(): AudioContext;
  createRecorder(stream: MediaStream): MediaRecorder;
  fetchTheAdjournmentSound(): Promise<ArrayBuffer>;
  timers: Timers;
};

/** The names of two errors that can occur beside the browser's own. */
export const SOUND_NOT_STARTED = 'SoundNotStarted';
export const MICROPHONE_NOT_TAKEN = 'MicrophoneNotTaken';

const RECORDED_EVERY_MILLISECONDS = 1000;
const STARTED_WITHIN_MILLISECONDS = 3000;
const SUSPENDED_WITHIN_MILLISECONDS = 500;
const LOOKED_AT_EVERY_MILLISECONDS = 1000;
/** The browser must not change the sound, as the chamber's mixer has already done so. */
const AS_IT_COMES = { echoCancellation: false, noiseSuppression: false, autoGainControl: false };

export function createRoomSound(parts: RoomSoundParts): RoomSound {
  const { devices, timers } = parts;
  let graph: SoundGraph | null = null;
  let stopLooking: StopListening | null = null;
  let isStartingAgain = false;
  let microphone: MediaStream | null = null;
  let passedOn: PassedOn = { gateOpen: false, adjournmentSound: false };
  let loading: Promise<boolean> | null = null;
  let recorder: MediaRecorder | null = null;
  let delivered = Promise.resolve();
  let changed = Promise.resolve();
  let finished: Promise<void> | null = null;

  function takeMicrophone(deviceId: string | null): Promise<MediaStream> {
    const which = deviceId === null ? {} : { deviceId: { exact: deviceId } };
    return devices.getUserMedia({ audio: { ...AS_IT_COMES, ...which } });
  }

  const isRunning = () => graph?.context.state === 'running';

  /**
   * Starts the sound again. A browser can halt it, for example when the computer sleeps or the
   * sound service fails, and the rest of the meeting would be silent. Trying has no effect while
   * the service is away. After a failed try, the sound starts only if it is suspended first.
   */
  async function startAgain(): Promise<void> {
    if (graph === null || isStartingAgain || isRunning()) return;
    const { context } = graph;
    isStartingAgain = true;
    await settledWithin(timers, SUSPENDED_WITHIN_MILLISECONDS, context.suspend());
    await settledWithin(timers, STARTED_WITHIN_MILLISECONDS, context.resume());
    isStartingAgain = false;
  }

  async function changeTheMicrophone(deviceId: string | null): Promise<void> {
    const taken = await takeMicrophone(deviceId);
    if (graph === null) {
      letGoOf(taken);
      return;
    }
    try {
      graph.hear(taken);
    } catch (failure) {
      letGoOf(taken);
      throw failure;
    }
    letGoOf(microphone);
    microphone = taken;
    graph.passOn(passedOn);
    // Some browsers run a page's sound only once it has a microphone.
    await startAgain();
  }

  function hold(built: SoundGraph): void {
    graph = built;
    stopLooking = every(timers, LOOKED_AT_EVERY_MILLISECONDS, () => void startAgain());
  }

  async function loadTheAdjournmentSound(): Promise<boolean> {
    try {
      if (graph === null) return false;
      const { context } = graph;
      graph.holdAdjournmentSound(
        await context.decodeAudioData(await parts.fetchTheAdjournmentSound()),
      );
      return true;
    } catch {
      return false;
    }
  }

  function passOn(settings: PassedOn): void {
    passedOn = { ...settings };
    graph?.passOn(passedOn);
  }

  async function finish(): Promise<void> {
    passOn({ gateOpen: false, adjournmentSound: false });
    const recording = recorder;
    if (recording && recording.state !== 'inactive') {
      await new Promise((stopped) => {
        recording.addEventListener('stop', stopped, { once: true });
        recording.stop();
      });
    }
    await delivered;
    stopLooking?.();
    letGoOf(microphone);
    microphone = null;
    const { context } = graph ?? {};
    graph = null;
    await context?.close().catch(() => {});
  }

  return {
    async open(deviceId) {
      const taken = await takeMicrophone(deviceId);
      let context: AudioContext | null = null;
      try {
        context = parts.createContext();
        const built = createSoundGraph(context);
        built.hear(taken);
        await settledWithin(timers, STARTED_WITHIN_MILLISECONDS, context.resume());
        if (context.state !== 'running') {
          throw namedError(SOUND_NOT_STARTED, `The browser left the sound ${context.state}`);
        }
        microphone = taken;
        hold(built);
      } catch (failure) {
        letGoOf(taken);
        await context?.close().catch(() => {});
        const isNotTaken = failure instanceof Error && failure.name === 'NotSupportedError';
        throw isNotTaken ? namedError(MICROPHONE_NOT_TAKEN, failure.message) : failure;
      }
    },
    openWithoutAMicrophone: () => hold(createSoundGraph(parts.createContext())),
    startRecording(take) {
      if (graph === null) return;
      recorder = parts.createRecorder(graph.recorded);
      recorder.addEventListener('dataavailable', ({ data }) => {
        if (data.size === 0) return;
        const hand = async () => take(new Uint8Array(await data.arrayBuffer()));
        // Chunks are passed on in order, although a later one may be read sooner.
        delivered = delivered.then(hand).catch(() => {});
      });
      recorder.start(RECORDED_EVERY_MILLISECONDS);
    },
    passOn,
    async adjournmentSoundReady() {
      loading ??= loadTheAdjournmentSound();
      const isReady = await loading;
      if (!isReady) loading = null;
      return isReady;
    },
    useInput(deviceId) {
      // Changes are made one after another. Otherwise the microphone that opens last would win, and
      // not the one chosen last.
      const change = changed.then(() => changeTheMicrophone(deviceId));
      changed = change.catch(() => {});
      return change;
    },
    inputs: async () => offeredMicrophones(await devices.enumerateDevices()),
    microphone() {
      const track = trackOf(microphone);
      if (!track || track.readyState === 'ended') return 'ended';
      return track.muted || !isRunning() ? 'silent' : 'open';
    },
    async inputInUse() {
      const settings = trackOf(microphone)?.getSettings();
      return settings ? microphoneInUse(settings, await devices.enumerateDevices()) : null;
    },
    onInputsChange(listener) {
      devices.addEventListener('devicechange', listener);
      return () => devices.removeEventListener('devicechange', listener);
    },
    // While the sound is halted, the meter would stay at its last level.
    level: () => (graph !== null && isRunning() ? graph.level() : SILENCE),
    finish: () => (finished ??= finish()),
  };
}

function trackOf(stream: MediaStream | null): MediaStreamTrack | undefined {
  return stream?.getTracks()[0];
}

/** Stops every track, as the browser shows the microphone as in use until then. */
function letGoOf(stream: MediaStream | null): void {
  for (const track of stream?.getTracks() ?? []) track.stop();
}

function namedError(name: string, message: string): Error {
  return Object.assign(new Error(message), { name });
}
