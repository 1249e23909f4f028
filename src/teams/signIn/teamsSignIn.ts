/**
 * Signs in to Ondraval with the Microsoft account that is signed in to Teams. Nothing of it is stored:
 * each opening of the tab signs in anew.
 */
import { createStore, type Readable } from '../../kit/state/store.ts';
import type { SessionDetails, TermsRecord } from '../../session/state/sessionDetails.ts';
import type {
  CouncilToChoose,
  NewSession,
  SessionRequests,
} from '../../session/state/sessionRequests.ts';
import {
  messageOf,
  NOT_ACCEPTED_MESSAGE,
  VorbelsError,
} from '../../vorbels/client/vorbelsError.ts';
import { teamsAccountName } from './teamsAccountName.ts';

export type TeamsSignInState =
  | { status: 'signingIn' }
  /** vorbels does not know the Microsoft account yet. Its name is null where the token has none. */
  | { status: 'linkNeeded'; problem: string | null; busy: boolean; account: string | null }
  /** `master`: Ondraval's own support, which may open any council. */
  | {
      status: 'choosingCouncil';
      councils: readonly CouncilToChoose[];
      master: boolean;
      busy: boolean;
    }
  | { status: 'problem'; message: string }
  | { status: 'signedIn'; token: string; details: SessionDetails };

export type TeamsSignInActions = {
  chooseCouncil(uid: string): void;
  link(invitation: string): void;
  tryAgain(): void;
  /** vorbels no longer takes the session: a new one is asked for, without a word. */
  sessionLost(): void;
  termsAccepted(terms: TermsRecord): void;
};

export type TeamsSignIn = Readable<TeamsSignInState> & {
  actions: TeamsSignInActions;
  /** Once in the tab's life: more calls do nothing. */
  begin(): void;
};

export type TeamsSignInParts = {
  getToken(): Promise<string>;
  requests: Pick<SessionRequests, 'signInWithMicrosoft' | 'joinWithMicrosoft'>;
  monotonicNow(): number;
};

export const MESSAGE_TEAMS_GAVE_NO_SIGN_IN =
  'Microsoft Teams would not give Ondraval a sign-in. Try again, and contact your IT team if it says this again.';

/** A session that is lost sooner would be lost again and again: the person is asked then. */
const A_SESSION_LASTS_AT_LEAST_MILLISECONDS = 10_000;

export function createTeamsSignIn(parts: TeamsSignInParts): TeamsSignIn {
  const { requests, monotonicNow } = parts;
  const store = createStore<TeamsSignInState>({ status: 'signingIn' });
  let teamsToken: string | null = null;
  let signedInAt = 0;
  let hasBegun = false;

  function signedIn({ token, details }: NewSession): void {
    signedInAt = monotonicNow();
    store.set({ status: 'signedIn', token, details });
  }

  function toProblem(message: string): void {
    store.set({ status: 'problem', message });
  }

  async function signInFor(microsoftToken: string, council: string | null): Promise<void> {
    const answer = await requests.signInWithMicrosoft(microsoftToken, council);
    if ('councils' in answer) store.set({ status: 'choosingCouncil', busy: false, ...answer });
    else signedIn(answer);
  }

  async function signIn(): Promise<void> {
    store.set({ status: 'signingIn' });
    let microsoftToken: string;
    try {
      microsoftToken = await parts.getToken();
    } catch {
      toProblem(MESSAGE_TEAMS_GAVE_NO_SIGN_IN);
      return;
    }
    teamsToken = microsoftToken;
    try {
      await signInFor(microsoftToken, null);
    } catch (failure) {
      if (isOfStatus(failure, 403)) askForTheCode(microsoftToken, null);
      else toProblem(messageOf(failure));
    }
  }

  function askForTheCode(microsoftToken: string, problem: string | null): void {
    const account = teamsAccountName(microsoftToken);
    store.set({ status: 'linkNeeded', problem, busy: false, account });
  }

  async function chooseCouncil(uid: string): Promise<void> {
    if (teamsToken === null) {
      toProblem(MESSAGE_TEAMS_GAVE_NO_SIGN_IN);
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
      toProblem(MESSAGE_TEAMS_GAVE_NO_SIGN_IN);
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
      tryAgain: () => void signIn(),
      sessionLost() {
        // Several requests lose it at once, and one of them is answered.
        if (store.state().status !== 'signedIn') return;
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
