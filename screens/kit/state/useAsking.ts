import { useEffect, useRef, useState } from 'react';

/** Keeps whether a button has been replaced by its `Question`. */
export function useAsking(alreadyAsked = false) {
  const [wasPressed, setWasPressed] = useState(false);
  const isAsking = wasPressed || alreadyAsked;
  return {
    isAsking,
    askButton: useFocusBack(isAsking),
    ask: () => setWasPressed(true),
    forget: () => setWasPressed(false),
  };
}

/**
 * Gives a `ref` for a button that is replaced by something else. The focus comes back to the button
 * afterwards.
 */
export function useFocusBack(isOpen: boolean) {
  const button = useRef<HTMLButtonElement>(null);
  const wasOpen = useRef(false);
  useEffect(() => {
    if (!isOpen && wasOpen.current) button.current?.focus();
    wasOpen.current = isOpen;
  }, [isOpen]);
  return button;
}
