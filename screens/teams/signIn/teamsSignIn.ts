/**
 * Signs the person in to Ondraval with the Microsoft account that they use in Teams. Nothing is
 * stored, so each opening of the tab signs in again.
 */
import type { Timers } from '../../../tools/timers.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import type { SessionDetails, TermsRecord } from '../../vorbels/account/sessionDetails.ts';
import type {
  CouncilToChoose,
  NewSession,
  SessionRequests,
} from '../../vorbels/account/sessionRequests.ts';
import {
  messageOf,
  NOT_ACCEPTED_MESSAGE,
  VorbelsError,
} from '../../vorbels/client/vorbelsError.ts';
import { TEAMS_ANSWERS_WITHIN_MILLISECONDS } from '../host/teamsHost.ts';
import { teamsAccountName } from './teamsAccountName.ts';

export type TeamsSignInState =
  | { status: 'signingIn' }
  /**
   * vorbels does not know the Microsoft account yet. `account` is its name, or null if the token
   * has none.
   */
  | { status: 'linkNeeded'; problem: string | null; busy: boolean; account: string | null }
  /** `master` is true for Ondraval's own support, who may open any council. */
  | {
      status: 'choosingCouncil';
      councils: readonly CouncilToChoose[];
      master: boolean;
      busy: boolean;
    }
  | { status: 'problem'; message: string }
  /**
   * `hasLostAPress` is true when a press was lost with the last session, which the person must be
   * told.
   */
  | { status: 'signedIn'; token: string; details: SessionDetails; hasLostAPress: boolean };

export type TeamsSignInActions = {
  chooseCouncil(uid: string): void;
  link(invitation: string): void;
  tryAgain(): void;
  /**
   * Called when vorbels no longer takes this token's session. A new one is asked for, and the
   * person hears of it only if a press was lost.
   */
  sessionLost(token: string, hasLostAPress?: boolean): void;
  termsAccepted(terms: TermsRecord): void;
};

export type TeamsSignIn = Readable<TeamsSignInState> & {
  actions: TeamsSignInActions;
  /** Signs in for the first time. Only the first call counts. */
  begin(): void;
};

export type TeamsSignInParts = {
  getToken(): Promise<string>;
  requests: Pick<SessionRequests, 'signInWithMicrosoft' | 'joinWithMicrosoft'>;
  timers: Timers;
  monotonicNow(): number;
};

const MESSAGE_TEAMS_GAVE_NO_SIGN_IN =
  'Microsoft Teams would not give Ondraval a sign-in. Try again, and contact your IT team if it says this again.';

/**
 * If a session is lost sooner than this, the next one would probably be too, so the person is
 * asked.
 */
const A_SESSION_LASTS_AT_LEAST_MILLISECONDS = 10_000;

export function createTeamsSignIn(parts: TeamsSignInParts): TeamsSignIn {
  const { requests, timers, monotonicNow } = parts;
  const store = createStore<TeamsSignInState>({ status: 'signingIn' });
  let teamsToken: string | null = null;
  /**
   * The chosen council, if there are several. When a session ends on air, the new one is for the
   * same council without another question.
   */
  let chosenCouncil: string | null = null;
  let signedInAt = 0;
  let hasBegun = false;
  let signInsBegun = 0;
  let hasLostAPress = false;

  function signedIn({ token, details }: NewSession): void {
    signedInAt = monotonicNow();
    store.set({ status: 'signedIn', token, details, hasLostAPress });
    hasLostAPress = false;
  }

  function toProblem(message: string): void {
    store.set({ status: 'problem', message });
  }

  function noSignIn(): void {
    toProblem(MESSAGE_TEAMS_GAVE_NO_SIGN_IN);
  }

  async function signInFor(microsoftToken: string, council: string | null): Promise<void> {
    const answer = await requests.signInWithMicrosoft(microsoftToken, council);
    if ('councils' in answer) {
      store.set({ status: 'choosingCouncil', busy: false, ...answer });
      return;
    }
    chosenCouncil = council;
    signedIn(answer);
  }

  async function signIn(): Promise<void> {
    store.set({ status: 'signingIn' });
    signInsBegun += 1;
    const thisOne = signInsBegun;
    // The answer can still come later, for example if Teams had to ask the person something first.
    const cancel = timers.after(TEAMS_ANSWERS_WITHIN_MILLISECONDS, noSignIn);
    let microsoftToken: string;
    try {
      microsoftToken = await parts.getToken();
    } catch {
      if (thisOne === signInsBegun) noSignIn();
      return;
    } finally {
      cancel();
    }
    if (thisOne !== signInsBegun) return;
    teamsToken = microsoftToken;
    try {
      await signInFor(microsoftToken, chosenCouncil);
    } catch (failure) {
      if (!isOfStatus(failure, 403)) toProblem(messageOf(failure));
      else if (chosenCouncil === null) askForTheCode(microsoftToken, null);
      else {
        // The account is no longer linked to this council, but perhaps to others.
        chosenCouncil = null;
        await signIn();
      }
    }
  }

  function askForTheCode(microsoftToken: string, problem: string | null): void {
    const account = teamsAccountName(microsoftToken);
    store.set({ status: 'linkNeeded', problem, busy: false, account });
  }

  async function chooseCouncil(uid: string): Promise<void> {
    if (teamsToken === null) {
      noSignIn();
      return;
    }
    beBusy(true);
    try {
      await signInFor(teamsToken, uid);
    } catch (failure) {
      if (isOfStatus(failure, 401)) toProblem(messageOf(failure));
      else beBusy(false);
    }
  }

  async function link(invitation: string): Promise<void> {
    if (teamsToken === null) {
      noSignIn();
      return;
    }
    beBusy(true);
    try {
      signedIn(await requests.joinWithMicrosoft(invitation, teamsToken));
    } catch (failure) {
      if (isOfStatus(failure, 401)) toProblem(messageOf(failure));
      else askForTheCode(teamsToken, messageOf(failure));
    }
  }

  function beBusy(busy: boolean): void {
    const state = store.state();
    if (state.status === 'choosingCouncil' || state.status === 'linkNeeded') {
      store.set({ ...state, busy });
    }
  }

  return {
    state: store.state,
    subscribe: store.subscribe,
    begin() {
      if (hasBegun) return;
      hasBegun = true;
      void signIn();
    },
    actions: {
      chooseCouncil: (uid) => void chooseCouncil(uid),
      link: (invitation) => void link(invitation),
      tryAgain() {
        // The person has signed out, and may want another council.
        if (store.state().status === 'signedIn') chosenCouncil = null;
        void signIn();
      },
      sessionLost(token, asked = false) {
        const state = store.state();
        // Several requests can lose the same session, and only the first asks for a new one.
        if (state.status === 'signedIn' && state.token !== token) return;
        hasLostAPress ||= asked;
        if (state.status !== 'signedIn') return;
        const isSoon = monotonicNow() - signedInAt < A_SESSION_LASTS_AT_LEAST_MILLISECONDS;
        if (isSoon) toProblem(NOT_ACCEPTED_MESSAGE);
        else void signIn();
      },
      termsAccepted(terms) {
        const state = store.state();
        if (state.status !== 'signedIn') return;
        store.set({ ...state, details: { ...state.details, terms } });
      },
    },
  };
}

function isOfStatus(failure: unknown, status: number): boolean {
  return failure instanceof VorbelsError && failure.status === status;
}
