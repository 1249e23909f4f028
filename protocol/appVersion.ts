/** What the screens tell vorbels of themselves: it says from when on a version may no longer be used. */
export const APP_VERSION = '1.0.3';
/** A whole number that rises with each build that is released. */
export const APP_BUILD = 11;
