/**
 * Keeps a broadcast's microphone open. If it is unplugged or taken away, the officer is told, and
 * it is opened again as soon as it is back.
 */
import type { StopListening } from '../../../protocol/bridge.ts';
import type { QuietTexts } from '../../device/storage/quietTexts.ts';
import type { Microphone } from '../roomSound/microphones.ts';
import type { MicrophoneState, RoomSound } from '../roomSound/roomSound.ts';

export type MicrophoneKeeper = {
  /** Fails with the same errors as the room's sound. */
  open(): Promise<void>;
  /**
   * Opens the microphone for a meeting that is on air. Settles once a microphone was asked for; if
   * there was none, `look` goes on trying.
   */
  openAgain(): Promise<void>;
  /** Begins to watch the microphone. */
  follow(): void;
  /** Must be called every second. */
  look(): void;
  /** Null lets the browser choose. */
  choose(deviceId: string | null): Promise<void>;
  now(): MicrophoneNow;
  end(): void;
};

export type MicrophoneNow = {
  offered: readonly Microphone[];
  /** The id of the chosen microphone. Null while the browser chooses. */
  chosen: string | null;
  /** The id of the microphone in use. Null when the browser doesn't say. */
  inUse: string | null;
  state: MicrophoneState;
  /** True while the microphone is unplugged. */
  isGone: boolean;
};

export type MicrophoneKeeperParts = {
  sound: RoomSound;
  /** Stores the chosen microphone by its name, as its id can change. */
  preferences: QuietTexts;
  changed: () => void;
};

const REMEMBERED_AS = 'ondraval-browser-input';
const LOOKS_BETWEEN_TRIES = 4;

export function createMicrophoneKeeper(parts: MicrophoneKeeperParts): MicrophoneKeeper {
  const { sound, preferences, changed } = parts;
  let offered: readonly Microphone[] = [];
  let chosen: string | null = null;
  let inUse: string | null = null;
  let state: MicrophoneState = 'open';
  let isGone = false;
  let looksToTheNextTry = 0;
  let isReopening = false;
  let isAskedAgain = false;
  let choicesUnderWay = 0;
  let stopFollowing: StopListening | null = null;
  let isOver = false;

  async function noteWhatIsInUse(otherwise: string | null): Promise<void> {
    inUse = (await sound.inputInUse().catch(() => null)) ?? otherwise;
  }

  const wanted = () => chosen ?? inUse;

  function remembered(): string | null {
    const name = preferences.read(REMEMBERED_AS);
    return offered.find((one) => one.name === name)?.deviceId ?? null;
  }

  function noteWhatIsOffered(listed: readonly Microphone[]): void {
    offered = listed;
    if (wanted() === null) chosen = remembered();
    // A browser that doesn't allow the microphone lists none, and only asks for the permission again
    // when one is wanted.
    const isAllowed = listed.length > 0;
    isGone =
      isAllowed && wanted() !== null && !listed.some(({ deviceId }) => deviceId === wanted());
  }

  async function tryToReopen(): Promise<void> {
    noteWhatIsOffered(await sound.inputs());
    // A choice that the officer makes at this moment must not be undone.
    if (isOver || isGone || choicesUnderWay > 0) return;
    const again = wanted();
    await sound.useInput(again);
    state = sound.microphone();
    await noteWhatIsInUse(again);
  }

  async function reopen(): Promise<void> {
    if (isReopening) {
      isAskedAgain = true;
      return;
    }
    isReopening = true;
    looksToTheNextTry = LOOKS_BETWEEN_TRIES;
    await tryToReopen().catch(() => {});
    isReopening = false;
    if (isOver) return;
    changed();
    const isWanted = isAskedAgain && (isGone || state === 'ended');
    isAskedAgain = false;
    if (isWanted) void reopen();
  }

  async function takeTheChange(): Promise<void> {
    const wasGone = isGone;
    noteWhatIsOffered(await sound.inputs());
    if (isOver) return;
    state = sound.microphone();
    if ((wasGone && !isGone) || state === 'ended') void reopen();
  }

  async function devicesChanged(): Promise<void> {
    await takeTheChange().catch(() => {});
    if (!isOver) changed();
  }

  return {
    async open() {
      offered = await sound.inputs();
      chosen = remembered();
      await sound.open(chosen);
      // The browser gives the microphones' names only once one of them is allowed.
      offered = await sound.inputs();
      await noteWhatIsInUse(chosen);
      state = sound.microphone();
    },
    openAgain() {
      sound.openWithoutAMicrophone();
      state = 'ended';
      return reopen();
    },
    follow: () => void (stopFollowing = sound.onInputsChange(() => void devicesChanged())),
    look() {
      if (isReopening || choicesUnderWay > 0) return;
      state = sound.microphone();
      if (state !== 'ended') looksToTheNextTry = 0;
      else if (looksToTheNextTry > 0) looksToTheNextTry -= 1;
      else void reopen();
    },
    async choose(deviceId) {
      choicesUnderWay += 1;
      try {
        await sound.useInput(deviceId);
        chosen = deviceId;
        await noteWhatIsInUse(deviceId);
        state = sound.microphone();
        isGone = false;
        looksToTheNextTry = 0;
      } finally {
        choicesUnderWay -= 1;
      }
      const name = offered.find((one) => one.deviceId === deviceId)?.name;
      if (name === undefined) preferences.forget(REMEMBERED_AS);
      else preferences.keep(REMEMBERED_AS, name);
    },
    now: () => ({ offered, chosen, inUse, state, isGone }),
    end() {
      isOver = true;
      stopFollowing?.();
    },
  };
}
