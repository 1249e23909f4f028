/** What a section of the desk is, and what its screen is given. */
import type { ComponentType } from 'react';
import type { OpensMeeting } from '../vorbels/meetings/meetingTabs.ts';
import type { SessionDetails } from '../vorbels/account/sessionDetails.ts';

export type DeskSection = {
  /** Also its page's name in the browser's history. */
  name: string;
  label: string;
  adminsOnly?: true;
  Screen: ComponentType<DeskSectionProps>;
};

export type DeskSectionProps = {
  details: SessionDetails;
  onBack: () => void;
  /** Keeps the page. The note is for the sign-in screen, should the session be over. */
  onCheckSession: (note: string | null) => void;
  /** A meeting to open at once. */
  opensMeeting: OpensMeeting | null;
};
