/** A second person of the council, at Teams' tab, who also presses what it offers, at times twice. */
import { isStreamingOrPaused } from '../../../protocol/controlRow.ts';
import {
  createTeamsBroadcast,
  type TeamsBroadcast,
  type TeamsBroadcastActions,
  type TeamsBroadcastCalls,
} from '../../../screens/teams/broadcast/teamsBroadcast.ts';
import { createTeamsChoices } from '../../../screens/teams/broadcast/teamsChoices.ts';
import {
  COUNCIL,
  NOW,
  PLANNING,
  type BroadcastBench,
} from '../../../testing/benches/broadcastBench.ts';
import type { Random } from '../../../testing/random.ts';
import type { Promises } from './promises.ts';

export type Colleague = {
  broadcast(): TeamsBroadcast;
  /** `failing` lets these calls go wrong as often as all others do. */
  begin(failing: (calls: TeamsBroadcastCalls) => TeamsBroadcastCalls): void;
  /** Called for the colleague's own calls: to everybody else they are a broadcast from elsewhere. */
  asked: Promises['asked'];
  pressSomething(): void;
};

export type ColleagueParts = {
  bench: BroadcastBench;
  random: Random;
  now(): number;
  log(line: string): void;
  broken(promise: string): void;
  startedElsewhere(meetingId: number): void;
};

type Press = Exclude<
  keyof TeamsBroadcastActions,
  'setVideo' | 'setTranscription' | 'setPublicBroadcast'
>;

export function createColleague(parts: ColleagueParts): Colleague {
  const { bench, random, now, log } = parts;
  const storage = { getItem: () => null, setItem: () => {}, removeItem: () => {} };
  const choices = createTeamsChoices(() => storage);
  let calls: TeamsBroadcastCalls | null = null;
  let tab: TeamsBroadcast | null = null;

  function broadcast(): TeamsBroadcast {
    if (tab === null) throw new Error('The tab was not opened.');
    return tab;
  }

  function openTheTab(): void {
    if (calls === null) return;
    tab?.end();
    const opened = createTeamsBroadcast({
      council: COUNCIL,
      vorbels: calls,
      choices,
      sessionLost() {
        if (tab === opened) openTheTab();
      },
      problem: null,
      timers: bench.timers,
      now: () => NOW + now(),
      monotonicNow: now,
    });
    tab = opened;
  }

  function offered(): Press[] {
    const { phase, askingAbout, paused, noLongerPrepared, meetings } = broadcast().state();
    if (phase === 'live') return ['stop', paused ? 'resume' : 'pause'];
    if (phase === 'prepared') {
      return ['start', 'cancel', ...(noLongerPrepared ? ['prepareAgain' as const] : [])];
    }
    if (phase === 'stopped') return ['done'];
    if (askingAbout !== null) return ['carryOn', 'leaveIt'];
    if (meetings.read === 'loading') return [];
    return [meetings.read === 'loaded' ? 'broadcast' : 'lookAgain'];
  }

  function press(name: Press): void {
    log(`the colleague: ${name}`);
    const { actions } = broadcast();
    if (name === 'broadcast') actions.broadcast(PLANNING);
    else actions[name]();
  }

  return {
    broadcast,
    begin(failing) {
      const { pauseMeeting, resumeMeeting } = bench.vorbels;
      calls = failing({
        ...bench.vorbels,
        readCouncilFeatures: async () => ({ committeeSystem: null, transcriptionOffered: true }),
        readTeamsStreaming: async () => ({ url: 'rtmps://host/live', key: 'key' }),
        pauseMeeting: async (...given) => ({
          ...(await pauseMeeting(...given)),
          relay: random.oneOf(['done', 'done', 'notReached']),
        }),
        resumeMeeting: async (...given) => ({
          ...(await resumeMeeting(...given)),
          relay: random.oneOf(['done', 'done', 'notReached']),
        }),
      });
      openTheTab();
    },
    asked: (name, given) => ({
      noteDone() {
        const isStarted = name === 'startMeeting' || name === 'resumeMeeting';
        if (isStarted && isStreamingOrPaused(bench.row)) parts.startedElsewhere(Number(given[0]));
      },
      noteAnswered() {},
    }),
    pressSomething() {
      const { state } = broadcast();
      const [first, ...others] = offered();
      if (first === undefined) return;
      const pressed = random.oneOf([first, ...others]);
      const before = state();
      press(pressed);
      if (before.busy === null && JSON.stringify(state()) === JSON.stringify(before)) {
        parts.broken("a colleague's press on what is offered is never without effect");
      }
      if (random.chance(0.2)) press(pressed);
    },
  };
}
