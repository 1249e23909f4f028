/**
 * What kind of device this is, as some sentences and rules differ between a computer and a tablet.
 */

export type DeviceKind = 'computer' | 'tablet';

/** Makes a table of sentences once for each kind of device. */
export function forEachDeviceKind<Value>(
  valueFor: (kind: DeviceKind) => Value,
): Readonly<Record<DeviceKind, Value>> {
  return { tablet: valueFor('tablet'), computer: valueFor('computer') };
}
