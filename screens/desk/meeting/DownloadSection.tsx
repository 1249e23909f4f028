/*
 * Reads where the recording's file can be had and offers it as a link, with its name, type and
 * size. The reading is repeated on a timer while the section is on the page, and a press on the
 * retry button starts it under a new key. A file that is at hand takes precedence over a failure,
 * so the failure message and the retry button show only when there is no file to offer. A meeting
 * without a recording and a file that isn't archived yet each get words of their own.
 */
import { type ReactElement, useEffect, useId, useState } from 'react';
import { bytesInWords } from '../../kit/sizes.ts';
import { Button, FormMessage, OutsideLink, Status, useReading } from '../../kit/index.ts';
import { type DownloadableFile, readTheDownload } from '../../vorbels/meetings/download.ts';
import { messageOf } from '../../vorbels/client/vorbelsError.ts';
import { readInWords } from '../changes/readInWords.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';

/** The file's address expires, so it is read again before that. */
const DOWNLOAD_READ_AGAIN_EVERY_MILLISECONDS = 1_800_000;

export type DownloadSectionProps = {
  meetingId: number;
  onCheckSession: (note: string | null) => void;
};

/** Offers the recording as a file. */
export function DownloadSection(props: DownloadSectionProps): ReactElement {
  const { meetingId, onCheckSession } = props;
  const session = useVorbelsSession();
  const heading = useId();
  // Counted up by the retry button and part of the key below: for meeting 12 the key goes from "12
  // 1" to "12 2".
  const [tries, setTries] = useState(1);
  const { reading, readAgain } = useReading(
    () => readInWords(() => readTheDownload(session, meetingId), onCheckSession),
    `${meetingId} ${tries}`,
  );
  useEffect(() => {
    const timer = setInterval(readAgain, DOWNLOAD_READ_AGAIN_EVERY_MILLISECONDS);
    // Stops the timer when the section goes away or readAgain changes, so that timers don't pile
    // up.
    return () => clearInterval(timer);
  }, [readAgain]);

  const download = reading.read === 'loaded' ? reading.value : null;
  const file = download?.available && download.fileAvailable ? download : null;
  // A loaded reading can carry a failure too, when a later read went wrong after an earlier one
  // gave a value.
  const failure = reading.read === 'loading' ? null : reading.failure;
  return (
    <section aria-labelledby={heading}>
      <h2 id={heading}>Download</h2>
      {reading.read === 'loading' && <Status>Getting the download ready…</Status>}
      {/* When a later read fails, the old address may still work for a while. */}
      {file !== null && <FileReady file={file} />}
      {file === null && failure !== null && (
        <div className="stack">
          <FormMessage message={`The download could not be got ready. ${messageOf(failure)}`} />
          <Button onPress={() => setTries(tries + 1)}>Try the download again</Button>
        </div>
      )}
      {file === null && failure === null && download !== null && (
        <p>
          {download.available
            ? "The recording's file is not in the archive yet, so it cannot be downloaded. Try again later."
            : 'This meeting has no recording to download.'}
        </p>
      )}
    </section>
  );
}

function FileReady({ file }: { file: DownloadableFile }): ReactElement {
  return (
    <div className="chosen">
      <OutsideLink address={file.address} asButton="secondary">
        Download the recording
      </OutsideLink>
      <p className="small">
        The version the meeting plays. {factsOf(file).join(', ')}. Your web browser saves it with
        your other downloads.
      </p>
    </div>
  );
}

/** Such as "meeting.mp4", "MP4" and "48.2 MB". */
function factsOf({ name, size }: DownloadableFile): string[] {
  const dot = name.lastIndexOf('.');
  // A dot at the very start doesn't count: "meeting.mp4" has its dot at 7 and gives "MP4", while
  // ".mp4" (0) and "meeting" (-1) give an empty string.
  const extension = dot > 0 ? name.slice(dot + 1).toUpperCase() : '';
  // Empty parts are dropped, so no stray comma is left when they are joined. Only a null size is
  // left out; a size of 0 is still put into words.
  return [name, extension, size === null ? '' : bytesInWords(size)].filter(Boolean);
}
