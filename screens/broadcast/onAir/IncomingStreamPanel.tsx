import { type ReactElement, useContext, useId } from 'react';
import { Facts } from '../../kit/index.ts';
import type { StreamHealth } from '../../vorbels/broadcasts/streamHealth.ts';
import { ConsoleHeadings } from '../console/Panel.tsx';
import { INCOMING_STREAM_WORDS as WORDS } from '../words/onAir.ts';
import { twoDigits } from '../../words/times.ts';

/** Shows what arrives from the other system. */
export function IncomingStreamPanel({ stream }: { stream: StreamHealth | null }): ReactElement {
  const heading = useId();
  const { within: Heading } = useContext(ConsoleHeadings);
  return (
    <section aria-labelledby={heading}>
      <Heading id={heading}>{WORDS.heading}</Heading>
      <Facts
        facts={[
          [WORDS.sound, soundInWords(stream)],
          [WORDS.picture, pictureInWords(stream?.pictureArriving ?? null)],
          [WORDS.since, sinceInWords(stream?.since ?? null)],
        ]}
      />
    </section>
  );
}

export function soundInWords(stream: StreamHealth | null): string {
  if (stream === null || stream.bytesInRate === null) return WORDS.notKnown;
  if (stream.roomConnected !== false && stream.bytesInRate > 0) return WORDS.arriving;
  return stream.state === 'starting' ? WORDS.noneYet : WORDS.notArriving;
}

function pictureInWords(isArriving: boolean | null): string {
  if (isArriving === null) return WORDS.notReported;
  return isArriving ? WORDS.arriving : WORDS.none;
}

/** Gives the time in this device's time zone, which the other system shows too. */
function sinceInWords(since: string | null): string | null {
  const time = new Date(since ?? '');
  if (Number.isNaN(time.getTime())) return null;
  return `${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`;
}
