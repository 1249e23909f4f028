/** The recording's sound above its player: shows how far it has played, and seeks when pressed. */
import {
  useEffect,
  useId,
  useMemo,
  useRef,
  useSyncExternalStore,
  type PointerEvent,
  type ReactElement,
} from 'react';
import { Button as PlainButton } from 'react-aria-components/Button';
import { Button } from '../../../kit/index.ts';
import { peakBars, type Waveform } from '../../../vorbels/meetings/peaks.ts';
import { hoursMinutesSeconds } from '../../../recording/editingTimes.ts';
import { layOutAgendaMarkers } from './agendaMarkers.ts';
import { followThePosition, followWhetherItPlays } from './followPlayer.ts';
import { useWidth } from './useWidth.ts';
import { waveformPath } from './waveformPath.ts';
import './waveform.css';

export type AgendaMarker = { id: number; label: string; title: string; startSeconds: number };

type Played = {
  /** The page's player. */
  video: HTMLMediaElement | null;
  lengthSeconds: number;
};

export type WaveformViewProps = Played & {
  waveform: Waveform;
  /**
   * True when this is the waveform of the version before, shown until the new one is there. It
   * can't be pressed.
   */
  isThePreviousVersions: boolean;
  items: readonly AgendaMarker[];
  pressable: boolean;
  onSeek: (seconds: number) => void;
  onPlayFrom: (seconds: number) => void;
};

const FEWEST_BARS = 300;
const BAR_PIXELS = 2;

export function WaveformView(props: WaveformViewProps): ReactElement {
  const { waveform, video, lengthSeconds, items, pressable, onSeek, onPlayFrom } = props;
  const [shape, width] = useWidth<HTMLDivElement>();
  const wanted = Math.max(FEWEST_BARS, Math.floor(width / BAR_PIXELS));
  const { bars, path } = useMemo(() => {
    const heights = peakBars(waveform.peaks, wanted);
    return { bars: heights.length, path: waveformPath(heights) };
  }, [waveform, wanted]);
  // A bar that is whole pixels wide is sharp. If there are fewer bars than fit, the drawing is
  // stretched.
  const isSharp = bars === wanted && bars > FEWEST_BARS;
  const drawnWidth = isSharp ? bars * BAR_PIXELS : width;

  function press(event: PointerEvent<HTMLDivElement>): void {
    const isMeant = event.pointerType !== 'mouse' || event.button === 0;
    if (!pressable || !isMeant || drawnWidth === 0) return;
    const { left } = event.currentTarget.getBoundingClientRect();
    const fraction = Math.min(Math.max((event.clientX - left) / drawnWidth, 0), 1);
    onSeek(Math.round(fraction * lengthSeconds * 10) / 10);
  }

  return (
    <div className="waveform" inert={props.isThePreviousVersions}>
      <div
        ref={shape}
        className="waveform__shape"
        data-still={pressable ? undefined : true}
        aria-hidden="true"
        onPointerDown={press}
      >
        <Shape {...{ bars, path, drawnWidth, video, lengthSeconds }} />
      </div>
      <PlayControls video={video} lengthSeconds={lengthSeconds} />
      {items.length > 0 && (
        <Markers items={items} lengthSeconds={lengthSeconds} onPlayFrom={onPlayFrom} />
      )}
    </div>
  );
}

/** Keeps the waveform's room while it is still to come, and also if it never comes. */
export function WaveformsPlace(): ReactElement {
  return <div className="waveforms-place" />;
}

