import { type ReactElement, useEffect, useState } from 'react';
import type { LogToSupport } from '../../protocol/finishProtocol.ts';
import { londonClock } from '../words/times.ts';
import type { DeviceCapture } from '../capture/deviceCapture.ts';
import { nativeCapture } from '../capture/nativeCapture.ts';
import { Button, FormMessage, useAction, useReading } from '../kit/index.ts';

/** Shows nothing on a device without a capture of its own, as only those have a log. */
export function SendTheLog({ asWideAsItsForm = false }): ReactElement | null {
  const capture = nativeCapture();
  return capture && <LogForSupport capture={capture} isWide={asWideAsItsForm} />;
}

function LogForSupport({
  capture,
  isWide,
}: {
  capture: DeviceCapture;
  isWide: boolean;
}): ReactElement {
  const { reading, readAgain } = useReading(() => capture.logToSupport());
  const [pressedAt, setPressedAt] = useState<number | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const { running, run } = useAction();
  useEffect(() => {
    const listening = capture.onRecordingsChanged(readAgain);
    return () => void listening.then((stop) => stop()).catch(() => {});
  }, [capture, readAgain]);

  async function send(): Promise<void> {
    setHasFailed(false);
    try {
      await capture.sendTheLog();
      setPressedAt(Date.now());
    } catch {
      setHasFailed(true);
    }
    readAgain();
  }

  const log = reading.read === 'loaded' ? reading.value : null;
  return (
    <div className={isWide ? 'form form--near' : undefined}>
      <Button isPending={running !== null} onPress={() => run(send)}>
        Send this device's log to support
      </Button>
      <p className="small after">
        The log says what this device did. Passwords and sign-ins are struck out of it before it is
        sent.
      </p>
      {hasFailed ? (
        <FormMessage message="This device could not note the log to send. Try again." />
      ) : (
        <p className="status small" role="status">
          {log && whatBecameOf(log, pressedAt)}
        </p>
      )}
    </div>
  );
}

function whatBecameOf(
  { owedSince, sentAt }: LogToSupport,
  pressedAt: number | null,
): string | null {
  if (sentAt > 0 && pressedAt !== null && sentAt >= pressedAt) {
    return `This device's log was sent to support at ${londonClock(sentAt)}.`;
  }
  return owedSince > 0 ? "This device's log is sent to support as soon as Ondraval answers." : null;
}
