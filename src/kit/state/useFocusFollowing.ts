import { useEffect, useRef } from 'react';

/** Into the question as soon as it is asked, and back to the button when that is over. */
export function useFocusFollowing(isAsking: boolean) {
  const askButton = useRef<HTMLButtonElement>(null);
  const question = useRef<HTMLParagraphElement>(null);
  const wasAsking = useRef(false);
  useEffect(() => {
    if (isAsking) question.current?.focus();
    else if (wasAsking.current) askButton.current?.focus();
    wasAsking.current = isAsking;
  }, [isAsking]);
  return { askButton, question };
}
