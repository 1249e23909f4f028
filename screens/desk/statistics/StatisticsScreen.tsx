/*
 * Puts four kinds of council figures behind tabs on one screen. The outer component builds a
 * controller from four reading functions and the session check, and the inner one subscribes to
 * its store and hands each tab its own part of the state. Three of the tabs share one retry, which
 * reads all the figures again. The on-demand reports stand apart: they are not in the store and do
 * their own lookup when their tab is opened.
 */
import { type ReactElement, useState } from 'react';
import { Button, Screen, Tabs, useController, useStore } from '../../kit/index.ts';
import { listTranscriptMeetings } from '../../transcription/client/transcripts.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import type { DeskSectionProps } from '../deskSection.ts';
import { readLiveViewers, type ViewerYear } from '../../vorbels/figures/liveViewers.ts';
import { LiveViewers } from './LiveViewers.tsx';
import { OnDemandReports } from './OnDemandReports.tsx';
import { createStatistics, type Statistics } from './statistics.ts';
import { TranscriptionUsed } from './TranscriptionUsed.tsx';
import { UploadedFiles } from './UploadedFiles.tsx';
import { listCouncilFiles, readTranscriptionUsage } from '../../vorbels/figures/usage.ts';
import './statistics.css';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';

/**
 * Serves both as the tab's id and in the test that draws its content. The two must agree, or the
 * reports would never appear.
 */
const REPORTS = 'reports';

/**
 * How many people the council's broadcasts reach, and how much transcription and storage it uses.
 */
export default function StatisticsScreen(props: DeskSectionProps): ReactElement | null {
  const { onCheckSession } = props;
  const session = useVorbelsSession();
  const statistics = useController(() => {
    return createStatistics({
      read: {
        // Goes through viewersOf, because readLiveViewers reports an unreachable source in its
        // result, while the controller recognises a failure only by a rejected promise.
        viewers: () => viewersOf(session.council),
        usage: () => readTranscriptionUsage(session),
        transcripts: () => listTranscriptMeetings(session),
        files: () => listCouncilFiles(session),
      },
      checkSession: onCheckSession,
    });
  });
  // Shown calls useStore on the controller, so it is mounted only once there is one.
  return statistics && <Shown {...props} statistics={statistics} />;
}

/**
 * Turns the unreachable flag into an error. Without that, a failed reading would look like a
 * council that has no viewers yet.
 */
async function viewersOf(council: string): Promise<ViewerYear[]> {
  const { years, unreachable } = await readLiveViewers(council, Date.now());
  if (unreachable) {
    throw new VorbelsError(null, 'The viewer statistics could not be read just now.');
  }
  return years;
}

function Shown({
  details,
  onBack,
  statistics,
}: DeskSectionProps & { statistics: Statistics }): ReactElement {
  // Each of the four has its own ReadState, so one tab can show a failure while another shows its
  // figures.
  const { viewers, usage, transcripts, files } = useStore(statistics);
  // Held here and not left to Tabs, because the content of the reports tab depends on it.
  const [tab, setTab] = useState('viewers');
  const { readAgain } = statistics;
  return (
    <Screen title="Statistics" footer={<Button onPress={onBack}>Back</Button>}>
      <Tabs
        label="Which statistics"
        selected={tab}
        onChange={setTab}
        keepsAll
        tabs={[
          {
            id: 'viewers',
            title: 'Live viewers',
            content: <LiveViewers state={viewers} onTryAgain={readAgain} />,
          },
          {
            id: REPORTS,
            title: 'On-demand reports',
            // Drawn only while its tab is open, so that the reports are looked for each time.
            content: tab === REPORTS && <OnDemandReports council={details.account.uid} />,
          },
          {
            id: 'usage',
            title: 'Transcription used',
            content: (
              <TranscriptionUsed usage={usage} transcripts={transcripts} onTryAgain={readAgain} />
            ),
          },
          {
            id: 'files',
            title: 'Uploaded files',
            content: <UploadedFiles state={files} onTryAgain={readAgain} />,
          },
        ]}
      />
    </Screen>
  );
}
