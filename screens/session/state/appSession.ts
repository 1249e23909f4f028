/**
 * Who is signed in on this page: checks whether the stored token is still good, signs people in and
 * out. Another tab can sign in as somebody else at any time, so each check compares the stored
 * token before its request with the one after.
 */
import type { MicrosoftPurpose } from '../../microsoft/authorizeRequest.ts';
import type { MicrosoftResult, MicrosoftSignIn } from '../../microsoft/microsoftSignIn.ts';
import { type Readable, createStore } from '../../kit/state/store.ts';
import {
  isInTrouble,
  SOMETHING_UNEXPECTED_TEXT,
  VorbelsError,
  messageOf,
} from '../../vorbels/client/vorbelsError.ts';
import { type SessionDetails, identityKey } from '../../vorbels/account/sessionDetails.ts';
import type {
  CouncilToChoose,
  NewSession,
  SessionRequests,
} from '../../vorbels/account/sessionRequests.ts';
import {
  MESSAGE_ACCOUNT_DELETED,
  MESSAGE_SIGNED_OUT_IN_ANOTHER_TAB,
  MESSAGE_SIGNED_OUT_SIGN_IN_AGAIN,
  type SignInPlace,
  nowSignedInAs,
  signInNotKept,
  signOutOutcome,
  withNotice,
} from './sessionWords.ts';

/** What the person typed in the form, kept so that it isn't lost between the screens. */
export type Typed = { council: string; email: string };

export type SessionState =
  | { status: 'checking' }
  | {
      status: 'signedOut';
      notice: string | null;
      /** Why a sign-in with Microsoft failed. */
      problem: string | null;
      lastCouncil: string;
      vorbelsNotAnswering: boolean;
      typed: Typed | null;
    }
  | { status: 'forgotPassword'; lastCouncil: string; typed: Typed | null }
  | { status: 'joining'; invitation: string; problem: string | null }
  /** `leaving` is true when the page itself goes to Microsoft. */
  | { status: 'microsoftWaiting'; leaving: boolean }
  | { status: 'choosingCouncil'; councils: readonly CouncilToChoose[] }
  | { status: 'storageBlocked' }
  | { status: 'unreachable'; message: string }
  | { status: 'signedIn'; details: SessionDetails; notice: string | null };

/** An action that gives a text has failed, and the text says why. */
export type SessionActions = {
  signIn(council: string, email: string, password: string): Promise<string | null>;
  join(invitation: string, password: string): Promise<string | null>;
  chooseCouncil(uid: string): Promise<string | null>;
  signInWithMicrosoft(): void;
  joinWithMicrosoft(invitation: string): void;
  cancelMicrosoft(): void;
  /** The sign-in screen shows the notice. */
  signOut(notice?: string | null): Promise<void>;
  accountDeleted(): Promise<void>;
  /**
   * Checks the session while the page shows that it is being checked. If the session is over, the
   * sign-in screen shows the notice.
   */
  checkAgain(notice?: string | null): Promise<void>;
  checkKeepingThePage(notice?: string | null): Promise<void>;
  showJoin(): void;
  showForgotPassword(typed: Typed): void;
  showSignIn(): void;
  backToSignIn(typed: Typed): void;
};

export type AppSession = Readable<SessionState> & {
  actions: SessionActions;
  /** Begins with the first check. Only the first call counts. */
  begin(): void;
};

export type AppSessionParts = {
  place: SignInPlace;
  requests: SessionRequests;
  microsoft: MicrosoftSignIn;
  /** The store of the token. Each operation fails when the device refuses it. */
  tokens: {
    read(): Promise<string | null>;
    keep(token: string): Promise<void>;
    forget(): Promise<void>;
  };
  /** Sets the token that the page's requests are sent with. */
  pinToken(token: string | null): void;
  councils: { readLast(): Promise<string>; keepLast(council: string): Promise<void> };
  /** The monotonic clock. */
  now(): number;
  /** True while there is a broadcast or unsaved work, which would be lost with the page. */
  isSomethingHeld(): boolean;
  onActive(listener: () => void): () => void;
};

const WITHOUT_A_SESSION: readonly SessionState['status'][] = [
  'signedOut',
  'forgotPassword',
  'joining',
  'microsoftWaiting',
  'choosingCouncil',
];
const TRIES_WHILE_THE_TOKEN_CHANGES = 3;
const QUIET_CHECK_HOLDS_FOR_MILLISECONDS = 30_000;

