/** Put in by the build, from package.json. */
declare const BUILT_IN_VERSION: { version: string; buildNumber: number } | undefined;

const BUILT =
  typeof BUILT_IN_VERSION === 'undefined' ? { version: '0.0.0', buildNumber: 0 } : BUILT_IN_VERSION;

/** What the screens tell vorbels of themselves: it says from when on a version may no longer be used. */
export const APP_VERSION = BUILT.version;
/** A whole number that rises with each build that is released. */
export const APP_BUILD = BUILT.buildNumber;
