/**
 * The last guard before the capture's log: strikes out every password that this process has been
 * given, and any that stands in an address. Nothing that is logged is meant to hold one.
 */
import { formsOfASecret, strikeOutSecrets, STRUCK_OUT } from '../../shared/secrets.ts';

export type Redactor = {
  /** For the life of the process: a late line may be about a broadcast long over. */
  keepOut(secret: string): void;
  redact(text: string): string;
};

/** A user and a password before a host. The user stays. */
const PASSWORD_IN_AN_ADDRESS = /(\/\/[^:/@\s]+:)[^@\s]*@/g;

export function createRedactor(): Redactor {
  const keptOut = new Set<string>();
  return {
    keepOut(secret) {
      for (const form of formsOfASecret(secret)) keptOut.add(form);
    },
    // The passwords first: one that holds an "@" would be struck out of an address only in part.
    redact: (text) =>
      strikeOutSecrets(text, keptOut).replace(PASSWORD_IN_AN_ADDRESS, `$1${STRUCK_OUT}@`),
  };
}
