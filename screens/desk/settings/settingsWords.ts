/**
 * Holds the fixed texts of the YouTube panel, which imports them as `WORDS`. Two of them depend on
 * constants in channelConnection.ts: "a few seconds" stands for its 3000 ms between questions, and
 * "ten minutes" for its limit of 600,000 ms, so they have to change together. `asksAgain` is
 * placed after a problem's own message and a space, so it has to stay a full sentence.
 */
export const CHANNEL_WORDS = {
  reading: "Reading the council's YouTube connection…",
  notSetUp: 'YouTube is not set up on Ondraval yet.',
  accessEnded:
    "YouTube has ended this council's access. Connect the channel again to send more recordings.",
  explained:
    "Connecting a channel lets Ondraval upload a meeting's recording to it when someone at your council asks, and change who can see those videos. Ondraval keeps the access Google gives it, the channel's name and ID, and the IDs of the videos it makes. It reads and changes nothing else on the channel.",
  privacyPolicy: "Ondraval's privacy policy",
  connect: 'Connect a YouTube channel',
  chooseOnGooglesPage:
    "Choose the channel on Google's page. This page changes when it is connected.",
  openGooglesPage: "Open Google's page",
  asksAgain: 'This page will ask again in a few seconds.',
  stoppedWaiting:
    'This page stopped waiting for Google after ten minutes, and no channel has connected. To try again, connect a YouTube channel.',
  disconnect: 'Disconnect this channel',
  disconnectQuestion:
    'Disconnect this channel? Ondraval gives up its access and deletes what it holds about the channel and its videos. Videos already on the channel stay there: to delete those, use YouTube.',
  disconnectYes: 'Disconnect',
  disconnectNo: 'Keep it connected',
} as const;
