/**
 * A page with the transcript screens alone, by its address: `?meeting=` for a meeting's transcript
 * within a page, `?alone=` for one on its own, and else the list of those there are.
 */
// First: it names the order of the layers.
import '../../../src/kit/look/look.css';
import { StrictMode, useEffect, useRef, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { COUNCIL } from '../../../practice/council/example.ts';
import {
  type PlayFrom,
  RecordingEditor,
} from '../../../src/desk/editing/screen/RecordingEditor.tsx';
import type { KeptPieces } from '../../../src/desk/editing/model/keptPieces.ts';
import { AppShell, BackAskingFirst, Screen, Tabs, useReading } from '../../../src/kit/index.ts';
import { watchThePlayerAndTabs } from '../../../src/desk/meeting/stickyHeights.ts';
import '../../../src/desk/meeting/meeting.css';
import { createTranscriptSession } from '../../../src/transcription/client/transcriptSession.ts';
import { TranscriptEditor } from '../../../src/transcription/editor/TranscriptEditor.tsx';
import { TranscriptMeetingsList } from '../../../src/transcription/list/TranscriptMeetingsList.tsx';
import { TranscribeSection } from '../../../src/transcription/meeting/TranscribeSection.tsx';
import { TranscriptCard } from '../../../src/transcription/meeting/TranscriptCard.tsx';
import { SummaryEditor } from '../../../src/transcription/summary/SummaryEditor.tsx';
import { readCtrlState } from '../../../src/vorbels/broadcastReads.ts';
import { tokenOrNotAccepted } from '../../../src/vorbels/client/currentSessionToken.ts';
import { isLiveFor } from '../../../src/vorbels/ctrlState.ts';
import { type Meeting, readAllMeetings } from '../../../src/vorbels/meetings.ts';

/**
 * Read once as the page loads. Going from the list to a meeting loads the page again, so the
 * address is never read anew.
 */
const asked = new URLSearchParams(window.location.search);
const onCheckSession = (note: string | null) => console.log(`Checks the session. ${note}`);
const session = createTranscriptSession(onCheckSession);
const onBack = () => console.log('Back');

function Page() {
  // The hook stands before every `return`, as React requires the same hooks at each render. The
  // reading therefore starts for `?alone=` as well, which makes no use of it.
  const { reading } = useReading(async () => {
    const meetings = await readAllMeetings(await tokenOrNotAccepted(), COUNCIL);
    // Without `?meeting=` this is `Number(null)`, which is 0, so the list is shown unless some
    // meeting has the id 0. An id that is not found leads to the list too.
    const meeting = meetings.find(({ id }) => id === Number(asked.get('meeting')));
    return { meetings, meeting, isLive: isLiveFor(await readCtrlState(COUNCIL), meeting?.id ?? 0) };
  });
  // Decided before the reading is looked at, so a transcript on its own is shown even while the
  // meetings are still being read or could not be.
  if (asked.has('alone')) {
    const meetingId = asked.get('alone') ?? '';
    const facts = { title: 'Town centre forum', live: false, lineCount: 0, summaryHeld: false };
    const meeting = { ...facts, meetingId, startedAt: '2026-02-10T19:00:00Z' };
    return <TranscriptEditor {...session} {...{ council: COUNCIL, meeting, onBack }} />;
  }
  if (reading.read !== 'loaded') return null;
  const { meetings, meeting, isLive } = reading.value;
  if (meeting) return <MeetingPage meeting={meeting} isLive={isLive} />;
  // Ids become text here because transcripts name their meeting by text. Meetings 7 without a
  // recording and 12 with one give a set of just '12', as the empty array drops the 7.
  const recorded = new Set(meetings.flatMap((one) => (one.hasRecording ? String(one.id) : [])));
  return (
    <Screen title="Meetings">
      <TranscriptMeetingsList
        council={COUNCIL}
        recorded={recorded}
        onOpen={({ meetingId }) => window.location.assign(`?meeting=${meetingId}`)}
        onCheckSession={onCheckSession}
      />
    </Screen>
  );
}

/**
 * Holds what the parts of the page tell one another. The card reports whether there is a
 * transcript, and the editor appears only then. The section that transcribes reports when it is
 * done, and the player hands over its way of playing from a line. Both editors report unsaved
 * changes, which decide whether Back asks first.
 */
function MeetingPage({ meeting, isLive }: { meeting: Meeting; isLive: boolean }) {
  const [tab, setTab] = useState('transcript');
  const [kept, setKept] = useState<KeptPieces>(null);
  const [playFrom, setPlayFrom] = useState<PlayFrom | null>(null);
  const [unsaved, setUnsaved] = useState({ transcript: false, summary: false });
  // A count and not a flag, so that a second change gives `reads` a new value just as the first
  // did.
  const [changes, setChanges] = useState(0);
  // Part of the `key` of the card and the editor. Going from 'editor 0' to 'editor 1' makes React
  // discard the old editor with all its state and mount a new one for the new transcript.
  const [transcribed, setTranscribed] = useState(0);
  const [isFound, setFound] = useState(false);
  const [isRead, setRead] = useState(false);
  // Null until the section has reported. Only a plain true withholds `playFrom` and `kept` from
  // the editor; null and false both let them through.
  const [isOffered, setOffered] = useState<boolean | null>(null);
  const [isNotTied, setNotTied] = useState<boolean | null>(null);
  const page = useRef<HTMLDivElement>(null);
  // Runs on mount and not at later renders, so the `div` that is laid out through
  // `RecordingEditor` has to be there from the first one. What the watching returns is handed to
  // React as the clean-up.
  useEffect(() => (page.current ? watchThePlayerAndTabs(page.current) : undefined), []);
  const about = { council: COUNCIL, meetingId: meeting.id, onCheckSession };
  const asListed = { title: meeting.title, live: isLive, lineCount: 0, summaryHeld: false };
  const transcript = (
    <>
      <TranscriptCard
        key={`card ${transcribed}`}
        {...about}
        quietWhenNone={!meeting.transcribes}
        notTied={isNotTied}
        reads={changes}
        onFound={setFound}
        onRead={setRead}
      />
      {meeting.hasRecording && !isLive && (
        <TranscribeSection
          {...about}
          overATranscript={isRead}
          onTranscribed={() => setTranscribed((times) => times + 1)}
          onOffered={setOffered}
          onNotTied={setNotTied}
        />
      )}
      {isFound && (
        <TranscriptEditor
          key={`editor ${transcribed}`}
          {...session}
          council={COUNCIL}
          meeting={{ ...asListed, meetingId: String(meeting.id), startedAt: '' }}
          onBack={onBack}
          inMeeting={{
            // Built from the state before it, so that a report from the transcript and one from
            // the summary in the same moment do not undo each other.
            onUnsavedChange: (is) => setUnsaved((before) => ({ ...before, transcript: is })),
            onChanged: () => setChanges((before) => before + 1),
            playFrom: isOffered === true ? null : playFrom,
            hasRecording: meeting.hasRecording,
            kept: isOffered === true ? null : kept,
          }}
        />
      )}
    </>
  );
  // Both counts only go up, so their sum changes whenever either does, and one `reads` serves for
  // saved lines and for a new transcript.
  const summary = (
    <SummaryEditor
      {...session}
      {...about}
      live={isLive}
      reads={changes + transcribed}
      onUnsavedChange={(is) => setUnsaved((before) => ({ ...before, summary: is }))}
    />
  );
  return (
    <RecordingEditor
      council={COUNCIL}
      meeting={meeting}
      onChanged={() => {}}
      onCheckSession={onCheckSession}
      inline={{
        editingShown: false,
        agenda: [],
        onUnsavedChange() {},
        setPlayFrom() {},
        // React calls a function given to a state setter and keeps its result. The wrapper makes
        // it keep `play` itself instead of running it.
        setPlayFromOriginal: (play) => setPlayFrom(() => play),
        onKeptInUse: setKept,
        // `RecordingEditor` makes the player and this places it above the tabs, so that it stays
        // in place when the tab is changed. A meeting without a recording leaves it out.
        layout: (player) => (
          <Screen
            title={meeting.title}
            footer={
              <BackAskingFirst asks={unsaved.transcript || unsaved.summary} onBack={onBack} />
            }
          >
            <div ref={page}>
              {meeting.hasRecording && player}
              <Tabs
                label="This meeting"
                selected={tab}
                onChange={setTab}
                tabs={[
                  { id: 'transcript', title: 'Transcript', content: transcript },
                  { id: 'summary', title: 'Summary', content: summary },
                ]}
              />
            </div>
          </Screen>
        ),
      }}
    />
  );
}

createRoot(document.getElementById('page') ?? document.body).render(
  <StrictMode>
    <AppShell councilTitle="Ferncombe Borough Council">
      <Page />
    </AppShell>
  </StrictMode>,
);
