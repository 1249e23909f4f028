/** The sentences of the tab in Microsoft Teams. */
import { MESSAGE_PAUSED_IN_TEAMS } from '../broadcast/words/anotherSystem.ts';
import { type HeardOnAir, JUDGEMENT_IN_WORDS } from '../broadcast/words/capture.ts';

/**
 * `as const` gives each sentence its own literal type and makes the properties readonly to the
 * type checker. notCarriedOut puts into words what hasLostAPress records in the signedIn state:
 * the press went with the old session and is not repeated by itself.
 */
export const TEAMS_TAB_WORDS = {
  notInTeams: 'Open Ondraval from its tab in Microsoft Teams.',
  opening: 'Opening Ondraval…',
  cannotKeepTheSignIn: 'Teams would not let Ondraval keep its sign-in here.',
  signedOut: 'You have signed out of Ondraval.',
  signIn: 'Sign in with Teams',
  notCarriedOut:
    'Ondraval had to sign in again, so what you pressed was not carried out. Press it again.',
} as const;

export const ADD_THE_TAB_WORDS = {
  heading: 'Add Ondraval',
  ready: 'Ondraval is ready to add. Press Save.',
  failed: 'Ondraval could not set up the tab. Close this and try adding it again.',
} as const;

/**
 * anyCouncil and linkedCouncils introduce the same choice for two kinds of account, the two that
 * `master` tells apart in the choosingCouncil state. linkExplained belongs to linkNeeded, and its
 * promise holds because signInWithMicrosoft takes no invitation; only joinWithMicrosoft does.
 */
export const TEAMS_SIGN_IN_WORDS = {
  signingIn: 'Signing in with Microsoft…',
  tryAgain: 'Try again',

  chooseCouncil: 'Choose a council',
  anyCouncil:
    'This is the Ondraval support account, which can open any council. Choose the one to run meetings for.',
  linkedCouncils:
    'Your Microsoft account is linked at more than one council. Choose the one to run meetings for.',

  link: 'Link your Ondraval account',
  linkExplained:
    'You are signed in with Microsoft, but this Microsoft account is not linked to Ondraval yet. Enter the invitation code from your email to link it. You will not need the code, or a password, again.',
  code: 'Code from your email',
  linkAndSignIn: 'Link and sign in',
  linking: 'Linking…',

  terms: 'Terms of use',
} as const;

/**
 * The lead quotes the menus of Teams, and publishDetails the labels of its fields. They have to
 * match what Teams shows, or the person cannot find where to paste the address and key.
 */
export const TEAMS_READY_WORDS = {
  /** Shown instead of a meeting's name. */
  heading: 'Ready to broadcast',
  lead: 'Ready to broadcast. In Teams, choose Apps, then Customise…, and paste the address and key below into Customised streaming.',
  /** The names that Teams uses for them. */
  publishDetails: { server: 'Stream URL', streamName: 'Stream key' },
  broadcastIt: 'Broadcast it',
} as const;

/**
 * The address and key are still needed on air, because Teams asks for them again whenever its
 * streaming is restarted.
 */
export const TEAMS_ON_AIR_WORDS = {
  /** Shown instead of a meeting's name. */
  heading: 'On air',
  listenersCannotHear:
    'Ondraval started the meeting but could not open the stream to listeners. The sound is being recorded. Try Stop and Start again.',
  stopQuestion: 'Stop the broadcast? Turn streaming off in Teams as well.',
  startStreamingAgain: "Start Teams' streaming again",
  hideTheDetails: 'Hide the address and key',
  streamingStopped:
    "If Teams' streaming is stopped, start it again in Customised streaming with the address and key below. Teams does not keep them.",
} as const;

/**
 * The Record type demands a sentence for each HeardOnAir value, so a value added there does not
 * compile until it has one here. notPublic and paused are taken from the broadcast words, so an
 * edit there changes this tab too. notReaching and notReachingListeners differ in where the sound
 * stops: before Ondraval, or after it.
 */
export const TEAMS_JUDGEMENT_IN_WORDS: Readonly<Record<HeardOnAir, string>> = {
  starting: 'Starting. Waiting for the sound to arrive.',
  onAir: 'On air. Sound is reaching listeners.',
  notPublic: JUDGEMENT_IN_WORDS.notPublic,
  notConfirmed: 'Waiting for Ondraval to confirm the stream.',
  notReaching: 'No sound is reaching Ondraval. Check the meeting is still streaming to it.',
  notReachingListeners: 'Sound is reaching Ondraval but is not getting to listeners yet.',
  noLongerLive: 'This meeting is no longer live.',
  paused: MESSAGE_PAUSED_IN_TEAMS,
};

export const TEAMS_STOPPED_WORDS = {
  heading: 'Broadcast stopped',
  lead: 'Ondraval has stopped the broadcast. Turn streaming off in Teams if you have not already.',
  notOpened:
    "Teams did not open the Ondraval tab. To let the public hear the recording, open the meeting's Publishing tab under Meetings, in the Ondraval tab or on any device.",
  back: 'Back to meetings',
} as const;

export function broadcastInsteadQuestion(title: string): string {
  // The title goes in as it is, without quotation marks: 'Planning' gives "Broadcast Planning
  // instead?".
  return `Ondraval already has a meeting ready. Broadcast ${title} instead?`;
}
