import { useEffect, useRef, useState } from 'react';

/** For a button that gives way to a `Question`. */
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

/** To be put on the button that opened something in its place: the focus comes back when that is over. */
export function useFocusBack(isOpen: boolean) {
  const button = useRef<HTMLButtonElement>(null);
  const wasOpen = useRef(false);
  useEffect(() => {
    if (!isOpen && wasOpen.current) button.current?.focus();
    wasOpen.current = isOpen;
  }, [isOpen]);
  return button;
}
