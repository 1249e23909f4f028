/** A page with the recording editor alone, of the meeting that its address names. */
// First: it names the order of the layers.
import '../../../src/kit/look/look.css';
import { StrictMode, useEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { COUNCIL } from '../../../practice/council/example.ts';
import { RecordingEditor } from '../../../src/desk/editing/screen/RecordingEditor.tsx';
import { AppShell, Screen, Tabs } from '../../../src/kit/index.ts';
import '../../../src/desk/meeting/meeting.css';
import { readAgendaItems, type AgendaItem } from '../../../src/vorbels/agenda.ts';
import { tokenOrNotAccepted } from '../../../src/vorbels/client/currentSessionToken.ts';
import { readAllMeetings, type Meeting } from '../../../src/vorbels/meetings.ts';

/**
 * Without the parameter this is 0, as Number(null) is. A number that no meeting has leaves the
 * page blank.
 */
const MEETING = Number(new URLSearchParams(window.location.search).get('meeting'));

/**
 * Takes the place of the meeting's page around the editor: it holds the chosen tab, the meeting,
 * its agenda and whether something is unsaved.
 */
function Page() {
  const [meeting, setMeeting] = useState<Meeting | null>(null);
  const [agenda, setAgenda] = useState<AgendaItem[] | null>(null);
  const [tab, setTab] = useState('edit');
  const [isUnsaved, setUnsaved] = useState(false);
  const [changes, setChanges] = useState(0);
  // Reads at the start and again whenever the editor reports a change, which raises the count. The
  // old meeting stays on the screen meanwhile.
  useEffect(() => {
    async function read(): Promise<void> {
      const meetings = await readAllMeetings(await tokenOrNotAccepted(), COUNCIL);
      // Set before the agenda is read, so the editor is first drawn with an agenda of null.
      setMeeting(meetings.find(({ id }) => id === MEETING) ?? null);
      setAgenda(await readAgendaItems(COUNCIL, MEETING));
    }
    void read();
  }, [changes]);
  // Has no dependency list on purpose: the player is not there until the meeting has been read, so
  // each drawing looks for it again. The observer before it is disconnected first.
  useEffect(() => {
    const player = document.querySelector<HTMLElement>('.player');
    if (player === null) return undefined;
    const observer = new ResizeObserver(() => {
      document.body.style.setProperty('--player-height', `${player.offsetHeight}px`);
    });
    observer.observe(player);
    return () => observer.disconnect();
  });
  if (meeting === null) return null;
  return (
    <RecordingEditor
      council={COUNCIL}
      meeting={meeting}
      onChanged={() => setChanges((before) => before + 1)}
      onCheckSession={() => {}}
      inline={{
        editingShown: tab === 'edit',
        agenda,
        onUnsavedChange: setUnsaved,
        // These three do nothing, as this page has no other part that would play or follow the
        // recording.
        setPlayFrom() {},
        setPlayFromOriginal() {},
        onKeptInUse() {},
        // The player stands above the tabs and so stays in place when the agenda is chosen; the
        // tools are given to the editing tab alone.
        layout: (player, tools) => (
          <Screen
            title={meeting.title}
            footer={<p>{isUnsaved ? 'Not saved' : 'Nothing to save'}</p>}
          >
            {player}
            <Tabs
              label="This meeting"
              selected={tab}
              onChange={setTab}
              tabs={[
                { id: 'agenda', title: 'Agenda', content: null },
                { id: 'edit', title: 'Edit the recording', content: tools },
              ]}
            />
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
