/**
 * Connects the council's YouTube channel. People choose it on a page of Google's, which tells this
 * page nothing. So vorbels is asked every few seconds whether there is a channel now.
 */
import { every, type Timers } from '../../../tools/timers.ts';
import { orWasItDone } from '../../kit/state/changedByMany.ts';
import { createLatestAnswer } from '../../kit/state/latestAnswer.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import type { YouTubeConnection } from '../../vorbels/meetings/youTube.ts';
import { type ChangesRun, createChangeRunner } from '../../kit/state/changeRunner.ts';
import { failureText } from '../changes/failureText.ts';
import { LOADING, type ReadState } from '../reading/readState.ts';

export type ChannelConnectionState = {
  connection: ReadState<YouTubeConnection>;
  /**
   * Set while a channel is to be chosen on Google's page. `problem` says why vorbels could not be
   * asked last time.
   */
  waiting: { googlesPage: string; problem: string | null } | null;
  /** True when nobody chose a channel for so long that the page has stopped asking. */
  hasStoppedWaiting: boolean;
  /**
   * Titles of the meetings whose earlier videos can still be seen after the channel was
   * disconnected.
   */
  leftShowing: readonly string[];
  changes: ChangesRun;
};

export type ChannelConnection = Readable<ChannelConnectionState> & {
  tryAgain(): void;
  connect(): void;
  disconnect(): void;
  /** Removes the last refusal. */
  forget(): void;
  end(): void;
};

export type ChannelConnectionParts = {
  vorbels: {
    readYouTubeConnection(): Promise<YouTubeConnection>;
    connectYouTube(): Promise<string>;
    disconnectYouTube(): Promise<string[]>;
  };
  openInBrowser(address: string): void;
  checkSession(): void;
  timers: Timers;
  now(): number;
};

const ASKED_EVERY_MILLISECONDS = 3000;
const WAITED_AT_MOST_MILLISECONDS = 600_000;
const ONLY_ADMINS_CONNECT_CHANNELS = 'Only an Admin can connect or disconnect a channel';

export function isConnected({ channel }: YouTubeConnection): boolean {
  return channel !== null && !channel.mustConnectAgain;
}

export function createChannelConnection(parts: ChannelConnectionParts): ChannelConnection {
  const { vorbels } = parts;
  const runner = createChangeRunner({
    ...parts,
    inWords: (failure) => failureText(failure, parts.checkSession),
  });
  const latest = createLatestAnswer();
  const shown = createStore<ChannelConnectionState>({
    connection: LOADING,
    waiting: null,
    hasStoppedWaiting: false,
    leftShowing: [],
    changes: runner.state(),
  });
  const set = (changed: Partial<ChannelConnectionState>) =>
    shown.set({ ...shown.state(), ...changed });
  const stopFollowing = runner.subscribe(() => set({ changes: runner.state() }));
  let waitingSince = 0;
  let stopAsking: (() => void) | null = null;
  let isAsking = false;
  let hasEnded = false;

  /** Reads the channel. The answer to an earlier read is dropped, as it can be out of date. */
  function read(): void {
    const isOverdue = parts.now() - waitingSince > WAITED_AT_MOST_MILLISECONDS;
    isAsking = true;
    latest.to(
      vorbels.readYouTubeConnection(),
      (value) => {
        isAsking = false;
        set({ connection: { read: 'loaded', value } });
        const { waiting } = shown.state();
        if (waiting === null) return;
        if (isConnected(value) || isOverdue) stopWaiting(!isConnected(value));
        else set({ waiting: { ...waiting, problem: null } });
      },
      (failure) => {
        isAsking = false;
        const message = failureText(failure, parts.checkSession);
        const { waiting } = shown.state();
        if (waiting === null) set({ connection: { read: 'failed', message } });
        else if (isOverdue) stopWaiting(true);
        else set({ waiting: { ...waiting, problem: message } });
      },
    );
  }

  function waitFor(googlesPage: string): void {
    stopAsking?.();
    latest.forget();
    isAsking = false;
    waitingSince = parts.now();
    set({ waiting: { googlesPage, problem: null }, hasStoppedWaiting: false });
    // An answer can take longer than the time between two questions, and then the next one waits.
    stopAsking = every(parts.timers, ASKED_EVERY_MILLISECONDS, () => !isAsking && read());
  }

  function stopWaiting(hasStoppedWaiting: boolean): void {
    stopAsking?.();
    set({ waiting: null, hasStoppedWaiting });
  }

  async function connect(): Promise<void> {
    const googlesPage = await asAnAdmin(vorbels.connectYouTube());
    if (hasEnded) return;
    waitFor(googlesPage);
    parts.openInBrowser(googlesPage);
  }

  async function disconnect(): Promise<void> {
    const disconnected = asAnAdmin(vorbels.disconnectYouTube());
    const leftShowing = await orWasItDone(disconnected, async () => {
      return (await vorbels.readYouTubeConnection()).channel === null;
    });
    set({
      leftShowing: leftShowing ?? [],
      connection: withoutItsChannel(shown.state().connection),
    });
  }

  /**
   * Has the session checked when the person is no longer an Admin, as this page is for Admins only.
   */
  async function asAnAdmin<Answer>(change: Promise<Answer>): Promise<Answer> {
    try {
      return await change;
    } catch (failure) {
      const isRefused = failure instanceof VorbelsError && failure.status === 403;
      if (isRefused && failure.message === ONLY_ADMINS_CONNECT_CHANNELS) parts.checkSession();
      throw failure;
    }
  }

  read();
  return {
    state: shown.state,
    subscribe: shown.subscribe,
    tryAgain() {
      set({ connection: LOADING });
      read();
    },
    connect: () => runner.run('connect', connect, read),
    disconnect: () => runner.run('disconnect', disconnect, read),
    forget: runner.forget,
    end() {
      hasEnded = true;
      latest.forget();
      stopAsking?.();
      stopFollowing();
      runner.end();
    },
  };
}

function withoutItsChannel(
  connection: ChannelConnectionState['connection'],
): ChannelConnectionState['connection'] {
  if (connection.read !== 'loaded') return connection;
  return { read: 'loaded', value: { ...connection.value, channel: null } };
}
