/**
 * A reload takes the page as it stands: whatever would be lost by one holds the update, and the offer
 * to reload waits until nothing does.
 */
import { useEffect, useState } from 'react';
import { askBeforeThePageIsLeft } from '../../device/askBeforeThePageIsLeft.ts';
import { isTabletApp } from '../../device/tablet.ts';
import { createStore, type Readable } from '../state/store.ts';
import { useStore } from '../state/useController.ts';

type PageUpdate = { isReady: boolean; holds: number };

const update = createStore<PageUpdate>({ isReady: false, holds: 0 });
export const pageUpdate: Readable<PageUpdate> = update;
const unsaved = createStore(0);

/** Gives the release, which counts once. */
function holdTheUpdate(): () => void {
  change({ holds: update.state().holds + 1 });
  let isHeld = true;
  return () => {
    if (!isHeld) return;
    isHeld = false;
    change({ holds: update.state().holds - 1 });
  };
}

/** A newer build was seen. Only a reload ends that. */
export function theUpdateIsReady(): void {
  change({ isReady: true });
}

export function useHoldTheUpdate(isHeld: boolean): void {
  useEffect(() => (isHeld ? holdTheUpdate() : undefined), [isHeld]);
}

/** For what is lost with the open page too: whoever leaves it by another way than its Back is asked first. */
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

/** For what would take the place of what is typed: the new value waits until that is saved. */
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
