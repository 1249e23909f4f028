import type { ReactElement } from 'react';
import { BackAskingFirst, Screen, useStore } from '../../kit/index.ts';
import type { TranscriptMeeting } from '../client/records.ts';
import { titleInWords, whenInWords } from '../list/transcriptMeetings.ts';
import { SummaryEditor } from '../summary/SummaryEditor.tsx';
import { Transcript, TranscriptNotLoaded } from './Transcript.tsx';
import type { OpenTranscriptProps } from './openTranscript.ts';
import { useRecording } from './playing/useRecording.tsx';

/** The transcript of a meeting that vorbels no longer lists, and which therefore has no page. */
export function TranscriptScreen(
  props: OpenTranscriptProps & { meeting: TranscriptMeeting; onBack: () => void },
): ReactElement {
  const { meetingId, sessionProblem, editor, meeting, onBack } = props;
  const state = useStore(editor);
  const { read, working, reads } = state;
  const isOver = read.is === 'loaded' && !read.transcript.live;
  const playing = useRecording(props, isOver, reads);
  const title = [`Transcript: ${titleInWords(meeting)}`, whenInWords(meeting)];
  return (
    <Screen
      title={title.filter(Boolean).join(', ')}
      footer={<BackAskingFirst isDisabled={working !== null} onBack={onBack} />}
    >
      {read.is === 'loaded' ? (
        <Transcript
          {...props}
          state={state}
          loaded={read}
          playing={playing}
          summary={
            <SummaryEditor {...{ meetingId, sessionProblem, reads }} live={read.transcript.live} />
          }
        />
      ) : (
        <TranscriptNotLoaded read={read} editor={editor} />
      )}
    </Screen>
  );
}
