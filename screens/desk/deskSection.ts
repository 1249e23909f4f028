/** A section of the desk, and the props of its screen. */
import type { ComponentType } from 'react';
import type { OpensMeeting } from '../vorbels/meetings/meetingTabs.ts';
import type { SessionDetails } from '../vorbels/account/sessionDetails.ts';

export type DeskSection = {
  /** Also the page's name in the browser's history. */
  name: string;
  label: string;
  adminsOnly?: true;
  Screen: ComponentType<DeskSectionProps>;
};

export type DeskSectionProps = {
  details: SessionDetails;
  onBack: () => void;
  /**
   * Has the session checked while the page stays open. If the session is over, the sign-in screen
   * shows the note.
   */
  onCheckSession: (note: string | null) => void;
  /** A meeting to open as soon as the section is shown. */
  opensMeeting: OpensMeeting | null;
};
