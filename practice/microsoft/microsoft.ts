/**
 * A small identity platform on this computer, which signs people in as Microsoft's does: a page with
 * their accounts, then a code, which only whoever began the sign-in can swap for a token.
 */
import { createHash, randomBytes } from 'node:crypto';
import { isARecord, textIn } from '../../tools/records.ts';
import type { KeptPort } from '../http/listen.ts';
import { asText, page } from '../http/page.ts';
import {
  type Answer,
  type Asked,
  type ScriptedServer,
  startScriptedServer,
} from '../http/scriptedServer.ts';

export type PracticeMicrosoftOptions = {
  /** The accounts' email addresses. */
  readonly accounts: readonly string[];
  /** Gets the account of every token that is given out, for the servers that have to check tokens. */
  readonly tokens: Map<string, string>;
  readonly port?: number | KeptPort;
};

type SignIn = { account: string; redirect: string; challenge: string };

const ONE_CANCELLED = { error: 'access_denied', error_subcode: 'cancel' };

export async function startPracticeMicrosoft(
  options: PracticeMicrosoftOptions,
): Promise<ScriptedServer> {
  const { accounts, tokens, port = 0 } = options;
  const byCode = new Map<string, SignIn>();

  function pickAnAccount({ path }: Asked): Answer {
    const asked = new URL(path, 'http://localhost').searchParams;
    const redirect = asked.get('redirect_uri') ?? '';
    const challenge = asked.get('code_challenge') ?? '';
    const separator = asked.get('response_mode') === 'fragment' ? '#' : '?';
    const linkTo = (words: string, answer: Record<string, string>) => {
      const returned = new URLSearchParams({ ...answer, state: asked.get('state') ?? '' });
      const address = `${redirect}${separator}${returned.toString()}`;
      return `<p><a href="${asText(address)}">${asText(words)}</a></p>`;
    };
    const links = accounts.map((account) => {
      const code = randomBytes(18).toString('base64url');
      byCode.set(code, { account, redirect, challenge });
      return linkTo(account, { code });
    });
    return page('Pick an account', links.join('') + linkTo('Cancel', ONE_CANCELLED));
  }

  function swapTheCode({ body, headers }: Asked): Answer {
    const field = (name: string) => (isARecord(body) ? (textIn(body, name) ?? '') : '');
    const signIn = byCode.get(field('code'));
    byCode.delete(field('code'));
    const challenge = createHash('sha256').update(field('code_verifier')).digest('base64url');
    if (signIn?.redirect !== field('redirect_uri') || signIn.challenge !== challenge) {
      return refusal('AADSTS70000: The code is not of this sign-in.');
    }
    // The installed application asks directly: a web page that asks in its name is refused.
    if (headers['origin'] !== undefined && signIn.redirect.startsWith('http://localhost:')) {
      return refusal('AADSTS90023: This application may not ask from a web page.');
    }
    const token = randomBytes(24).toString('base64url');
    tokens.set(token, signIn.account);
    return { body: { token_type: 'Bearer', expires_in: 3600, access_token: token } };
  }

  return startScriptedServer({
    port,
    routes: {
      'GET /:tenant/oauth2/v2.0/authorize': pickAnAccount,
      'POST /:tenant/oauth2/v2.0/token': swapTheCode,
    },
  });
}

function refusal(description: string): Answer {
  return { status: 400, body: { error: 'invalid_grant', error_description: description } };
}
