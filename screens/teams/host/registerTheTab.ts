import { TEAMS_PAGE_ID } from './tabAddresses.ts';
import type { TeamsClient } from './teamsClient.ts';

/** Lets the person who adds Ondraval to a meeting save it there as a tab with this address. */
export async function registerTheTab(client: TeamsClient, contentAddress: string): Promise<void> {
  const tab = { contentAddress, pageId: TEAMS_PAGE_ID, suggestedName: 'Ondraval' };
  client.onSave((answer) => {
    client.configureTheTab(tab).then(answer.saved, (failure: unknown) =>
      // Teams shows this reason to the person.
      answer.notSaved(failure instanceof Error ? failure.message : String(failure)),
    );
  });
  client.tabCanBeSaved();
}
