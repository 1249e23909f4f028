/** Checks what people typed before a sign-in is sent. */
import { isACouncilName } from '../../../protocol/captureProtocol.ts';

const AN_INVITATION = /^[A-Za-z0-9_-]{16,128}$/;
const SHORTEST_PASSWORD = 10;
const LONGEST_PASSWORD = 256;

/** Null for a text that can't be a council's short name. */
export function councilFromText(text: string): string | null {
  const council = text.trim().toLowerCase();
  return isACouncilName(council) ? council : null;
}

/** A code that is copied from an email can have line breaks in it. */
export function invitationFromText(text: string): string {
  return text.replaceAll(/\s/g, '');
}

export function invitationProblem(text: string): string | null {
  const invitation = invitationFromText(text);
  // An empty code gets no message here, as the field itself says that it must be filled in.
  if (invitation === '' || AN_INVITATION.test(invitation)) return null;
  return 'That is not the code from your email. Copy it again, all of it, and nothing after it.';
}

export function passwordProblem({ length }: string): string | null {
  if (length < SHORTEST_PASSWORD) return 'A password needs at least 10 characters.';
  return length > LONGEST_PASSWORD ? 'A password can have at most 256 characters.' : null;
}
