/*
 * Shows the council's meetings in tabs by kind, with one search over them, and a further tab for
 * meetings with a transcript. SearchField keeps the typed letters and passes them up in a
 * transition; the search found there picks out the matching meetings, and each kind's sorted list
 * is then filtered by them. Sorting depends on the meetings and the London time, not on the
 * search, so a letter costs a filter and not a new sort.
 */
import { memo, type ReactElement, startTransition, useMemo, useState } from 'react';
import { countWord } from '../../words/times.ts';
import { Tabs, TextField, isolated } from '../../kit/index.ts';
import type { TranscriptMeeting } from '../../transcription/client/records.ts';
import { TranscriptMeetingsList } from '../../transcription/list/TranscriptMeetingsList.tsx';
import { londonNow } from '../../words/days.ts';
import {
  MEETING_LIST_KINDS,
  type Meeting,
  type MeetingListKind,
  meetingsOfKind,
  searchMeetings,
} from '../../vorbels/meetings/meetings.ts';
import { MeetingRows } from './MeetingRows.tsx';

const WITH_A_TRANSCRIPT = 'transcripts';
type ListShown = MeetingListKind | typeof WITH_A_TRANSCRIPT;

const LIST_WORDS: Readonly<Record<MeetingListKind, { tab: string; empty: string }>> = {
  upcoming: { tab: 'Upcoming', empty: 'No meetings are coming up.' },
  past: { tab: 'Past', empty: 'No meetings have taken place yet.' },
  published: { tab: 'Published', empty: 'No meeting is published.' },
  unpublished: { tab: 'Not published', empty: 'Every meeting is published.' },
};

export type MeetingListsProps = {
  meetings: readonly Meeting[];
  onOpen: (meetingId: number) => void;
  onOpenTranscript: (meeting: TranscriptMeeting) => void;
  onCheckSession: (note: string | null) => void;
};

export function MeetingLists(props: MeetingListsProps): ReactElement {
  const { meetings, onOpen } = props;
  const [shown, setShown] = useState<ListShown>('upcoming');
  const [search, setSearch] = useState('');
  const searched = search.trim();
  // Compared by object and not by id, so the search and the sorted lists must both hold the very
  // objects in meetings. A copy would never match.
  const matching = new Set(searchMeetings(meetings, search));
  const inOrder = useInOrder(meetings);
  const lists = MEETING_LIST_KINDS.map((kind) => {
    const { tab, empty } = LIST_WORDS[kind];
    const listed = inOrder[kind].filter((meeting) => matching.has(meeting));
    const emptyText =
      searched === '' ? empty : `Nothing in ${tab} has “${isolated(searched)}” in its name.`;
    // The count follows the search: with 12 past meetings of which 3 match, the tab reads "Past
    // (3)".
    return {
      id: kind,
      title: `${tab} (${listed.length})`,
      content: <MeetingRows meetings={listed} emptyText={emptyText} onOpen={onOpen} />,
    };
  });
  // Ids become strings here because a transcript's meetingId is one. The memo hands on the same
  // Set while somebody searches, as the meetings don't change then.
  const recorded = useMemo(
    () => new Set(meetings.filter(({ hasRecording }) => hasRecording).map(({ id }) => String(id))),
    [meetings],
  );
  const transcripts = (
    <TranscriptMeetingsList
      recorded={recorded}
      onOpen={props.onOpenTranscript}
      onCheckSession={props.onCheckSession}
    />
  );
  // The status paragraph stays in the page even when empty, as screen readers announce a change in
  // a live region more reliably than a new region.
  return (
    <>
      <div className="search">
        <SearchField onSearch={setSearch} />
      </div>
      <p className="visually-hidden" role="status">
        {searched !== '' && matchesInWords(matching.size)}
      </p>
      <Tabs
        label="Which meetings"
        selected={shown}
        onChange={(id) => setShown(id as ListShown)}
        tabs={[
          ...lists,
          { id: WITH_A_TRANSCRIPT, title: 'With a transcript', content: transcripts },
        ]}
      />
    </>
  );
}

/**
 * Drawn apart from the lists, so that typing never waits for them: after some years, a council has
 * thousands of meetings.
 */
const SearchField = memo(function SearchField({
  onSearch,
}: {
  onSearch: (search: string) => void;
}): ReactElement {
  const [typed, setTyped] = useState('');
  return (
    <TextField
      label="Search meetings by name"
      type="search"
      plainText
      value={typed}
      onChange={(text) => {
        setTyped(text);
        // The field's own state is set outside the transition, so the letter appears at once, and
        // React may drop a half-drawn list when the next letter comes.
        startTransition(() => onSearch(text));
      }}
    />
  );
});

/** Sorts the meetings once, and not again with each letter of a search. */
function useInOrder(meetings: readonly Meeting[]): Record<MeetingListKind, readonly Meeting[]> {
  // Read anew at each drawing, but taken apart into day and time: a fresh object among the
  // dependencies would make the memo sort each time.
  const { day, time } = londonNow(Date.now());
  return useMemo(() => {
    const of = (kind: MeetingListKind) => meetingsOfKind(kind, meetings, { day, time });
    return {
      upcoming: of('upcoming'),
      past: of('past'),
      published: of('published'),
      unpublished: of('unpublished'),
    };
  }, [meetings, day, time]);
}

/**
 * Counts a meeting once, even if two tabs list it. 1 takes "matches", 2 takes "match".
 */
function matchesInWords(matches: number): string {
  if (matches === 0) return 'No meeting matches.';
  return `${countWord(matches, 'meeting')} ${matches === 1 ? 'matches' : 'match'}.`;
}
