/**
 * The server's side of the Adobe credential exchange. A publisher that names no user is asked for
 * one. One that names its user gets a challenge, and one that answers the challenge is let in or
 * turned down. Whether the user exists shows only at the end.
 */
import { createHash, randomBytes } from 'node:crypto';

export type Verdict =
  | { letIn: true; user: string | null }
  /** `words` is what the refusal of the connect says. */
  | { letIn: false; words: string };

const NEEDS_A_CREDENTIAL = '[ AccessManager.Reject ] : [ code=403 need auth; authmod=adobe ] : ';
const ABOUT_THE_CREDENTIAL = '[ AccessManager.Reject ] : [ authmod=adobe ] : ';

/** Judges the query that a publisher puts after the application's name. */
export function createCredentialExchange(
  credential: { user: string; password: string } | null,
): (query: string) => Verdict {
  /** The salt of each challenge given and not yet answered, by its opaque. */
  const salts = new Map<string, string>();

  return (query) => {
    if (credential === null) return { letIn: true, user: null };
    const given = valuesIn(query);
    const user = given.get('user');
    if (given.get('authmod') !== 'adobe' || user === undefined) {
      return { letIn: false, words: NEEDS_A_CREDENTIAL };
    }

    const response = given.get('response');
    if (response === undefined) {
      const [salt, challenge, opaque] = [newText(), newText(), newText()];
      salts.set(opaque, salt);
      const values = `user=${user}&salt=${salt}&challenge=${challenge}&opaque=${opaque}`;
      return { letIn: false, words: `${ABOUT_THE_CREDENTIAL}?reason=needauth&${values}` };
    }

    const opaque = given.get('opaque') ?? '';
    const salt = salts.get(opaque);
    salts.delete(opaque);
    const secret = hashOf(credential.user + (salt ?? '') + credential.password);
    const expected = hashOf(secret + opaque + (given.get('challenge') ?? ''));
    if (salt !== undefined && user === credential.user && response === expected) {
      return { letIn: true, user };
    }
    return { letIn: false, words: `${ABOUT_THE_CREDENTIAL}?reason=authfailed&opaque=${opaque}` };
  };
}

/** Nothing in such a query is percent-encoded, and base64 ends in "=". */
function valuesIn(query: string): Map<string, string> {
  const pairs = query.split('&').map((pair): [string, string] => {
    const equals = pair.indexOf('=');
    return [pair.slice(0, equals), pair.slice(equals + 1)];
  });
  return new Map(pairs);
}

/** The text ends in "==", which a careless reader of the query would cut off. */
function newText(): string {
  return randomBytes(10).toString('base64');
}

function hashOf(text: string): string {
  return createHash('md5').update(text).digest('base64');
}
