/**
 * Keeps the session token out of everything that this process says. A token that was known once is
 * struck until the process ends, as a late line can be about a request that went with it.
 */
import { formsOfASecret, IN_PLACE_OF_THE_TOKEN, strikeOutSecrets } from '../../shared/secrets.ts';

export type TokenStriker = {
  know(token: string | null): void;
  /**
   * Strikes the token from a line of the log or a failure. Whatever follows "Bearer" goes too,
   * known or not.
   */
  strikeALine(text: string): string;
  /**
   * Strikes the token from every text in a message, at any depth. The word "bearer" alone strikes
   * nothing here, as a meeting's title may have it.
   */
  strikeIn<Message>(message: Message): Message;
};

const A_TOKEN_SENT = /\bbearer\s+\S+/gi;

export function createTokenStriker(): TokenStriker {
  const known = new Set<string>();
  const strike = (text: string) => strikeOutSecrets(text, known, IN_PLACE_OF_THE_TOKEN);
  return {
    know(token) {
      for (const form of formsOfASecret(token ?? '')) known.add(form);
    },
    strikeALine: (text) => strike(text.replace(A_TOKEN_SENT, `Bearer ${IN_PLACE_OF_THE_TOKEN}`)),
    strikeIn: (message) =>
      JSON.parse(JSON.stringify(message), (_name, value: unknown) =>
        typeof value === 'string' ? strike(value) : value,
      ),
  };
}
