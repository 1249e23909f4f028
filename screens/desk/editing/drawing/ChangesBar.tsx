/** The recording as it will be after the officer's changes. */
import { useEffect, useId, useMemo, useRef, type ReactElement, type ReactNode } from 'react';
import { countWord } from '../../../words/times.ts';
import { peakBars, type Waveform } from '../../../vorbels/meetings/peaks.ts';
import { BAR_WIDTH, keptLength, placeOnTheBar, type Span } from './changesDrawn.ts';
import { followThePosition } from './followPlayer.ts';
import { waveformPath } from './waveformPath.ts';
import './changes.css';

/** Times are those of the version in use. */
export type ChangesBarProps = {
  lengthMs: number | null;
  startMs: number;
  endMs: number | null;
  spans: readonly Span[];
  waveform: Waveform | null;
  video: HTMLMediaElement | null;
  /** Turns the player's time in the file that it plays into a time in the version in use. */
  placeOf: (milliseconds: number) => number;
  clock: (milliseconds: number) => string;
  buttons: ReactNode;
};

const BARS = 300;
const BAND = { y: 4, height: 28 };
const HEAD_WIDTH = 2;
const HEIGHT = 36;

export function ChangesBar(props: ChangesBarProps): ReactElement {
  const { lengthMs, startMs, spans, clock, buttons } = props;
  const heading = useId();
  const endMs = props.endMs ?? lengthMs;
  const pauses = spans.filter(({ isPause }) => isPause).length;
  const cuts = spans.length - pauses;
  return (
    <section className="changes" aria-labelledby={heading}>
      <h2 id={heading}>Your changes</h2>
      <p className="small">The recording as it will be, from start to end</p>
      <div className="changes__place">
        {lengthMs !== null && endMs !== null && (
          <>
            <Bar {...props} lengthMs={lengthMs} endMs={endMs} />
            <p className="changes__ends small" aria-hidden="true">
              <span>{clock(0)}</span>
              <span>{clock(lengthMs)}</span>
            </p>
          </>
        )}
      </div>
      <ul className="key" aria-label="Key">
        <li data-span="kept">Kept</li>
        <li data-span="trimmed">Trimmed off the start or end</li>
        <li data-span="cut">A piece cut out</li>
        <li data-span="pause">A pause cut out, a voice in its place</li>
      </ul>
      <p className="changes__line">
        <span>
          Starts <b>{clock(startMs)}</b>
        </span>
        {endMs !== null && (
          <span>
            Ends <b>{clock(endMs)}</b>
          </span>
        )}
        {cuts > 0 && <Count number={cuts} of="piece" />}
        {pauses > 0 && <Count number={pauses} of="pause" />}
        {endMs !== null && (
          <span>
            About <b>{clock(keptLength(startMs, endMs, spans))}</b> long
          </span>
        )}
      </p>
      {buttons}
    </section>
  );
}

function Count({ number, of }: { number: number; of: string }): ReactElement {
  const [figure, ...words] = countWord(number, of).split(' ');
  return (
    <span>
      <b>{figure}</b> {words.join(' ')} cut out
    </span>
  );
}

function Bar({
  lengthMs,
  startMs,
  endMs,
  spans,
  waveform,
  video,
  placeOf,
}: ChangesBarProps & { lengthMs: number; endMs: number }): ReactElement {
  const head = useRef<SVGRectElement>(null);
  const bars = useMemo(() => waveform && peakBars(waveform.peaks, BARS), [waveform]);
  const path = useMemo(() => bars && waveformPath(bars), [bars]);
  useEffect(() => {
    if (video === null) return undefined;
    let drawnAt = '';
    return followThePosition(video, (seconds) => {
      const place = placeOnTheBar(placeOf(seconds * 1000), lengthMs) - HEAD_WIDTH / 2;
      const x = place.toFixed(1);
      if (x !== drawnAt) head.current?.setAttribute('x', (drawnAt = x));
    });
  }, [video, lengthMs, placeOf]);

  const span = (kind: string, from: number, to: number) => {
    const x = placeOnTheBar(from, lengthMs);
    const width = placeOnTheBar(to, lengthMs) - x;
    return <rect key={`${kind} ${from}`} data-span={kind} {...{ ...BAND, x, width }} />;
  };
  return (
    <svg
      className="changes__bar"
      viewBox={`0 0 ${BAR_WIDTH} ${HEIGHT}`}
      preserveAspectRatio="none"
      aria-hidden="true"
    >
      {span('kept', 0, lengthMs)}
      {bars !== null && path !== null && (
        <svg
          {...BAND}
          width={BAR_WIDTH}
          viewBox={`0 0 ${bars.length} 100`}
          preserveAspectRatio="none"
        >
          <path className="waveform__played" d={path} />
        </svg>
      )}
      {startMs > 0 && span('trimmed', 0, startMs)}
      {endMs < lengthMs && span('trimmed', endMs, lengthMs)}
      {spans.map(({ from, to, isPause }) => span(isPause ? 'pause' : 'cut', from, to))}
      <rect ref={head} width={HEAD_WIDTH} height={HEIGHT} />
    </svg>
  );
}
