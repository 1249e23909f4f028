/*
 * Lets the officer publish or unpublish a meeting, and offers its recording for YouTube and for
 * download. Those two sections need a recording and a meeting that is known not to be on air.
 * While isOnAir is still null, neither they nor the note about waiting are shown.
 */
import { type ReactElement, useId } from 'react';
import { Button, FormMessage } from '../../kit/index.ts';
import { MeetingYouTubeSection } from '../youtube/MeetingYouTubeSection.tsx';
import { DownloadSection } from './DownloadSection.tsx';
import type { OpenMeetingProps } from './openMeeting.ts';
import { publishTheMeeting } from './meetingSaves.ts';
import { publishedInWords } from './meetingWords.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';

/**
 * Stands for both directions, publishing and unpublishing, in the shared change runner, so either
 * one marks the button as pending and shows its outcome here.
 */
const PUBLISH = 'publish';

export function PublishingTab(props: OpenMeetingProps): ReactElement {
  const { meeting, isOnAir, onCheckSession } = props;
  const { hasRecording, id } = meeting;
  return (
    <div className="parts">
      <OnTheCouncilsPlayer {...props} />
      {hasRecording && isOnAir === false && (
        <>
          <MeetingYouTubeSection onCheckSession={onCheckSession} meetingId={id} />
          <DownloadSection onCheckSession={onCheckSession} meetingId={id} />
        </>
      )}
      {hasRecording && isOnAir === true && (
        <p>The recording can be downloaded once the meeting has stopped.</p>
      )}
    </div>
  );
}

function OnTheCouncilsPlayer(props: OpenMeetingProps): ReactElement {
  const { meeting, changes, onChanged } = props;
  const { id, published, hasRecording } = meeting;
  const session = useVorbelsSession();
  const { working, outcome, run } = changes;
  const heading = useId();
  const publish = () =>
    run(PUBLISH, async () => {
      // The same !published is sent and then reported, taken from the meeting as it was when the
      // button was drawn. If the save fails, onChanged is not reached.
      await publishTheMeeting(session, id, !published);
      // The desk's list is told even if the officer has left this page meanwhile.
      onChanged({ published: !published });
    });
  return (
    <section aria-labelledby={heading}>
      <div className="chosen">
        <h2 id={heading}>On the council's player</h2>
        <p>{hasRecording ? publishedInWords(meeting) : 'Nothing to publish yet'}</p>
        {hasRecording && (
          <Button
            isPending={working === PUBLISH}
            isDisabled={working !== null && working !== PUBLISH}
            onPress={publish}
          >
            {published ? 'Unpublish' : 'Publish'}
          </Button>
        )}
      </div>
      {outcome?.change === PUBLISH && <FormMessage message={outcome.text} />}
    </section>
  );
}
