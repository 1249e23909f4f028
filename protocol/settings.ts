/**
 * Every address and id that a release fills in: all that an installed copy talks to or opens. Until
 * then, the names are in a domain that nobody can own, so that no sign-in can reach a stranger.
 *
 * A build for practice, tests or staging takes other values from the JSON file that
 * ONDRAVAL_SETTINGS names. They are built in, so an installed copy can't be given any.
 */

const RELEASE = {
  vorbelsUrl: 'https://vorbels.ondraval.example',
  uploadUrl: 'https://ve-zevoda.ondraval.example',
  /** Council logos, photos, recordings and statistics files, read without a sign-in. */
  archiveUrl: 'https://archive.ondraval.example',
  transcriptionUrl: 'https://transcription.ondraval.example/api',
  /** Where the picture of a meeting on air comes from, whichever vorbels the application talks to. */
  livePictureUrl: 'https://vorbels.ondraval.example',
  /** Where a meeting is published when vorbels names no place. */
  ingestHost: 'ingest.ondraval.example',

  microsoftLoginUrl: 'https://microsoft-login.ondraval.example',
  microsoftClientId: '00000000-0000-0000-0000-000000000000',
  /**
   * The one organisation whose accounts may sign in, as a GUID or domain. Empty lets in any
   * organisation.
   */
  microsoftTenant: '',

  privacyUrl: 'https://www.ondraval.example/privacy',
  termsUrl: 'https://www.ondraval.example/terms',
  helpUrl: 'https://www.ondraval.example/help',
  downloadUrl: 'https://www.ondraval.example/download',
  supportEmail: 'support@ondraval.example',
  copyrightLine: 'Copyright Ondraval',
  /** Where the application itself runs as a web page. */
  webAppUrl: 'https://app.ondraval.example',
  /** Each address is empty while the application isn't in that store. */
  appStoreUrl: '',
  playStoreUrl: '',
  microsoftStoreUrl: '',
  tabletAppId: 'example.ondraval.app',

  /** Who signs the application: an update signed by anybody else is refused. */
  publisher: 'Kestrine',
  publisherCountry: 'GB',
  /** The object identifier that the signing service gave the publisher's own certificate profile. */
  artifactSigningProfile: '1.3.6.1.4.1.311.97.0.0.0.0.0',
  /**
   * The id by which the operating system knows the desktop application. A Mac's bundle has it. On
   * Windows the installer gives it to the shortcuts, without which Windows shows no notification.
   */
  desktopAppId: 'example.ondraval.desktop',
  appleTeam: 'XXXXXXXXXX',
};

export type Settings = Readonly<typeof RELEASE>;

/** Put in by the build. */
declare const BUILT_IN_SETTINGS: Partial<Settings> | undefined;

export const SETTINGS: Settings = {
  ...RELEASE,
  ...(typeof BUILT_IN_SETTINGS === 'undefined' ? {} : BUILT_IN_SETTINGS),
};

export const LIVE_VORBELS_URL = SETTINGS.vorbelsUrl;
export const LIVE_UPLOAD_URL = SETTINGS.uploadUrl;
