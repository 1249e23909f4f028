/**
 * Signs a person in with their council's Microsoft account. Microsoft gives a code that only this
 * page can exchange for a token, and vorbels is given that token at once. Nothing here keeps it.
 */
import { MICROSOFT_CLIENT_ID, MICROSOFT_SCOPE } from '../../protocol/microsoftRegistration.ts';
import { recordFromJson } from '../../tools/records.ts';
import {
  type MicrosoftPending,
  type MicrosoftPurpose,
  microsoftAuthorizeRequest,
  readMicrosoftPending,
} from './authorizeRequest.ts';
import {
  MESSAGE_TOOK_OVER_AN_HOUR,
  type MicrosoftCancelled,
  type MicrosoftProblem,
  checkMicrosoftReturn,
  problem,
  readTokenAnswer,
} from './microsoftReturn.ts';
import type { MicrosoftTransport } from './microsoftTransport.ts';
import { microsoftAddress } from './registration.ts';

export type MicrosoftResult =
  | { kind: 'token'; microsoftToken: string }
  | MicrosoftCancelled
  | MicrosoftProblem;

export type MicrosoftSignIn = {
  leavesThePage: boolean;
  /** `onAnswered` is called once Microsoft has answered, before the answer is believed. */
  run(purpose: MicrosoftPurpose, onAnswered: () => void): Promise<MicrosoftResult>;
  cancel(): void;
  /** The sign-in with which Microsoft has just loaded this page, or null. */
  takeTheReturn(): ReturnedSignIn | null;
};
export type ReturnedSignIn = {
  purpose: MicrosoftPurpose;
  finish(): Promise<MicrosoftResult>;
};

export type MicrosoftSignInParts = {
  transport: MicrosoftTransport;
  /** Fails for a build whose setting names no organisation. */
  tenant(): string;
  /** The calendar clock, as the page may be loaded again during a sign-in. */
  now(): number;
  /** Storage that lasts as long as this tab. Throws where a browser blocks a site's data. */
  tabStorage(): Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;
  takeReturnedText(): string | null;
};

const PENDING = 'microsoft-sign-in';

const MESSAGE_COULD_NOT_BE_OPENED = 'The sign-in with Microsoft could not be opened. Try again.';
const MESSAGE_STORAGE_BLOCKED =
  'This browser is blocking the storage Ondraval needs to sign in with Microsoft. Allow this site to keep data, then try again.';
const MESSAGE_MICROSOFT_CANNOT_BE_REACHED =
  'Microsoft cannot be reached. Check the connection and try again.';

export function createMicrosoftSignIn(parts: MicrosoftSignInParts): MicrosoftSignIn {
  const { transport, now, tabStorage } = parts;

  function cancel(): void {
    void transport.cancel().catch(() => {});
  }

  function couldNotBeOpened(): MicrosoftProblem {
    cancel();
    return problem(MESSAGE_COULD_NOT_BE_OPENED);
  }

  function begin(purpose: MicrosoftPurpose) {
    return transport.redirectAddress().then((redirectAddress) =>
      microsoftAuthorizeRequest({
        tenant: parts.tenant(),
        redirectAddress,
        returnMode: transport.returnMode,
        purpose,
        startedAt: now(),
      }),
    );
  }

  async function run(purpose: MicrosoftPurpose, onAnswered: () => void): Promise<MicrosoftResult> {
    const begun = await begin(purpose).catch(() => null);
    if (begun === null) return couldNotBeOpened();
    const { pending, address } = begun;
    if (transport.leavesThePage && !keepPending(pending)) return problem(MESSAGE_STORAGE_BLOCKED);
    const outcome = await transport.ask(address, pending.state).catch(() => null);
    if (outcome === null) return couldNotBeOpened();
    if (transport.leavesThePage && readPending()?.state === pending.state) forgetPending();
    if (outcome.kind === 'givenUp') return { kind: 'cancelled' };
    if (outcome.kind === 'timedOut') return problem(MESSAGE_TOOK_OVER_AN_HOUR);
    onAnswered();
    return finish(outcome.returned, pending);
  }

  async function finish(
    returned: string,
    begun: MicrosoftPending | null,
  ): Promise<MicrosoftResult> {
    const checked = checkMicrosoftReturn(returned, begun, now());
    if (checked.kind !== 'code') return checked;
    const { code, pending } = checked;
    const form = new URLSearchParams({
      client_id: MICROSOFT_CLIENT_ID,
      grant_type: 'authorization_code',
      code,
      redirect_uri: pending.redirectAddress,
      code_verifier: pending.verifier,
      scope: MICROSOFT_SCOPE,
    });
    try {
      const address = microsoftAddress(pending.tenant, 'token');
      return readTokenAnswer(await transport.post(address, form.toString()));
    } catch {
      return problem(MESSAGE_MICROSOFT_CANNOT_BE_REACHED);
    }
  }

  function keepPending(pending: MicrosoftPending): boolean {
    try {
      tabStorage().setItem(PENDING, JSON.stringify(pending));
      return true;
    } catch {
      return false;
    }
  }

  function readPending(): MicrosoftPending | null {
    try {
      return readMicrosoftPending(recordFromJson(tabStorage().getItem(PENDING) ?? ''));
    } catch {
      return null;
    }
  }

  function forgetPending(): void {
    try {
      tabStorage().removeItem(PENDING);
    } catch {
      // Where nothing can be stored, there is nothing to forget.
    }
  }

  return {
    leavesThePage: transport.leavesThePage,
    run,
    cancel,
    takeTheReturn() {
      if (!transport.leavesThePage) return null;
      const pending = readPending();
      forgetPending();
      const returned = parts.takeReturnedText();
      if (returned === null) return null;
      return {
        purpose: pending?.purpose ?? { kind: 'signIn' },
        finish: () => finish(returned, pending),
      };
    },
  };
}
