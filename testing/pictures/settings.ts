/*
 * Shows the Settings page with its YouTube channel and its people in the states they can be in.
 * Each entry hands over up to three things: steps to take once Settings is open, a change to the
 * council made before it is opened, and the words that must be in view. The changes go into the
 * council's row in the store, so a channel or an invited person left by one run has to be dealt
 * with by the next.
 */
import type { PracticeCouncil } from '../../practice/council/council.ts';
import { COUNCIL, FORUM, MEETING_DUE_NOW } from '../../practice/council/example.ts';
import { councilIn } from '../../practice/council/store.ts';
import { picturesOf, press, type Pictures } from './picture.ts';

const settings = picturesOf('Settings');

const INVITED = 'nadia.rahman@ferncombe.gov.uk';

function withoutAChannel({ store }: PracticeCouncil): void {
  councilIn(store, COUNCIL).youTube = null;
}

function withAnEndedChannel({ store }: PracticeCouncil): void {
  // Without a channel there is nothing to mark, and the council stays as it was.
  const { youTube } = councilIn(store, COUNCIL);
  if (youTube) youTube.mustConnectAgain = true;
}

/** The earlier videos of two meetings are still to be seen on YouTube. */
function withVideosLeft(council: PracticeCouncil): void {
  const { meetings, title } = councilIn(council.store, COUNCIL);
  const channel = { title, mustConnectAgain: false, connectedAtMs: Date.now(), connectedBy: null };
  councilIn(council.store, COUNCIL).youTube = channel;
  // The order matters: it is the order in which the picture's sentence names them, Town centre
  // forum and then Full Council.
  const leftShowing = [FORUM, MEETING_DUE_NOW].map((id) => meetings.get(id)?.title);
  council.vorbels.script('POST /account/youtube/:council/disconnect', {
    answer() {
      // The channel goes only when the disconnection is answered, so Settings still shows it until
      // then.
      withoutAChannel(council);
      return { body: { success: 1, leftShowing } };
    },
  });
}

export const pictures: Pictures = {
  settings: settings((page) => press(page, 'Connect a YouTube channel'), withoutAChannel, [
    "Open Google's page",
  ]),
  'settings-connected': settings(),
  'settings-connect-again': settings(undefined, withAnEndedChannel, [
    "YouTube has ended this council's access. Connect the channel again to send more recordings.",
  ]),
  'settings-disconnect': settings((page) => press(page, 'Disconnect this channel'), undefined, [
    'Disconnect',
    'Keep it connected',
  ]),
  'settings-videos-left': settings(
    async (page) => {
      await press(page, 'Disconnect this channel');
      await press(page, 'Disconnect');
      await page.getByText('The earlier videos of these meetings').waitFor();
    },
    withVideosLeft,
    [
      'The earlier videos of these meetings were not Private yet, and Ondraval can no longer change them: Town centre forum; Full Council. Make them Private in YouTube Studio.',
    ],
  ),
  people: settings(
    async (page) => {
      await press(page, 'Hannah Doyle, Member');
      await press(page, 'Remove Hannah Doyle');
    },
    undefined,
    ['Remove Hannah Doyle', 'Keep them'],
  ),
  'people-invited': settings(
    async (page) => {
      await press(page, 'Tom Ashdown, Member · Invited');
      await page.getByLabel('Their name').fill('Nadia Rahman');
      await page.getByLabel('Their email').fill(INVITED);
      await press(page, 'Invite');
      await page.getByText('Their code is on its way').waitFor();
    },
    ({ store }) => {
      const { people } = councilIn(store, COUNCIL);
      // The steps above invite this person anew on each run. If the last run's invitation is still
      // at the end of the list, it is taken off first; an empty list is left alone.
      if (people.at(-1)?.email === INVITED) people.pop();
    },
  ),
};
