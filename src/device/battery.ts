/** The device's battery, where its web view tells of it. */
import type { StopListening } from '../../protocol/bridge.ts';

type Battery = EventTarget & { level: number };
type BatterySource = { getBattery?(): Promise<Battery> };

const CHANGES = ['levelchange', 'chargingchange'];

/** Reports whole per cents, at once and with every change. */
export function watchTheBattery(
  { getBattery }: BatterySource,
  report: (percent: number) => void,
): StopListening {
  const ended = new AbortController();
  async function follow(source: () => Promise<Battery>): Promise<void> {
    const battery = await source();
    if (ended.signal.aborted) return;
    const tell = () => {
      const { level } = battery;
      if (typeof level === 'number' && level >= 0 && level <= 1) report(Math.round(level * 100));
    };
    for (const change of CHANGES) battery.addEventListener(change, tell, { signal: ended.signal });
    tell();
  }
  if (getBattery) follow(getBattery).catch(() => {});
  return () => ended.abort();
}
