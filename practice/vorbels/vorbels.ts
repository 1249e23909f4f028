/**
 * A small vorbels on this computer. It answers truthfully from its store; a script on a route makes
 * it lie, stall or send slowly.
 */
import {
  type Council,
  type SignedIn,
  type Store,
  councilIn,
  emptyStore,
} from '../council/store.ts';
import {
  type ScriptedServer,
  type ScriptedServerOptions,
  startScriptedServer,
} from '../http/scriptedServer.ts';
import { type RecordsBroadcasts, broadcastRoutes } from './broadcast.ts';
import { councilRoutes } from './councils.ts';
import { editingRoutes } from './editing.ts';
import { meetingsRoutes } from './meetings.ts';
import { peopleRoutes } from './people.ts';
import { signInRoutes } from './signIn.ts';
import { statisticsRoutes } from './statistics.ts';
import { type StreamsOptions, lookAtTheStreams } from './streams.ts';
import type { Workshop } from './workshop.ts';
import { youTubeRoutes } from './youTube.ts';

export type { Council } from '../council/store.ts';

export type Vorbels = ScriptedServer & {
  readonly store: Store;
  /** Finds the council, or makes an empty one. Its fields may be changed at any time. */
  council(name: string): Council;
  /** Who is signed in, by session token. Nobody is at first. */
  readonly signedIn: Map<string, SignedIn>;
};

export type VorbelsOptions = Omit<ScriptedServerOptions, 'routes'> &
  StreamsOptions & {
    /** What vorbels knows at the start. By default it knows nothing. */
    store?: Store;
    recorder?: RecordsBroadcasts;
    /** Without a workshop, no recording can be edited. */
    workshop?: Workshop;
  };

const noWorkshop = () => Promise.reject(new Error('there is no workshop'));
const NO_WORKSHOP: Workshop = {
  cut: noWorkshop,
  pausesOf: noWorkshop,
  keyFramesOf: noWorkshop,
  makeTheWaveform: noWorkshop,
  sentenceMilliseconds: 0,
};

export async function startVorbels(options: VorbelsOptions = {}): Promise<Vorbels> {
  const { store = emptyStore(), recorder = null, workshop = NO_WORKSHOP } = options;
  const isOnAir = (name: string) => (store.councils.get(name)?.action ?? 'offline') !== 'offline';
  const routes = {
    ...signInRoutes(store),
    ...broadcastRoutes(store, lookAtTheStreams(options, isOnAir), recorder),
    ...meetingsRoutes(store),
    ...editingRoutes(store, workshop),
    ...peopleRoutes(store),
    ...youTubeRoutes(store),
    ...statisticsRoutes(store),
    ...councilRoutes(store),
  };
  const server = await startScriptedServer({ ...options, routes });
  return {
    ...server,
    store,
    council: (name) => councilIn(store, name),
    signedIn: store.signedIn,
  };
}
