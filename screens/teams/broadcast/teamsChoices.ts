/**
 * What the officer chose for the meeting that is got ready, and whether Teams' sound obeyed since, so
 * that it is still known when the tab opens again, or after another sign-in. There is one such meeting at most. Teams can refuse its web view any storage: then it holds
 * for as long as the page.
 */
import { isARecord, isOneOf, recordFromJson, textIn } from '../../../tools/records.ts';
import { YOUTUBE_PRIVACIES, type YouTubePrivacy } from '../../vorbels/meetings/youTube.ts';

export type MeetingChoices = {
  video?: boolean;
  youTubePrivacy?: YouTubePrivacy;
  /** It was to be paused, but listeners may still hear Teams. */
  notSilenced?: boolean;
  /** A colleague's device broadcasts it, so that a pause from here silences nothing. */
  notFromTeams?: boolean;
  /** It was resumed, but the sound from Teams was not turned back on. */
  notBack?: boolean;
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
      // The copy in memory stands in.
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
  const { video, youTubePrivacy, notSilenced, notFromTeams, notBack } = choices;
  return {
    council,
    meetingId,
    choices: {
      ...(typeof video === 'boolean' && { video }),
      ...(isOneOf(YOUTUBE_PRIVACIES, youTubePrivacy) && { youTubePrivacy }),
      ...(notSilenced === true && { notSilenced }),
      ...(notFromTeams === true && { notFromTeams }),
      ...(notBack === true && { notBack }),
    },
  };
}
