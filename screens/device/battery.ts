/** The device's battery, where its web view tells of it. */
import type { StopListening } from '../../protocol/bridge.ts';

type Battery = EventTarget & { level: number };
export type BatterySource = { getBattery?(): Promise<Battery> };

const CHANGES = ['levelchange', 'chargingchange'];

/** Reports whole per cents, at once and with every change. */
export function watchTheBattery(
  source: BatterySource,
  report: (percent: number) => void,
): StopListening {
  const ended = new AbortController();
  async function follow(): Promise<void> {
    // getBattery must be called on its owner, or browsers refuse it.
    const battery = await source.getBattery?.();
    if (!battery || ended.signal.aborted) return;
    const tell = () => {
      const { level } = battery;
      if (typeof level === 'number' && level >= 0 && level <= 1) report(Math.round(level * 100));
    };
    for (const change of CHANGES) battery.addEventListener(change, tell, { signal: ended.signal });
    tell();
  }
  follow().catch(() => {});
  return () => ended.abort();
}
