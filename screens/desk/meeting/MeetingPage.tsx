import { type ReactElement, type ReactNode, useEffect, useState } from 'react';
import {
  BackAskingFirst,
  Screen,
  Status,
  Tabs,
  isolated,
  useReading,
  useKeptWhile,
  useWorkUnsaved,
} from '../../kit/index.ts';
import { every, realTimers } from '../../../tools/timers.ts';
import { type AgendaItem, readAgendaItems } from '../../vorbels/meetings/agenda.ts';
import { readControlRow } from '../../vorbels/broadcasts/broadcastReads.ts';
import { isLiveFor } from '../../../protocol/controlRow.ts';
import type { Meeting } from '../../vorbels/meetings/meetings.ts';
import { useChangeRunner } from '../changes/useChangeRunner.ts';
import { type MeetingTab, MEETING_TABS_IN_WORDS } from '../../vorbels/meetings/meetingTabs.ts';
import { MESSAGE_NO_RECORDING_TO_PLAY } from '../editing/model/planTheVersion.ts';
import { type PlayFrom, RecordingEditor } from '../editing/screen/RecordingEditor.tsx';
import { tellingOfTheSession } from '../../transcription/client/transcriptSession.ts';
import { SummaryEditor } from '../../transcription/summary/SummaryEditor.tsx';
import type { KeptPieces } from '../../recording/keptPieces.ts';
import { ListNotReadAgain } from '../meetings/ListNotReadAgain.tsx';
import { hasARecording, MESSAGE_ON_AIR } from './meetingPermissions.ts';
import { TranscriptTab } from './TranscriptTab.tsx';
import { AboutMeeting } from './AboutMeeting.tsx';
import { AgendaTab } from './agenda/AgendaTab.tsx';
import type { OpenMeetingProps, Playing } from './openMeeting.ts';
import { PublishingTab } from './PublishingTab.tsx';
import { watchThePlayerAndTabs } from './stickyHeights.ts';
import './meeting.css';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';

export type MeetingPageProps = {
  meeting: Meeting;
  openOn: MeetingTab;
  onBack: () => void;
  /** Opens the form for the details, with the agenda that was read. */
  onEdit: (agenda: readonly AgendaItem[]) => void;
  /** Called when another version of the recording is in use, or it was split. */
  onRecordingChanged: () => void;
  onChanged: (changed: { published: boolean }) => void;
  onDeleted: () => void;
  /** Why the council's list could not be read again after a change to this meeting. */
  listProblem: string | null;
  onReadListAgain: () => void;
  onCheckSession: (note: string | null) => void;
};

/** One meeting: its facts, its agenda, its recording, and what the public gets of it. */
export function MeetingPage(props: MeetingPageProps): ReactElement {
  const { meeting, onCheckSession } = props;
  const changes = useChangeRunner(onCheckSession);
  const session = useVorbelsSession();
  const agenda = useReading<readonly AgendaItem[]>(() => readAgendaItems(session, meeting.id));
  const { reading, readAgain } = agenda;
  const isOnAir = useIsOnAir(meeting.id, changes.done);
  // A summary may take a while to be written once the meeting has ended, and is still followed then.
  const [wasOnAir, setWasOnAir] = useState(false);
  if (isOnAir === true && !wasOnAir) setWasOnAir(true);
  const { tab, opened, openTab } = useOpenedTabs(props.openOn);
  const isUnsaved = useWorkUnsaved();
  const { playing, links } = usePlaying();
  const [transcriptChanges, setTranscriptChanges] = useState(0);
  const [recordingChanges, setRecordingChanges] = useState(0);
  const [sessionProblem] = useState(() => tellingOfTheSession(onCheckSession));
  const mayHaveATranscript = meeting.transcribes || hasARecording(meeting);
  // With the editor, the page is built anew. So when a recording has just arrived, the editor waits
  // until typed text is saved.
  const hasEditor = useKeptWhile(isUnsaved, meeting.hasRecording);

  const items = reading.read === 'loaded' ? reading.value : null;
  const isCurrent = !reading.isReading && reading.read === 'loaded' && reading.failure === null;
  const open: OpenMeetingProps = {
    meeting,
    isOnAir,
    changes,
    onChanged: props.onChanged,
    onCheckSession,
  };

  function layout(player: ReactNode, tools: ReactNode, news: ReactNode = null): ReactElement {
    const contents: Record<MeetingTab, ReactNode> = {
      agenda: <AgendaTab {...open} agenda={agenda} playing={playing} />,
      edit: tools,
      // The tab begins anew with each version, as it offers the version in use for download and for
      // YouTube.
      publishing: <PublishingTab key={recordingChanges} {...open} />,
      transcript: mayHaveATranscript ? (
        <TranscriptTab
          {...open}
          {...{ sessionProblem, playing }}
          onTranscriptChanged={() => setTranscriptChanges((before) => before + 1)}
          onBack={props.onBack}
        />
      ) : (
        <p>This meeting has no transcript.</p>
      ),
      summary: mayHaveATranscript ? (
        <SummaryEditor
          sessionProblem={sessionProblem}
          meetingId={meeting.id}
          live={wasOnAir}
          reads={transcriptChanges}
        />
      ) : (
        <p>This meeting has no summary.</p>
      ),
    };
    const tabs = MEETING_TABS.map((id) => ({
      id,
      title: id === 'agenda' ? <AgendasTitle items={items} /> : MEETING_TABS_IN_WORDS[id],
      content: opened.includes(id) && contents[id],
    }));
    return (
      <Screen
        title={isolated(meeting.title)}
        footer={
          <>
            <BackAskingFirst onBack={props.onBack} />
            {isOnAir === true && (
              <Status>{`${MESSAGE_ON_AIR} Tag its items as they start from the Broadcast page.`}</Status>
            )}
            {props.listProblem !== null && (
              <ListNotReadAgain
                problem={props.listProblem}
                afterAChange
                onReadAgain={props.onReadListAgain}
              />
            )}
            {news}
          </>
        }
      >
        <div ref={watchThePlayerAndTabs}>
          {player}
          <AboutMeeting
            {...open}
            isUnsaved={isUnsaved}
            onEdit={items && isCurrent ? () => props.onEdit(items) : null}
            onDeleted={props.onDeleted}
            onReadListAgain={props.onReadListAgain}
          />
          <Tabs label="This meeting" tabs={tabs} selected={tab} onChange={openTab} keepsAll />
        </div>
      </Screen>
    );
  }

  if (!hasEditor) return layout(null, <p>{MESSAGE_NO_RECORDING_TO_PLAY}</p>);
  return (
    <RecordingEditor
      meeting={meeting}
      onChanged={() => {
        // The agenda is read again, as its items have other starts in the new version.
        readAgain();
        setRecordingChanges((before) => before + 1);
        props.onRecordingChanged();
      }}
      onCheckSession={onCheckSession}
      inline={{
        editingShown: opened.includes('edit'),
        layout,
        agenda: items,
        ...links,
      }}
    />
  );
}

