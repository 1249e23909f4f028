/** Talks to Teams through Microsoft's own library for tabs. */
import { app, authentication, pages } from '@microsoft/teams-js';
import type { TeamsClient } from './teamsClient.ts';

/**
 * Each member passes a call on to the library and turns its names and shapes into those of
 * TeamsClient.
 */
export const microsoftTeams: TeamsClient = {
  initialise: () => app.initialize(),
  async readContext() {
    const { page, app: host } = await app.getContext();
    // The library leaves these two out when it has no value, while TeamsClient promises null, so
    // undefined is turned into null here.
    return {
      frameContext: page.frameContext ?? null,
      subPageId: page.subPageId ?? null,
      theme: host.theme,
    };
  },
  onThemeChange: (listener) => app.registerOnThemeChangeHandler(listener),
  getToken: () => authentication.getAuthToken(),
  canNavigateWithinTheApp: () => pages.currentApp.isSupported(),
  navigateWithinTheApp: (pageId, subPageId) => pages.currentApp.navigateTo({ pageId, subPageId }),
  // The library's event is wrapped in two functions, so registerTheTab can answer later, once
  // setConfig has settled, without knowing the event.
  onSave: (save) =>
    pages.config.registerOnSaveHandler((event) =>
      save({
        saved: () => event.notifySuccess(),
        notSaved: (because) => event.notifyFailure(because),
      }),
    ),
  configureTheTab: ({ contentAddress, pageId, suggestedName }) =>
    pages.config.setConfig({
      contentUrl: contentAddress,
      entityId: pageId,
      suggestedDisplayName: suggestedName,
    }),
  tabCanBeSaved: () => pages.config.setValidityState(true),
};
