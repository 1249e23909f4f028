/** Shows the practice council's emails in the terminal, as sign-in codes are in them. */
import type { PracticeCouncil } from './council.ts';

const LOOKED_FOR_EVERY_MILLISECONDS = 1000;

/** Gives the function that ends it. */
export function tellOfEmails({ store }: PracticeCouncil): () => void {
  const timer = setInterval(() => {
    for (const { to, subject, code } of store.emails.splice(0)) {
      console.log(`An email to ${to}, ${subject}: the code is ${code}`);
    }
  }, LOOKED_FOR_EVERY_MILLISECONDS);
  return () => clearInterval(timer);
}