const MEETING_TABS = Object.keys(MEETING_TABS_IN_WORDS) as MeetingTab[];

/** Keeps the room for the number of items, so that the other tabs don't move when it arrives. */
function AgendasTitle({ items }: { items: readonly AgendaItem[] | null }): ReactElement {
  return (
    <>
      {MEETING_TABS_IN_WORDS.agenda}{' '}
      <span className="tab__count">{items && `(${items.length})`}</span>
    </>
  );
}

/** A tab that was opened once is only hidden while another one shows, and stays as it was left. */
function useOpenedTabs(openOn: MeetingTab) {
  const [tab, setTab] = useState(openOn);
  const [opened, setOpened] = useState<readonly MeetingTab[]>([openOn]);
  return {
    tab,
    opened,
    openTab(id: string) {
      const next = id as MeetingTab;
      setTab(next);
      if (!opened.includes(next)) setOpened([...opened, next]);
    },
  };
}

const NOTHING_PLAYS: Playing = { from: null, fromOriginal: null, kept: null, version: null };

/** What the recording's editor tells the other parts of the page. */
function usePlaying() {
  const [playing, setPlaying] = useState(NOTHING_PLAYS);
  const take = (given: Partial<Playing>) => setPlaying((before) => ({ ...before, ...given }));
  return {
    playing,
    links: {
      setPlayFrom: (from: PlayFrom | null) => take({ from }),
      setPlayFromOriginal: (fromOriginal: PlayFrom | null) => take({ fromOriginal }),
      setVersionInUse: (version: Playing['version']) => take({ version }),
      onKeptInUse: (kept: KeptPieces) => take({ kept }),
    },
  };
}

/** Often enough that nobody is told for long of a broadcast that has ended. */
const ON_AIR_READ_EVERY_MILLISECONDS = 15_000;

/**
 * Asks vorbels at first, after each change, and now and then while the meeting is on air. A meeting
 * counts as on air only if vorbels has said so.
 */
function useIsOnAir(meetingId: number, changesDone: number): boolean | null {
  const session = useVorbelsSession();
  const { reading, readAgain } = useReading(async () =>
    isLiveFor(await readControlRow(session), meetingId),
  );
  useEffect(() => {
    if (changesDone > 0) readAgain();
  }, [changesDone, readAgain]);
  const isOnAir = reading.read === 'loaded' && reading.value;
  useEffect(
    () => (isOnAir ? every(realTimers, ON_AIR_READ_EVERY_MILLISECONDS, readAgain) : undefined),
    [isOnAir, readAgain],
  );
  return reading.read === 'loading' ? null : isOnAir;
}
