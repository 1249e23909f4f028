/** Tells each time that the application comes to the front again. */
import { tabletBridge } from './tablet.ts';

export function onActive(listener: () => void): () => void {
  const tablet = tabletBridge();
  if (tablet) return tablet.onActive(listener);
  const whenVisible = () => {
    if (document.visibilityState === 'visible') listener();
  };
  document.addEventListener('visibilitychange', whenVisible);
  return () => document.removeEventListener('visibilitychange', whenVisible);
}

export function isInFront(): boolean {
  return document.visibilityState !== 'hidden';
}

/** Tells each time that the application goes into the background. */
export function onLeavingTheFront(listener: () => void): () => void {
  const whenHidden = () => {
    if (!isInFront()) listener();
  };
  document.addEventListener('visibilitychange', whenHidden);
  return () => document.removeEventListener('visibilitychange', whenHidden);
}
