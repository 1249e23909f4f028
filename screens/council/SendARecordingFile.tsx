import { type ReactElement, useState } from 'react';
import { IMPORT_REFUSED, type ImportRefused } from '../../protocol/finishProtocol.ts';
import { isOneOf } from '../../tools/records.ts';
import type { DeviceCapture } from '../capture/deviceCapture.ts';
import { nativeCapture } from '../capture/nativeCapture.ts';
import { Button, FormMessage, Status, useAction } from '../kit/index.ts';

export type SendARecordingFileProps = { council: string; onImported: (recording: string) => void };

const REFUSED_IN_WORDS: Readonly<Record<ImportRefused, string>> = {
  notAnMp4: 'That file is not an MP4 or M4A recording, so it cannot be sent.',
  tooBig: 'That file is larger than Ondraval takes, which is 2 GB.',
  noRoom: 'This device does not have room to keep a copy of that file.',
  notCopied: 'That file could not be copied onto this device. Try again.',
};

/** Shows nothing on a device without a capture of its own, as only those keep recordings. */
export function SendARecordingFile(props: SendARecordingFileProps): ReactElement | null {
  const capture = nativeCapture();
  return capture && <FromThisDevice {...props} capture={capture} />;
}

function FromThisDevice({
  council,
  onImported,
  capture,
}: SendARecordingFileProps & { capture: DeviceCapture }): ReactElement {
  const [failure, setFailure] = useState<string | null>(null);
  const { running, run } = useAction();
  const isCopying = running !== null;

  async function send(): Promise<void> {
    setFailure(null);
    try {
      const { recording, refused } = await capture.importRecording(council);
      if (refused !== null) {
        setFailure(REFUSED_IN_WORDS[isOneOf(IMPORT_REFUSED, refused) ? refused : 'notCopied']);
      } else if (recording !== null) onImported(recording);
    } catch {
      setFailure(REFUSED_IN_WORDS.notCopied);
    }
  }

  return (
    <div>
      <Button isPending={isCopying} onPress={() => run(send)}>
        Send a recording file
      </Button>
      <p className="small after">
        An MP4 or M4A recording of one of this council's meetings. It is copied onto this device
        first, then you choose its meeting.
      </p>
      <Status>{isCopying && 'Copying the file onto this device…'}</Status>
      <FormMessage message={failure} />
    </div>
  );
}
