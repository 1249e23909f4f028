/*
 * Runs a council's broadcast inside the Teams tab. One controller, made with a session for the
 * account and token, holds the state; the page shown follows from its phase: today's meetings,
 * ready, on air or stopped. The pages change nothing themselves but call the controller's actions,
 * and the new phase then brings the next page. The same session is offered through context to the
 * components below.
 */
import { type ReactElement, useState } from 'react';
import { broadcastCallsFor } from '../../broadcast/controller/broadcastCalls.ts';
import { realTimers } from '../../../tools/timers.ts';
import { useController, useHoldTheUpdate, useStore } from '../../kit/index.ts';
import { type Account, councilTitle } from '../../vorbels/account/sessionDetails.ts';
import { readTeamsStreaming } from '../../vorbels/broadcasts/broadcastReads.ts';
import { readCouncilFeatures } from '../../vorbels/councilFacts.ts';
import { vorbelsFor, type VorbelsSession } from '../../vorbels/client/vorbelsSession.ts';
import { VorbelsSessionContext } from '../../vorbels/useVorbelsSession.ts';
import { TEAMS_TAB_WORDS } from '../teamsWords.ts';
import { createTeamsBroadcast, type TeamsBroadcast } from './teamsBroadcast.ts';
import { createTeamsChoices } from './teamsChoices.ts';
import { TeamsOnAirPage } from './TeamsOnAirPage.tsx';
import { TeamsReadyPage } from './TeamsReadyPage.tsx';
import { TeamsStoppedPage } from './TeamsStoppedPage.tsx';
import { TeamsTodaysMeetings } from './TeamsTodaysMeetings.tsx';

export type TeamsBroadcastPagesProps = {
  account: Account;
  token: string;
  /** True when the last session ended during a press, which was then not carried out. */
  hasLostAPress: boolean;
  onSessionLost: (asked?: boolean) => void;
  openInTheAppTab: (subPageId: string) => Promise<void>;
};

/**
 * Made once for the module, so the controller and the ready page share the same choices. The
 * storage is passed as a function because merely reaching localStorage can throw where a browser
 * blocks it, which would otherwise stop the module from loading.
 */
const choices = createTeamsChoices(() => window.localStorage);

export function TeamsBroadcastPages(props: TeamsBroadcastPagesProps): ReactElement | null {
  const { account, token, hasLostAPress, onSessionLost } = props;
  // Keeps the account and token of the first render, so the session object stays the same one.
  // Another token reaches it only when this component is mounted anew.
  const [session] = useState<VorbelsSession>(() => ({
    council: account.uid,
    token: async () => token,
  }));
  const broadcast = useController(() =>
    createTeamsBroadcast({
      council: account.uid,
      vorbels: {
        ...broadcastCallsFor(session),
        ...vorbelsFor(session, { readCouncilFeatures, readTeamsStreaming }),
      },
      choices,
      sessionLost: onSessionLost,
      problem: hasLostAPress ? TEAMS_TAB_WORDS.notCarriedOut : null,
      timers: realTimers,
      now: Date.now,
      // Wrapped in a function because performance.now throws when called without its object,
      // whereas Date.now can be passed as it is. Unlike Date.now, it does not jump when the
      // device's clock is set.
      monotonicNow: () => performance.now(),
    }),
  );
  // Nothing is rendered until there is a controller, so the pages below can rely on having one.
  return (
    broadcast && (
      <VorbelsSessionContext value={session}>
        <PageOfThePhase {...props} broadcast={broadcast} />
      </VorbelsSessionContext>
    )
  );
}

type PageOfThePhaseProps = TeamsBroadcastPagesProps & { broadcast: TeamsBroadcast };

function PageOfThePhase(props: PageOfThePhaseProps): ReactElement {
  const { account, broadcast, token, onSessionLost, openInTheAppTab } = props;
  const { actions } = broadcast;
  const state = useStore(broadcast);
  const { phase, meetingId } = state;
  // Covers the two phases in which a reload for a new version would interrupt the officer's work;
  // the list of meetings and the stopped page do not hold it.
  useHoldTheUpdate(phase === 'prepared' || phase === 'live');
  const page = { council: account, token, state, actions, onSessionLost };
  switch (phase) {
    case 'prepared':
      // Keyed by the meeting, as is the on-air page, so that going to another meeting starts with
      // fresh component state instead of what was open or typed for the last one.
      return <TeamsReadyPage key={meetingId} {...page} choices={choices} />;
    case 'live':
      return <TeamsOnAirPage key={meetingId} {...page} />;
    case 'stopped':
      return (
        <TeamsStoppedPage
          council={councilTitle(account)}
          meetingId={state.stoppedMeeting?.meetingId ?? 0}
          openInTheAppTab={openInTheAppTab}
          onDone={actions.done}
        />
      );
    // Every phase not named above shows the list of today's meetings, so a phase added later lands
    // here too unless it gets its own case.
    default:
      return <TeamsTodaysMeetings {...page} />;
  }
}
