import { captureForThisDevice } from '../../capture/nativeCapture.ts';
import { reloadThePage } from '../../device/view.ts';

/** The browser's broadcast is taken up again by the page that comes after this one. */
export function reloadToCarryOn(): void {
  captureForThisDevice()?.letAReloadThrough?.();
  reloadThePage();
}
