/** Checks Microsoft's answers, and says what each means for the sign-in. */
import { recordFromJson, textIn } from '../../tools/records.ts';
import type { MicrosoftTokenAnswer } from '../../protocol/bridge.ts';
import type { MicrosoftPending } from './authorizeRequest.ts';

export type MicrosoftProblem = { kind: 'problem'; message: string };
export type MicrosoftCancelled = { kind: 'cancelled' };

const LONGEST_SIGN_IN_MILLISECONDS = 3_600_000;

const MESSAGE_DID_NOT_START_HERE =
  'That Microsoft sign-in did not start here, or was started twice. Sign in with Microsoft again.';
export const MESSAGE_TOOK_OVER_AN_HOUR =
  'That Microsoft sign-in took over an hour. Sign in with Microsoft again.';
const MESSAGE_NOT_FINISHED =
  'Microsoft did not finish the sign-in. Try again. If it keeps happening, your IT team may need to allow Ondraval.';

/**
 * `returned` is the query or the fragment of the address that Microsoft sent the browser back to.
 */
export function checkMicrosoftReturn(
  returned: string,
  pending: MicrosoftPending | null,
  now: number,
):
  | { kind: 'code'; code: string; pending: MicrosoftPending }
  | MicrosoftCancelled
  | MicrosoftProblem {
  const answer = new URLSearchParams(returned.replace(/^[?#]/, ''));
  const [states, codes] = [answer.getAll('state'), answer.getAll('code')];
  const isOurs = states.length === 1 && states[0] === pending?.state;
  if (pending === null || !isOurs || codes.length > 1) return problem(MESSAGE_DID_NOT_START_HERE);
  if (now - pending.startedAt > LONGEST_SIGN_IN_MILLISECONDS) {
    return problem(MESSAGE_TOOK_OVER_AN_HOUR);
  }
  const error = answer.get('error');
  if (error === 'access_denied' && answer.get('error_subcode') === 'cancel') {
    return { kind: 'cancelled' };
  }
  if (error !== null) return microsoftsProblem(answer.get('error_description'));
  const [code] = codes;
  return code ? { kind: 'code', code, pending } : problem(MESSAGE_DID_NOT_START_HERE);
}

export function readTokenAnswer({
  status,
  body,
}: MicrosoftTokenAnswer): { kind: 'token'; microsoftToken: string } | MicrosoftProblem {
  const answer = recordFromJson(body) ?? {};
  const microsoftToken = textIn(answer, 'access_token');
  if (status === 200 && microsoftToken) return { kind: 'token', microsoftToken };
  return microsoftsProblem(textIn(answer, 'error_description'));
}

/** The sentence includes Microsoft's own code, which tells an IT team what to allow. */
function microsoftsProblem(description: string | null): MicrosoftProblem {
  const [code] = /AADSTS\d+/.exec(description ?? '') ?? [];
  return problem(
    code ? `${MESSAGE_NOT_FINISHED} (Microsoft's code: ${code})` : MESSAGE_NOT_FINISHED,
  );
}

export function problem(message: string): MicrosoftProblem {
  return { kind: 'problem', message };
}
