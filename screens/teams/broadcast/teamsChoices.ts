/**
 * Stores what the officer chose for the meeting, and whether Teams' sound followed the last pause
 * or resume. It is then still known when the tab is opened again or after another sign-in. There is
 * at most one such meeting. If Teams allows no storage, this lasts only as long as the page.
 */
import { isARecord, isOneOf, recordFromJson, textIn } from '../../../tools/records.ts';
import { YOUTUBE_PRIVACIES, type YouTubePrivacy } from '../../vorbels/meetings/youTube.ts';

export type MeetingChoices = {
  video?: boolean;
  youTubePrivacy?: YouTubePrivacy;
  /** True when the meeting was paused, but listeners may still hear Teams. */
  notSilenced?: boolean;
  /**
   * True when a colleague's device broadcasts the meeting, so that a pause from here doesn't
   * silence it.
   */
  notFromTeams?: boolean;
  /** True when the meeting was resumed, but the sound from Teams did not come back. */
  notBack?: boolean;
  /** True when public broadcast was switched off, but the stream to listeners did not stop. */
  streamNotStopped?: boolean;
};

export type TeamsChoices = {
  of(council: string, meetingId: number): MeetingChoices;
  remember(council: string, meetingId: number, choice: MeetingChoices): void;
  forget(): void;
};

type Kept = { council: string; meetingId: number; choices: MeetingChoices };

const KEPT_AS = 'ondraval-teams-choices';

export function createTeamsChoices(
  storage: () => Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>,
): TeamsChoices {
  let inMemory: string | null = null;

  function read(): string | null {
    try {
      return storage().getItem(KEPT_AS);
    } catch {
      return inMemory;
    }
  }

  function write(text: string | null): void {
    inMemory = text;
    try {
      if (text === null) storage().removeItem(KEPT_AS);
      else storage().setItem(KEPT_AS, text);
    } catch {
      // The copy in memory is used instead.
    }
  }

  function choicesOf(council: string, meetingId: number): MeetingChoices {
    const kept = readKept(read() ?? '');
    return kept?.council === council && kept.meetingId === meetingId ? kept.choices : {};
  }

  return {
    of: choicesOf,
    remember(council, meetingId, choice) {
      if (meetingId <= 0) return;
      const choices = { ...choicesOf(council, meetingId), ...choice };
      write(JSON.stringify({ council, meetingId, choices } satisfies Kept));
    },
    forget: () => write(null),
  };
}

function readKept(text: string): Kept | null {
  const kept = recordFromJson(text) ?? {};
  const { meetingId, choices } = kept;
  const council = textIn(kept, 'council');
  if (council === null || typeof meetingId !== 'number' || !isARecord(choices)) return null;
  const { video, youTubePrivacy, notSilenced, notFromTeams, notBack, streamNotStopped } = choices;
  return {
    council,
    meetingId,
    choices: {
      ...(typeof video === 'boolean' && { video }),
      ...(isOneOf(YOUTUBE_PRIVACIES, youTubePrivacy) && { youTubePrivacy }),
      ...(notSilenced === true && { notSilenced }),
      ...(notFromTeams === true && { notFromTeams }),
      ...(notBack === true && { notBack }),
      ...(streamNotStopped === true && { streamNotStopped }),
    },
  };
}
