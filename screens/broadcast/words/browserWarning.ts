/** The warning before somebody broadcasts from a web browser, and the banner while they do. */

export const BROWSER_WARNING_HEADING = 'Broadcast from this web browser?';
export const LABEL_THE_INSTALLED_APP = 'The installed app';
export const INSTALLED_APP_EXPLAINED =
  'Keeps broadcasting if its window is closed or left in the background, and keeps the whole recording safe on this device.';
export const LABEL_THIS_BROWSER = 'This browser';
export const THIS_BROWSER_EXPLAINED =
  'Stops if this tab is closed or this device sleeps, and can falter if the tab is left in the background.';
export const LABEL_DOWNLOAD_THE_APP = 'Download the app for this device';
export const MESSAGE_IT_MAY_INSTALL_IT =
  'On a council device, your IT team may need to install it for you.';
export const LABEL_CANCEL = 'Cancel';
export const LABEL_BROADCAST_FROM_THIS_BROWSER = 'Broadcast from this browser anyway';
export const BROWSER_BANNER = 'Broadcasting from a web browser, the backup way.';
export const BROWSER_BANNER_ADVICE =
  'Keep this tab open and in front, and this device plugged in and awake.';
export const LABEL_GET_THE_APP = 'Get the app';
export const BROWSER_WARNING_LEAD = 'A web browser is the backup way to broadcast.';
/** This sentence follows the lead, in strong type. */
export const BROWSER_WARNING_LEAD_STRONG = 'The Ondraval app is far more reliable.';
