/** Keeps the offer to reload for an update back while a reload would lose something. */
import { useEffect, useState } from 'react';
import { askBeforeThePageIsLeft } from '../../device/askBeforeThePageIsLeft.ts';
import { isTabletApp } from '../../device/tablet.ts';
import { createStore, type Readable } from '../state/store.ts';
import { useStore } from '../state/useController.ts';

type PageUpdate = { isReady: boolean; holds: number };

const update = createStore<PageUpdate>({ isReady: false, holds: 0 });
export const pageUpdate: Readable<PageUpdate> = update;
const unsaved = createStore(0);

/** Holds the update until the function that this gives is called. */
function holdTheUpdate(): () => void {
  change({ holds: update.state().holds + 1 });
  let isHeld = true;
  return () => {
    if (!isHeld) return;
    isHeld = false;
    change({ holds: update.state().holds - 1 });
  };
}

/** Called when a newer build was seen. It stays known until the page is reloaded. */
export function theUpdateIsReady(): void {
  change({ isReady: true });
}

export function useHoldTheUpdate(isHeld: boolean): void {
  useEffect(() => (isHeld ? holdTheUpdate() : undefined), [isHeld]);
}

/**
 * Reports unsaved work, which would be lost not only with a reload but with the open page. People
 * who leave the page in any way are asked first.
 */
export function useUnsavedWork(isUnsaved: boolean): void {
  useHoldTheUpdate(isUnsaved);
  useEffect(() => {
    if (!isUnsaved) return undefined;
    unsaved.set(unsaved.state() + 1);
    const stopAsking = isTabletApp() ? null : askBeforeThePageIsLeft();
    return () => {
      unsaved.set(unsaved.state() - 1);
      stopAsking?.();
    };
  }, [isUnsaved]);
}

export function isWorkUnsaved(): boolean {
  return unsaved.state() > 0;
}

export function useWorkUnsaved(): boolean {
  return useStore(unsaved) > 0;
}

/**
 * Keeps the old value while there is unsaved work, as the new one would replace what is on the
 * page.
 */
export function useKeptWhile(isUnsaved: boolean, value: boolean): boolean {
  const [kept, setKept] = useState(value);
  if (kept !== value && !isUnsaved) setKept(value);
  return kept;
}

export function useUpdateReady(): boolean {
  const { isReady, holds } = useStore(pageUpdate);
  return isReady && holds === 0;
}

export function useUpdateHeld(): boolean {
  return useStore(pageUpdate).holds > 0;
}

function change(changed: Partial<PageUpdate>): void {
  update.set({ ...update.state(), ...changed });
}
