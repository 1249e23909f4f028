/*
 * Draws one channel's level by setting two style properties on an element, one for the bar and one
 * for the peak mark. While there is a level and motion is welcome, a loop of animation frames
 * works out each reading from the last one. Otherwise the loop doesn't run, and the element is set
 * once for each new peak.
 */
import { type ReactElement, useEffect, useEffectEvent, useRef } from 'react';
import { acrossTheMeter, type MeterReading, nextMeterReading } from './meterReading.ts';
import './level.css';

const LESS_MOTION = '(prefers-reduced-motion: reduce)';

/**
 * The meter's coloured scale, lit as far as the level. It moves with each frame, outside React,
 * which only draws it again when the capture reports another level.
 */
export function Scale({ peak }: { peak: number | null }): ReactElement {
  const scale = useRef<HTMLSpanElement>(null);
  // Lets the running loop read the latest peak without being restarted. NaN stands for no level.
  const peakNow = useEffectEvent(() => peak ?? Number.NaN);
  const isSilent = peak === null;
  const isStill = isSilent || window.matchMedia(LESS_MOTION).matches;

  useEffect(() => {
    if (isStill) return undefined;
    let reading: MeterReading | null = null;
    let drawnAt = 0;
    let frame = requestAnimationFrame(draw);
    function draw(now: number): void {
      reading = nextMeterReading(reading, peakNow(), now - drawnAt);
      drawnAt = now;
      show(scale.current, reading);
      frame = requestAnimationFrame(draw);
    }
    // `frame` is renewed by each drawing, so this cancels the one that is due next and the loop
    // stops.
    return () => cancelAnimationFrame(frame);
  }, [isStill]);
  // Without motion the bar and the mark both stand at the peak itself.
  useEffect(() => {
    if (isStill) show(scale.current, { bar: peak ?? Number.NaN, mark: peak ?? Number.NaN });
  }, [isStill, peak]);

  return <span ref={scale} className="scale" data-empty={isSilent || undefined} />;
}

function show(scale: HTMLElement | null, { bar, mark }: Pick<MeterReading, 'bar' | 'mark'>): void {
  scale?.style.setProperty('--bar', `${acrossTheMeter(bar)}%`);
  scale?.style.setProperty('--peak', `${acrossTheMeter(mark)}%`);
}
