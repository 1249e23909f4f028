/** The few things that the tab asks of Microsoft Teams. */

export type TeamsClient = {
  /** Before anything else. It fails for a page that is not inside Teams. */
  initialise(): Promise<void>;
  readContext(): Promise<{
    frameContext: string | null;
    subPageId: string | null;
    theme: string | null;
  }>;
  onThemeChange(listener: (theme: string) => void): void;
  /** Of the person signed in to Teams, for this application. */
  getToken(): Promise<string>;
  canNavigateWithinTheApp(): boolean;
  navigateWithinTheApp(pageId: string, subPageId: string): Promise<void>;

  /** While the tab is being added: the press of Save waits for one of the answers. */
  onSave(save: (answer: { saved(): void; notSaved(because: string): void }) => void): void;
  configureTheTab(tab: TabConfiguration): Promise<void>;
  /** Lets the person press Save. */
  tabCanBeSaved(): void;
};

export type TabConfiguration = {
  contentAddress: string;
  pageId: string;
  suggestedName: string;
};