export function createAppSession(parts: AppSessionParts): AppSession {
  const { requests, microsoft, tokens, now } = parts;
  const store = createStore<SessionState>({ status: 'checking' });
  let signedInAs: string | null = null;
  let lastQuietCheck: { token: string; at: number } | null = null;
  let quietCheck: { token: string | null; done: Promise<unknown> } | null = null;
  let microsoftTokenToChooseFor: string | null = null;
  let hasBegun = false;
  let checksAsked = 0;
  let newestYes = 0;

  const storedToken = () => tokens.read().catch(() => null);

  async function toSignedOut(
    said: { notice?: string | null; problem?: string | null; typed?: Typed } = {},
  ): Promise<void> {
    microsoftTokenToChooseFor = null;
    signedInAs = null;
    parts.pinToken(null);
    const lastCouncil = await parts.councils.readLast().catch(() => '');
    const { notice = null, problem = null, typed = null } = said;
    store.set({
      status: 'signedOut',
      notice,
      problem,
      lastCouncil,
      vorbelsNotAnswering: false,
      typed,
    });
  }

  function toSignedIn(token: string, details: SessionDetails, notice: string | null = null): void {
    const before = signedInAs;
    signedInAs = identityKey(details);
    parts.pinToken(token);
    const isSomebodyElse = before !== null && before !== signedInAs;
    store.set({
      status: 'signedIn',
      details,
      notice: isSomebodyElse ? withNotice(nowSignedInAs(details.person.name), notice) : null,
    });
  }

  async function signOutALostSession(notice: string | null = null): Promise<void> {
    await tokens.forget().catch(() => {});
    await toSignedOut({ notice: withNotice(MESSAGE_SIGNED_OUT_SIGN_IN_AGAIN, notice) });
  }

  /**
   * Answers can arrive in another order than they were asked for. An older answer, or a missing
   * one, must not undo a newer yes.
   */
  async function askVorbels(
    token: string,
  ): Promise<Result<SessionDetails> | 'tokenChanged' | 'overtaken'> {
    checksAsked += 1;
    const check = checksAsked;
    const checked = await resultOf(requests.check(token));
    if ((await storedToken()) !== token) return 'tokenChanged';
    if (check < newestYes) return 'overtaken';
    if (checked.ok) newestYes = check;
    return checked;
  }

  /** False when the token changed during the check, which must then be made again. */
  async function checkOnce(notice: string | null, isQuiet: boolean): Promise<boolean> {
    const show = (state: SessionState) => {
      if (!isQuiet) store.set(state);
    };
    show({ status: 'checking' });
    let token: string | null;
    try {
      token = await tokens.read();
    } catch {
      show({ status: 'storageBlocked' });
      return true;
    }
    if (token === null) {
      if (isQuiet && stayOpenForWhatIsHeld()) return true;
      // Whoever was signed in here has been signed out in another tab, and is told so.
      const said = signedInAs && withNotice(MESSAGE_SIGNED_OUT_SIGN_IN_AGAIN, notice);
      await toSignedOut({ notice: said ?? notice });
      return true;
    }
    const checked = await askVorbels(token);
    if (checked === 'tokenChanged') return false;
    if (checked === 'overtaken') return true;
    if (checked.ok) {
      if (isQuiet) lastQuietCheck = { token, at: now() };
      toSignedIn(token, checked.value, notice);
    } else if (isSignedOut(checked.failure)) {
      await signOutALostSession(notice);
    } else if (store.state().status === 'checking') {
      // Any other screen means that an earlier check was answered meanwhile and has let the person
      // in.
      show({ status: 'unreachable', message: messageOf(checked.failure) });
    }
    return true;
  }

  /**
   * A page that is closed may still report that the session is over. If the person is signed out
   * already, that must not replace the screen that they are on.
   */
  async function isAlreadySignedOut(): Promise<boolean> {
    if (!WITHOUT_A_SESSION.includes(store.state().status)) return false;
    const read = await resultOf(tokens.read());
    return read.ok && read.value === null;
  }

  async function checkAgain(notice: string | null = null): Promise<void> {
    if (await isAlreadySignedOut()) return;
    for (let tries = 0; tries < TRIES_WHILE_THE_TOKEN_CHANGES; tries += 1) {
      if (await checkOnce(notice, false)) return;
    }
    store.set({ status: 'unreachable', message: SOMETHING_UNEXPECTED_TEXT });
  }

  /** Many screens ask for this at once, so checks of the same token share one request. */
  async function checkKeepingThePage(notice: string | null = null): Promise<void> {
    if (await isAlreadySignedOut()) return;
    const token = await storedToken();
    if (token !== null && lastQuietCheck?.token === token) {
      if (now() - lastQuietCheck.at < QUIET_CHECK_HOLDS_FOR_MILLISECONDS) return;
    }
    const check =
      quietCheck?.token === token ? quietCheck : { token, done: checkOnce(notice, true) };
    quietCheck = check;
    await check.done;
    if (quietCheck === check) quietCheck = null;
  }

  async function backInFront(): Promise<void> {
    const read = await resultOf(tokens.read());
    if (!read.ok) return;
    const token = read.value;
    if (token === null) {
      await closeAfterAnotherTabsSignOut();
      return;
    }
    const checked = await askVorbels(token);
    if (checked === 'tokenChanged' || checked === 'overtaken') return;
    if (checked.ok) toSignedIn(token, checked.value);
    else if (isSignedOut(checked.failure)) await signOutALostSession();
  }

  /**
   * After a sign-out in one tab, the others close too: the next person at a shared computer must
   * not find them open. On a tablet, a missing token may only mean that the device is locked.
   */
  async function closeAfterAnotherTabsSignOut(): Promise<void> {
    const isOpen = parts.place === 'browser' && store.state().status === 'signedIn';
    if (isOpen && !stayOpenForWhatIsHeld()) {
      await toSignedOut({ notice: MESSAGE_SIGNED_OUT_SIGN_IN_AGAIN });
    }
  }

  /** Gives whether the pages stay open although another tab has signed out. */
  function stayOpenForWhatIsHeld(): boolean {
    const state = store.state();
    const stays =
      parts.place === 'browser' && state.status === 'signedIn' && parts.isSomethingHeld();
    if (stays) store.set({ ...state, notice: MESSAGE_SIGNED_OUT_IN_ANOTHER_TAB });
    return stays;
  }

  async function keepTheSession(
    { token, details }: NewSession,
    council = details.account.uid,
  ): Promise<string | null> {
    try {
      await tokens.keep(token);
    } catch (failure) {
      await requests.end(token).catch(() => {});
      return signInNotKept(parts.place, failure);
    }
    // A failure here does no harm, as the council's name only fills in a field next time.
    await parts.councils.keepLast(council).catch(() => {});
    toSignedIn(token, details);
    return null;
  }

  async function signIn(council: string, email: string, password: string): Promise<string | null> {
    try {
      const session = await requests.signInWithPassword(council, email, password);
      return await keepTheSession(session, council);
    } catch (failure) {
      const state = store.state();
      if (state.status === 'signedOut') {
        store.set({ ...state, vorbelsNotAnswering: isInTrouble(failure) });
      }
      return messageOf(failure);
    }
  }

  async function join(invitation: string, password: string): Promise<string | null> {
    try {
      return await keepTheSession(await requests.joinWithPassword(invitation, password));
    } catch (failure) {
      return messageOf(failure);
    }
  }

  async function runMicrosoft(purpose: MicrosoftPurpose): Promise<void> {
    store.set({ status: 'microsoftWaiting', leaving: microsoft.leavesThePage });
    // A sign-in that was sent before may have let the person in meanwhile, and must not be undone.
    const isStillWanted = () => store.state().status !== 'signedIn';
    const result = await microsoft.run(purpose, () => {
      if (isStillWanted()) store.set({ status: 'checking' });
    });
    if (isStillWanted()) await goOnFromMicrosoft(purpose, result);
  }

  async function goOnFromMicrosoft(
    purpose: MicrosoftPurpose,
    result: MicrosoftResult,
  ): Promise<void> {
    let problem = result.kind === 'problem' ? result.message : null;
    if (result.kind === 'token') {
      problem = await takeTheMicrosoftToken(purpose, result.microsoftToken).catch(messageOf);
      if (problem === null) return;
    }
    if (purpose.kind === 'signIn') await toSignedOut({ problem });
    else store.set({ status: 'joining', invitation: purpose.invitation, problem });
  }

  async function takeTheMicrosoftToken(
    purpose: MicrosoftPurpose,
    microsoftToken: string,
  ): Promise<string | null> {
    if (purpose.kind === 'join') {
      const session = await requests.joinWithMicrosoft(purpose.invitation, microsoftToken);
      return keepTheSession(session);
    }
    const answer = await requests.signInWithMicrosoft(microsoftToken, null);
    if (!('councils' in answer)) return keepTheSession(answer);
    microsoftTokenToChooseFor = microsoftToken;
    store.set({ status: 'choosingCouncil', councils: answer.councils });
    return null;
  }

  async function chooseCouncil(uid: string): Promise<string | null> {
    if (microsoftTokenToChooseFor === null) {
      await toSignedOut();
      return null;
    }
    try {
      const answer = await requests.signInWithMicrosoft(microsoftTokenToChooseFor, uid);
      if ('councils' in answer) return SOMETHING_UNEXPECTED_TEXT;
      const problem = await keepTheSession(answer, uid);
      if (problem === null) microsoftTokenToChooseFor = null;
      return problem;
    } catch (failure) {
      if (!isSignedOut(failure)) return messageOf(failure);
      await toSignedOut({ problem: messageOf(failure) });
      return null;
    }
  }

  async function signOut(notice: string | null = null): Promise<void> {
    const read = await resultOf(tokens.read());
    const token = read.ok ? read.value : null;
    const { ok: forgotten } = await resultOf(tokens.forget());
    const end = token === null ? null : await resultOf(requests.end(token));
    const ended = end !== null && (end.ok || isSignedOut(end.failure));
    const tokenNow = await storedToken();
    // Somebody signed in while vorbels was being told of the sign-out.
    if (tokenNow !== null && tokenNow !== token) {
      await checkKeepingThePage();
      return;
    }
    // The person has meanwhile begun to join or to sign in another way, and stays there.
    const { status } = store.state();
    if (status !== 'signedOut' && WITHOUT_A_SESSION.includes(status)) return;
    const outcome = { hadToken: token !== null, unreadable: !read.ok, forgotten, ended };
    const said = signOutOutcome({ place: parts.place, ...outcome });
    await toSignedOut({ notice: said === null ? notice : withNotice(said, notice) });
  }

  async function start(): Promise<void> {
    const returned = microsoft.takeTheReturn();
    if (returned === null || (await storedToken()) !== null) await checkAgain();
    else await goOnFromMicrosoft(returned.purpose, await returned.finish());
  }

  return {
    state: store.state,
    subscribe: store.subscribe,
    begin() {
      if (hasBegun) return;
      hasBegun = true;
      parts.onActive(() => void backInFront());
      void start();
    },
    actions: {
      signIn,
      join,
      chooseCouncil,
      signInWithMicrosoft: () => void runMicrosoft({ kind: 'signIn' }),
      joinWithMicrosoft: (invitation) => void runMicrosoft({ kind: 'join', invitation }),
      cancelMicrosoft: microsoft.cancel,
      signOut,
      async accountDeleted() {
        await tokens.forget().catch(() => {});
        await toSignedOut({ notice: MESSAGE_ACCOUNT_DELETED });
      },
      checkAgain,
      checkKeepingThePage,
      showJoin: () => store.set({ status: 'joining', invitation: '', problem: null }),
      showForgotPassword(typed) {
        const state = store.state();
        const lastCouncil = state.status === 'signedOut' ? state.lastCouncil : '';
        store.set({ status: 'forgotPassword', lastCouncil, typed });
      },
      showSignIn: () => void toSignedOut(),
      backToSignIn: (typed) => void toSignedOut({ typed }),
    },
  };
}

type Result<Value> = { ok: true; value: Value } | { ok: false; failure: unknown };

async function resultOf<Value>(promise: Promise<Value>): Promise<Result<Value>> {
  try {
    return { ok: true, value: await promise };
  } catch (failure) {
    return { ok: false, failure };
  }
}

/**
 * Only status 401 means signed out. A version that is too old is refused too, but keeps its
 * session.
 */
function isSignedOut(failure: unknown): boolean {
  return failure instanceof VorbelsError && failure.status === 401;
}
