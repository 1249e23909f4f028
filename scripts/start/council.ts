/**
 * Tells the person at the terminal how to reach the practice council, and serves its screens to
 * browsers.
 */
import { join } from 'node:path';
import { screensForTheCouncil } from '../../practice/council/builtCopy.ts';
import { serveTheScreens } from '../../testing/screens/screensServer.ts';
import type { PracticeCouncil } from '../../practice/council/council.ts';
import { ADMIN } from '../../practice/council/example.ts';
import { tellOfEmails } from '../../practice/council/emails.ts';

/** Gives the function that ends it all. */
export async function showTheCouncil(
  council: PracticeCouncil,
  folder: string,
): Promise<() => Promise<void>> {
  const screensFolder = join(folder, 'screens');
  screensForTheCouncil(screensFolder, council.settings);
  const server = await serveTheScreens(screensFolder, council.settings);
  const stopTelling = tellOfEmails(council);
  console.log(
    'A practice council runs on this computer, where a meeting is due now. Nothing leaves it.',
  );
  console.log(`  Council   ${ADMIN.council}`);
  console.log(`  Email     ${ADMIN.email}`);
  console.log(`  Password  ${ADMIN.password}`);
  console.log(`Any browser here shows the same screens at ${server.address}`);
  return async () => {
    stopTelling();
    await server.close();
  };
}