/** The part that has played is the same path in another colour, cut off at the playhead. */
function Shape({
  bars,
  path,
  drawnWidth,
  video,
  lengthSeconds,
}: Played & { bars: number; path: string; drawnWidth: number }): ReactElement {
  const id = useId();
  const played = useRef<SVGRectElement>(null);
  const head = useRef<SVGRectElement>(null);
  useEffect(() => {
    if (video === null || drawnWidth === 0) return undefined;
    const barsInAPixel = bars / drawnWidth;
    let drawnAt = -1;
    return followThePosition(video, (seconds) => {
      const fraction = Math.min(Math.max(seconds / lengthSeconds, 0), 1);
      const pixels = Math.round(fraction * drawnWidth * STEPS_IN_A_PIXEL) / STEPS_IN_A_PIXEL;
      if (pixels === drawnAt) return;
      drawnAt = pixels;
      played.current?.setAttribute('width', String(pixels * barsInAPixel));
      head.current?.setAttribute('x', String((pixels - HEAD_PIXELS / 2) * barsInAPixel));
    });
  }, [video, lengthSeconds, bars, drawnWidth]);

  return (
    <svg viewBox={`0 0 ${bars} 100`} preserveAspectRatio="none" style={{ inlineSize: drawnWidth }}>
      <defs>
        <path id={`${id}bars`} d={path} />
        <clipPath id={`${id}played`}>
          <rect ref={played} height="100" />
        </clipPath>
      </defs>
      <use href={`#${id}bars`} />
      <use className="waveform__played" href={`#${id}bars`} clipPath={`url(#${id}played)`} />
      <rect
        ref={head}
        className="waveform__head"
        width={drawnWidth === 0 ? 0 : (HEAD_PIXELS * bars) / drawnWidth}
        height="100"
      />
    </svg>
  );
}

const HEAD_PIXELS = 2;
/**
 * The playhead moves in quarters of a pixel. In a long recording, each stands for seconds, and
 * nothing is drawn in between.
 */
const STEPS_IN_A_PIXEL = 4;

/** Play controls for widths at which the browser's own don't fit. */
function PlayControls({ video, lengthSeconds }: Played): ReactElement {
  const shown = useRef<HTMLSpanElement>(null);
  const isPlaying = useSyncExternalStore(
    (listener) => (video === null ? () => {} : followWhetherItPlays(video, listener)),
    () => video !== null && !video.paused,
  );
  useEffect(() => {
    if (video === null) return undefined;
    return followThePosition(video, (seconds) => {
      const time = hoursMinutesSeconds(Math.max(0, seconds));
      if (shown.current && shown.current.textContent !== time) shown.current.textContent = time;
    });
  }, [video]);

  function press(): void {
    if (isPlaying) video?.pause();
    else video?.play().catch(() => {});
  }

  return (
    <div className="waveform__play">
      <Button variant="quiet" aria-label={isPlaying ? 'Pause' : 'Play'} onPress={press}>
        {isPlaying ? '❚❚' : '▶'}
      </Button>
      <span>
        <span ref={shown} /> of {hoursMinutesSeconds(Math.max(0, lengthSeconds))}
      </span>
    </div>
  );
}

const MARKER_PIXELS = 28;
const MARKER_GAP_PIXELS = 2;

function Markers({
  items,
  lengthSeconds,
  onPlayFrom,
}: Pick<WaveformViewProps, 'items' | 'lengthSeconds' | 'onPlayFrom'>): ReactElement {
  const [line, width] = useWidth<HTMLUListElement>();
  const places = items.map(({ startSeconds }) => startSeconds / lengthSeconds);
  const offsets = layOutAgendaMarkers(places, width, MARKER_PIXELS, MARKER_GAP_PIXELS);
  return (
    <ul ref={line} className="waveform__markers" data-wraps={offsets === null || undefined}>
      {items.map(({ id, label, title, startSeconds }, index) => (
        <li key={id}>
          <PlainButton
            className="waveform__marker"
            // Each item has the same button in the agenda. Sixty more stops before the tabs are in the way.
            excludeFromTabOrder
            style={{ insetInlineStart: offsets?.[index] ?? 'auto' }}
            onPress={() => onPlayFrom(startSeconds)}
          >
            <span aria-hidden="true">{label}</span>
            <span className="visually-hidden">Play from here, {title}</span>
          </PlainButton>
        </li>
      ))}
    </ul>
  );
}
