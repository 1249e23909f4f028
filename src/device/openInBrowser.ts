import { tabletBridge } from './tablet.ts';

/** Outside the application. A browser may refuse, so the page offers a link to the same address too. */
export function openInBrowser(address: string): void {
  const tablet = tabletBridge();
  if (tablet) tablet.openBrowser(address).catch(() => {});
  else window.open(address, '_blank', 'noopener');
}
