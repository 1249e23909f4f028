/** What the tab needs from Microsoft Teams. */

export type TeamsClient = {
  /** Must be called before anything else. Fails for a page that is not inside Teams. */
  initialise(): Promise<void>;
  readContext(): Promise<{
    frameContext: string | null;
    subPageId: string | null;
    theme: string | null;
  }>;
  onThemeChange(listener: (theme: string) => void): void;
  /** A token for this application, of the person who is signed in to Teams. */
  getToken(): Promise<string>;
  canNavigateWithinTheApp(): boolean;
  navigateWithinTheApp(pageId: string, subPageId: string): Promise<void>;

  /**
   * Called when somebody presses Save while adding the tab. Teams waits for one of the two answers.
   */
  onSave(save: (answer: { saved(): void; notSaved(because: string): void }) => void): void;
  configureTheTab(tab: TabConfiguration): Promise<void>;
  /** Enables Save. */
  tabCanBeSaved(): void;
};

export type TabConfiguration = {
  contentAddress: string;
  pageId: string;
  suggestedName: string;
};
