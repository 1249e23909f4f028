import { useEffect, useState } from 'react';
import { realTimers } from '../../../tools/timers.ts';

const SAID_FOR_MILLISECONDS = 3000;
const COPIED_TEXT = 'Copied.';
const COULD_NOT_COPY_TEXT = 'This device would not copy it. Select it and copy it by hand.';

/** Copies texts, and says how the last copy went for as long as people need to read that. */
export function useCopying(): {
  copied: { what: string; says: string } | null;
  copy(what: string, text: string): void;
} {
  const [copied, setCopied] = useState<{ what: string; says: string } | null>(null);
  useEffect(
    () => (copied ? realTimers.after(SAID_FOR_MILLISECONDS, () => setCopied(null)) : undefined),
    [copied],
  );
  return {
    copied,
    copy(what, text) {
      const say = (says: string) => setCopied({ what, says });
      // A page that doesn't come over HTTPS has no clipboard, so even reading `clipboard` can fail.
      const copying = async () => navigator.clipboard.writeText(text);
      copying().then(
        () => say(COPIED_TEXT),
        () => say(COULD_NOT_COPY_TEXT),
      );
    },
  };
}

export function copyThisLabel(what: string): string {
  return `Copy the ${what.toLowerCase()}`;
}
