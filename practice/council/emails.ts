/** Tells in the terminal what the practice council writes to people: their codes are in it. */
import type { PracticeCouncil } from './council.ts';

const LOOKED_FOR_EVERY_MILLISECONDS = 1000;

/** Gives what ends it. */
export function tellOfEmails({ store }: PracticeCouncil): () => void {
  const timer = setInterval(() => {
    for (const { to, subject, code } of store.emails.splice(0)) {
      console.log(`An email to ${to}, ${subject}: the code is ${code}`);
    }
  }, LOOKED_FOR_EVERY_MILLISECONDS);
  return () => clearInterval(timer);
}
