/** Who is signed in on this computer, asked of vorbels once for each session token in a run. */
import type { RecordingInHand } from '../recordings/recordingAsItStands.ts';
import {
  isAt,
  signedInEnded,
  signedInNotSaid,
  type SignedInPerson,
} from '../vorbels/finishingAnswers.ts';
import { waits, type RecordingLeft, type RunContext } from './runContext.ts';

/** A person at the recording's council. What follows is asked with this very token. */
export type SomeoneAtTheCouncil = { readonly token: string; readonly person: number };

/**
 * Gives the person signed in at the council. When there is none, notes what the recording waits for
 * and gives how it is left.
 */
export async function someoneAt(
  council: string,
  run: RunContext,
  recording: RecordingInHand,
): Promise<SomeoneAtTheCouncil | RecordingLeft> {
  const { token, who } = await whoIsSignedIn(run);
  if (isAt(who, council)) return { token, person: who.person };
  if (who.kind === 'ended') {
    const saying = 'nobody is signed in, or the session has ended: waiting for a sign-in';
    return waits(run, recording, 'signIn', saying);
  }
  if (who.kind === 'notSaid') {
    const saying = 'vorbels did not say who is signed in: trying later';
    return waits(run, recording, 'ondraval', saying);
  }
  const saying = `the person signed in is at another council: waiting for someone at ${council}`;
  return waits(run, recording, 'anotherCouncil', saying);
}

async function whoIsSignedIn(run: RunContext): Promise<{ token: string; who: SignedInPerson }> {
  const token = run.parts.token();
  if (token === null) return { token: '', who: signedInEnded };
  if (run.signIn?.token === token) return run.signIn;
  if (run.vorbelsDidNotAnswer) return { token, who: signedInNotSaid };
  const answer = { token, who: await run.vorbels.whoIsSignedIn(token) };
  if (answer.who.kind !== 'notSaid') run.signIn = answer;
  return answer;
}

/** The token for a question about a recording: one whose person the run knows, if there is one. */
export function tokenToAskWith({ signIn, parts }: RunContext): string {
  return signIn?.token ?? parts.token() ?? '';
}
