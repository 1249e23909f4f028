/** The requests about a session. Each fails with a VorbelsError. */
import { isARecord, textIn } from '../../../tools/records.ts';
import { type VorbelsAnswer, callVorbels } from '../client/callVorbels.ts';
import { SOMETHING_UNEXPECTED_TEXT, VorbelsError } from '../client/vorbelsError.ts';
import { describeThisClient } from './clientInfo.ts';
import {
  type SessionDetails,
  type TermsRecord,
  readSessionDetails,
  readTermsRecord,
} from './sessionDetails.ts';

export type NewSession = { token: string; details: SessionDetails };
/** The title is null where vorbels gives none. */
export type CouncilToChoose = { uid: string; title: string | null };
/** `master` is true for Ondraval's own support, who may open any council. */
export type CouncilsToChoose = { councils: CouncilToChoose[]; master: boolean };

export type SessionRequests = typeof SESSION_REQUESTS;

export const SESSION_REQUESTS = {
  async check(token: string): Promise<SessionDetails> {
    const client = await describeThisClient();
    const query = { ...client, appbuild: String(client.appbuild) };
    return readSessionDetails(
      await callVorbels({ method: 'GET', path: '/auth/session', query, token }),
    );
  },

  signInWithPassword(account: string, email: string, password: string): Promise<NewSession> {
    return newSession('/auth/session', { account, email, password });
  },

  joinWithPassword(invitation: string, password: string): Promise<NewSession> {
    return newSession('/auth/session/invitation', { invitation, password });
  },

  joinWithMicrosoft(invitation: string, microsoftToken: string): Promise<NewSession> {
    return newSession('/auth/session/invitation', { invitation, microsoftToken });
  },

  /** A Microsoft account that is linked to several councils gets them to choose from. */
  async signInWithMicrosoft(
    microsoftToken: string,
    account: string | null,
  ): Promise<NewSession | CouncilsToChoose> {
    try {
      const body = { microsoftToken, ...(account !== null && { account }) };
      return await newSession('/auth/session/microsoft', body);
    } catch (error) {
      const choice = councilsToChooseFrom(error);
      if (choice === null) throw error;
      return choice;
    }
  },

  async end(token: string): Promise<void> {
    await callVorbels({ method: 'POST', path: '/auth/session/end', token });
  },

  /** Gives the terms as they stand after this. */
  async acceptTerms(token: string, version: string): Promise<TermsRecord | null> {
    const { terms } = await post('/auth/session/terms', { version }, token);
    return readTermsRecord(terms);
  },

  /** Gives the sentence that vorbels answers with, which can be empty. */
  async askPasswordReset(account: string, email: string): Promise<string> {
    return textIn(await post('/auth/session/reset', { account, email }), 'message') ?? '';
  },

  async deleteMyAccount(token: string, council: string): Promise<void> {
    const path = `/account/people/${encodeURIComponent(council)}/delete-my-account`;
    await callVorbels({ method: 'POST', path, token });
  },
};

function councilsToChooseFrom(failure: unknown): CouncilsToChoose | null {
  if (!(failure instanceof VorbelsError) || failure.status !== 409) return null;
  const councils = failure.answer?.['councils'];
  if (!Array.isArray(councils)) return null;
  const read = councils.flatMap((council: unknown) => {
    const uid = isARecord(council) ? textIn(council, 'uid') : null;
    return isARecord(council) && uid ? [{ uid, title: textIn(council, 'title') }] : [];
  });
  return read.length > 0 ? { councils: read, master: failure.answer?.['master'] === 1 } : null;
}

async function newSession(path: string, body: Record<string, string>): Promise<NewSession> {
  const answer = await post(path, body);
  const token = textIn(answer, 'token');
  if (!token) throw new VorbelsError(200, SOMETHING_UNEXPECTED_TEXT, answer);
  return { token, details: readSessionDetails(answer) };
}

async function post(
  path: string,
  fields: Record<string, string>,
  token: string | null = null,
): Promise<VorbelsAnswer> {
  const body = { ...fields, ...(await describeThisClient()) };
  return callVorbels({ method: 'POST', path, body, token });
}
