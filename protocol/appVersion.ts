/** The build puts this in, from package.json. */
declare const BUILT_IN_VERSION: { version: string; buildNumber: number } | undefined;

const BUILT =
  typeof BUILT_IN_VERSION === 'undefined' ? { version: '0.0.0', buildNumber: 0 } : BUILT_IN_VERSION;

/** The version that the screens tell vorbels, which says until when each version may be used. */
export const APP_VERSION = BUILT.version;
/** A whole number that rises with each build that is released. */
export const APP_BUILD = BUILT.buildNumber;
